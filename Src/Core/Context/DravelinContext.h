#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "Core/Classes/ScriptObject.h"
#include "Platform/Xml.h"

// What the continuous-integration server Dravelin tells about the build that a run belongs to. Scripts read it as "Dravelin".
namespace Brantex {

// A part of the context: named values, some of which are parts themselves, or a list of parts. Names have no case.
class TDravelinContextNode : public TObject, public IDispatch {
 public:
  using PNode = std::shared_ptr<TDravelinContextNode>;

  TVariant Get(std::string_view name) const;  // raises for a name that it doesn't have
  PNode Part(std::string_view name) const { return Get(name).ToObject<TDravelinContextNode>(); }
  std::string Text(std::string_view name) const { return Get(name).ToText(); }
  const std::vector<PNode>& Items() const { return FItems; }

  // Scripts reach an item by its number, or by the value of the list's key member.
  int GetIDOfName(std::string_view name) override;
  TVariant Invoke(int id, TInvokeKind kind, std::vector<TVariant>& arguments) override;
  TMemberKind MemberKind(int id) override { return id == 0 && FIsList ? TMemberKind::Indexed : TMemberKind::Value; }
  bool Enumerate(std::vector<TVariant>& items) override;
  std::vector<std::string> MemberNames() override;

  struct TMember {
    std::string Name;
    TVariant Value;
    bool IsForScripts = true;
  };
  // For whoever reads the file: a part, or a list.
  explicit TDravelinContextNode(std::vector<TMember> members) : FMembers(std::move(members)) {}
  TDravelinContextNode(std::vector<PNode> items, std::string_view key) : FItems(std::move(items)), FIsList(true), FKey(key) {}

 private:
  const TMember* FindMember(std::string_view name) const;
  int FindItem(const TVariant& index) const;  // -1 when there is none
  std::vector<TMember> FMembers;
  std::vector<PNode> FItems;
  bool FIsList = false;
  std::string FKey;
};
using PDravelinContextNode = TDravelinContextNode::PNode;

// Loaded before runs start, only read afterwards.
class TMwDravelinContext : public TScriptObject {
 public:
  CORVANE_CLASS(TMwDravelinContext)
  TMwDravelinContext();

  // False when there is no such file, or when it is no XML. A file of another version is told in Errors only. Raises for values that can't be read.
  bool LoadFromFile(const std::string& fileName);
  bool LoadFromElement(const TXmlNode& context);

  PDravelinContextNode GetBuild() { return FBuild; }
  PDravelinContextNode GetRepos() { return FRepos; }
  PDravelinContextNode GetAgentProperties() { return FAgentProperties; }
  PDravelinContextNode GetVariables() { return FVariables; }        // each with "name" and "value"
  bool GetAutoLoadVariables() const { return FAutoLoadVariables; }  // the run should take them over
  bool GetIsRunningUnderDravelin() { return !FFileName.empty(); }
  const std::string& GetErrors() const { return FErrors; }

 private:
  bool Fail(const std::string& error);
  PDravelinContextNode FBuild, FRepos, FAgentProperties, FVariables;
  std::string FFileName, FErrors;
  bool FAutoLoadVariables = false;
};

const std::shared_ptr<TMwDravelinContext>& DravelinContext();  // that of this process

}  // namespace Brantex
