#pragma once
#include <mutex>
#include <string_view>
#include <vector>

#include "Platform/ClassTable.h"

namespace Brantex {

// What scripts reach of a class table: its published properties, those marked for scripts, its methods and its indexed properties; the
// methods that are only public when they are asked for. The ids are those of IDispatch.
namespace ScriptMembers {
int GetIDOfName(const TClass& table, std::string_view name, bool publicMethods = false);
TMemberKind KindOf(const TClass& table, int id);
const TMethod* FindMethod(const TClass& table, int id);  // null for any other member
const TProperty* FindProperty(const TClass& table, int id);
const TIndexedProperty* FindIndexed(const TClass& table, int id);
// The default member is the indexed property declared so, else the property that stands for the object. Arguments behind a property that holds an
// object belong to that object's default member.
TVariant Invoke(TObject& self, int id, TInvokeKind kind, std::vector<TVariant>& arguments);
std::vector<std::string> Names(const TClass& table, bool publicMethods = false);
}  // namespace ScriptMembers

// An object that is made for scripts: they reach what the table of its class names. A method that takes the raw argument list may leave out
// its last arguments; an argument that the script left out between others is of the type Error.
class TScriptObject : public TObject, public IDispatch {
 public:
  int GetIDOfName(std::string_view name) override { return ScriptMembers::GetIDOfName(ClassType(), name); }
  TVariant Invoke(int id, TInvokeKind kind, std::vector<TVariant>& arguments) override;
  TMemberKind MemberKind(int id) override { return ScriptMembers::KindOf(ClassType(), id); }
  std::vector<std::string> MemberNames() override { return ScriptMembers::Names(ClassType()); }
};

// One that changes. Scripts of parallel branches may share it through a variable, so it takes one call after the other.
class TScriptState : public TScriptObject {
 public:
  TVariant Invoke(int id, TInvokeKind kind, std::vector<TVariant>& arguments) override {
    std::lock_guard guard(FUse);
    return TScriptObject::Invoke(id, kind, arguments);
  }

 protected:
  std::recursive_mutex FUse;  // an object that a call drops may run a script, which uses this one
};

}  // namespace Brantex
