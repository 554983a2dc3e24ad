#pragma once
#include <atomic>
#include <memory>
#include <string>
#include <unordered_map>
#include <unordered_set>

#include "Core/Serialization/Common.h"
#include "Core/Variables/Interfaces.h"
#include "Platform/Text.h"

namespace Brantex {

struct EMwVariableRecursionException : Exception {
  using Exception::Exception;
};

// The variables of one level. One lock keeps all levels of all runs together: parallel branches look names up all the time, from the lowest level to
// the highest, and hardly ever is one added. Nothing is evaluated, posted or freed under it.
class TVariableNamespace : public TSerializableObject, public IVariableNameSpace {
 public:
  CORVANE_CLASS(TVariableNamespace)
  static void RegisterTypes();

  ~TVariableNamespace() override;
  void Init() override;
  void GetChildren(const TSerializeChildProc& proc) override;
  void AddChildObject(const TSerializable& child) override;

  std::string GetID() override { return FNamespaceID; }
  std::string GetName() override;
  void SetName(const std::string& value) override;
  TVariableScope GetNameSpaceScope() override { return FNameSpaceScope; }
  void SetNameSpaceScope(TVariableScope value) override { FNameSpaceScope = value; }
  void SetMessageChannel(const std::shared_ptr<IMessageChannel>& value) override;
  std::shared_ptr<IMessageChannel> GetMessageChannel() override;
  PVariableNameSpace GetParentNamespace() override;
  void SetParentNamespace(const PVariableNameSpace& value) override;
  PVariableNameSpace GetRootVariableNamespace() override;
  std::shared_ptr<IMwProject> GetProject() override;
  void SetProject(const std::shared_ptr<IMwProject>& project) override;

  int GetCount() override;
  PVariable GetVariable(const std::string& name) override;
  bool ContainsVariable(const std::string& name) override { return GetVariable(name) != nullptr; }
  PVariable ResolveVariable(const std::string& name) override;
  PVariable ResolveVariable(const std::string& nameSpace, const std::string& name) override;
  PVariable ResolveVariable(TVariableScope scope, const std::string& name) override;
  bool TryResolveVariable(const std::string& name, PVariable& value) override { return (value = ResolveVariable(name)) != nullptr; }
  bool TryResolveVariable(const std::string& nameSpace, const std::string& name, PVariable& value) override {
    return (value = ResolveVariable(nameSpace, name)) != nullptr;
  }
  PVariableNameSpace ResolveNamespace(const std::string& name) override;
  PVariableNameSpace ResolveNamespace(TVariableScope scope) override;
  bool TryResolveNamespace(const std::string& name, PVariableNameSpace& value) override {
    return (value = ResolveNamespace(name)) != nullptr;
  }
  bool TryFindOverridden(const PVariable& variable, PVariable& overridden) override;
  bool IsVariableDefined(const std::string& name) override { return ResolveVariable(name) != nullptr; }
  bool IsVariableOverriding(const std::string& name) override;
  bool IsVariableOverridden(const PVariableNameSpace& root, const std::string& name) override;
  std::vector<PVariable> AllVariables(TVariableScopes scopeFilter = {}) override;
  std::shared_ptr<TSecrets> GetSecrets() override;
  bool IsNews(const std::string& kind) override;
  std::vector<PVariable> Variables() override { return OwnVariables(false); }
  std::vector<PVariable> Macros() override { return OwnVariables(true); }
  std::vector<PVariable> ForPrograms() override;
  void GetVariableGroupNames(TStrings& list) override;

  TVariableType GetVariableType(const std::string& variableName) override;
  bool CanConvertToString(const std::string& variableName) override;
  TVariant GetVariableValue(const std::string& variableName) override;
  void SetVariableValue(const std::string& variableName, const TVariant& value, TOrigin origin = TOrigin::Expression,
                        const TVariant& beside = {}) override;
  void AppendToVariable(const std::string& variableName, const std::string& separator, const TVariant& value,
                        TOrigin origin = TOrigin::Expression) override;
  int AddToVariable(const std::string& variableName, int amount) override;

  PVariable AddVariable(const std::string& name, const std::string& groupName, TVariableType type, const std::string& formatString,
                        const std::string& defaultValue, bool makeEnv, bool isMacro, bool isPersistent, const std::string& xmlID = {},
                        const std::string& comment = {}) override;
  void AddVariable(const PVariable& variable) override;
  void AddSystemVariable(const std::string& name, const std::string& groupName, TVariableType type, const std::string& defaultValue,
                         const std::string& comment) override;
  void AddSystemVariable(const std::string& name, const std::string& defaultValue, const std::string& comment) override;
  PVariable InsertProxyOf(const PVariable& variable, TVariableScope overrideScope) override;
  void RemoveProxies() override;
  void RemoveVariable(const std::string& variableName) override;
  void Clear() override;

  PVariableNameSpace ThreadSafeClone() override { return DoThreadSafeClone(); }
  PVariableNameSpace Copy() override;
  void Assign(const PVariableNameSpace& value) override;

  void ResetVariables(const TVariableExpanderFunc& expander, IVariableAntiRecursion& antiRecursion, bool raiseExceptions,
                      TVariableScopes scopeFilter, bool thisNameSpaceOnly) override;
  void ResetWhatRefersTo(const std::vector<std::string>& given, const TVariableExpanderFunc& expander) override;
  void ResetNonProxyVariables(const TVariableExpanderFunc& expander, IVariableAntiRecursion& antiRecursion, bool raiseExceptions,
                              TVariableScopes scopeFilter, bool thisNameSpaceOnly) override;

 protected:
  virtual PVariableNameSpace DoThreadSafeClone();

 private:
  PVariable Find(const Text::THashed& name) const;  // under the lock, as the next one
  void LinkTo(TVariableNamespace* above);           // which may be null
  // What the nearest level answers that has an answer, from this one upwards. Asked under the lock.
  template <class F>
  auto AskLevels(F question) -> decltype(question(*this));
  std::vector<PVariable> Own();
  std::vector<PVariable> OwnVariables(bool macrosOnly);
  TVariableExpanderFunc ExpandExpressionFunc();
  void ReportChange(const PVariable& variable, const TVariant& value);
  void RefreshMacros(IMessageChannel& channel);
  void ResetOwnVariables(const TVariableExpanderFunc& expander, IVariableAntiRecursion& antiRecursion, bool raiseExceptions,
                         TVariableScopes skipped, bool withProxies);
  PVariable FindReferenced(std::string_view reference);
  std::vector<PVariable> InResetOrder(const std::vector<PVariable>& variables);

  std::unordered_map<std::string, PVariable, Text::HashNoCase, Text::EqualNoCase> FVariables;
  // Of the environment, whose names have a case: variables that differ in nothing else from one above.
  std::map<std::string, PVariable, std::less<>> FOtherSpellings;
  std::shared_ptr<TSecrets> FSecrets;                             // while this is the top level
  std::unordered_set<std::string> FTold;                          // the same, see IsNews
  std::map<std::string, PVariable, Text::LessNoCase> FDisplaced;  // those that proxies stand in for
  std::string FNamespaceID, FName = "No name";
  std::atomic<TVariableScope> FNameSpaceScope = TVariableScope::vtLocal;
  // The level above leaves when it ends, so that a look-up needs no counted pointers.
  TVariableNamespace* FAbove = nullptr;
  std::unordered_set<TVariableNamespace*> FBelow;
  std::weak_ptr<IMwProject> FProject;
  std::shared_ptr<IMessageChannel> FMessageChannel;
};

}  // namespace Brantex
