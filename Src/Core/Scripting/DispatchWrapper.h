#pragma once
#include "Core/Classes/ScriptObject.h"

namespace Brantex {

class TMwAction;

// What a script holds of an engine object: the members of its class table. Engine code never sees a wrapper: arguments arrive as the
// objects themselves, and what a member returns is wrapped in turn.
class TDispatchWrapper : public TObject, public IDispatch {
 public:
  explicit TDispatchWrapper(std::shared_ptr<TObject> object, bool publicMethods = false)
      : FObject(std::move(object)), FPublicMethods(publicMethods) {}
  const std::shared_ptr<TObject>& GetObject() const { return FObject; }

  int GetIDOfName(std::string_view name) override { return ScriptMembers::GetIDOfName(FObject->ClassType(), name, FPublicMethods); }
  // The arguments of a typed method must fit its parameters: a text is no number, but any plain value may stand for a text, and any number for
  // a whole one, rounded as in assignments.
  TVariant Invoke(int id, TInvokeKind kind, std::vector<TVariant>& arguments) override;
  TMemberKind MemberKind(int id) override;
  // The elements are those of the default indexed property, which "Count" counts. Those of a file set are its files, also by index.
  bool Enumerate(std::vector<TVariant>& items) override;
  std::vector<std::string> MemberNames() override;  // of a property set its properties only

 private:
  const std::shared_ptr<TObject> FObject;
  const bool FPublicMethods;
};

// The script's side of a value: an object as its own IDispatch or else as a wrapper, arrays with their elements; anything else as it is.
TVariant WrapForScript(const TVariant& value);
// As WrapForScript, for an object that an action knows. A file set or property set is held during each call, since parallel branches use
// it.
TVariant WrapShared(const TMwAction& action, const std::shared_ptr<TObject>& object);
// Always a wrapper, also of an object that is an IDispatch itself; the second one has the class's public methods too.
TVariant WrapObjectUnchecked(const std::shared_ptr<TObject>& object);
TVariant WrapObjectWithMethods(const std::shared_ptr<TObject>& object);
// The way back: the engine object behind a wrapper.
TVariant UnwrapFromScript(const TVariant& value);

}  // namespace Brantex
