/*
 * Finds or makes the object that does the work of a custom action, and checks that it has the
 * interface that the action's base type calls for. One action class creates a new object for each
 * request. The other keeps one in FObject, replaces it when it is no longer current and lets it
 * clean up before it goes. FaultInClass makes an object on trial, to tell whether a definition's
 * class will do.
 */
#include "Core/Actions/Custom/ObjectBasedActions.h"

#include "Core/Actions/ActionScripts.h"
#include "Core/Actions/BaseDotNetBacked.h"
#include "Core/Utils/Path.h"

namespace Brantex {

std::shared_ptr<TObject> TMwComBasedAction::GetWorkObject() {
  if (FDefinition->ProgID.empty()) throw EFailAction("ProgID not set in Action definition!");
  auto object = ActionScripts()->CreateObject(FDefinition->ProgID);
  const auto demand = [](bool isFit, const char* face) {
    if (!isFit) throw EFailAction(std::string("Action does not implement ") + face + " interface!");
  };
  if (Is(TMwUserActionBaseType::ExecuteProgramAction)) demand(Supports<ICustomExecuteAction>(object) != nullptr, "IMwCustomExecuteAction");
  else if (IsLoopAction()) demand(Supports<ICustomIteratorAction>(object) != nullptr, "IMwCustomIteratorAction");
  else demand(Supports<ICustomAction>(object) != nullptr, "IMwCustomAction");
  return object;
}

const TClass& TMwComBasedAction::Class() {
  static const TClass& info = Describe<TMwComBasedAction, TMwBaseUserAction>("TMwComBasedAction");
  return info;
}

// LetGo swallows standard exceptions, which matters here: one that left a destructor would end the
// program.
TMwDotNetCustomAction::~TMwDotNetCustomAction() { LetGo(); }

std::shared_ptr<TObject> TMwDotNetCustomAction::GetWorkObject() {
  // An outdated object goes first, so that the test below finds nothing and makes its successor.
  // An object without IBackingObject is kept as it is.
  if (const auto known = Supports<IBackingObject>(FObject); known && !known->IsCurrent()) LetGo();
  if (!FObject)
    FObject = NewBackingObject(*this, {FDefinition->Assembly, FDefinition->ProgID, TPathUtils::GetParentDir(FPackage->FileName)});
  return FObject;
}

std::shared_ptr<TObject> TMwDotNetCustomAction::GetDesignTimeObject() {
  // Only a failure to load the assembly becomes a null result; other exceptions go on to the
  // caller.
  try {
    return GetWorkObject();
  } catch (const EBackingAssemblyLoadException&) {
    return nullptr;  // a run says so, and whoever checks the project
  }
}

std::vector<std::string> TMwDotNetCustomAction::GetDoubts() const {
  std::vector<std::string> doubts = TMwBaseUserAction::GetDoubts();
  // Asks the object that is already there and makes none, so that looking for doubts loads no
  // assembly.
  const auto object = Supports<IBackingObject>(FObject);
  if (const std::string missing = object ? object->WhatIsMissing() : ""; !missing.empty()) doubts.push_back(missing);
  return doubts;
}

void TMwDotNetCustomAction::LetGo() {
  try {
    if (auto work = FindFace<ICustomActionDesignTimeCleanup>(FObject))
      WithContext([&](const PContext& context) { work->CleanUp(*context); });
  } catch (const std::exception&) {
    // Nobody is left to hear of it.
  }
  // Reached after a failed clean-up too, so that the next GetWorkObject starts afresh.
  FObject = nullptr;
}

TVariant TMwDotNetCustomAction::InvokeAssemblyMethod(const std::string& name, const TVariant& argument) {
  if (!FDefinition) throw Exception("Could not find ActionDef for this action.");
  return DispatchCall(GetWorkObject(), name, {argument});
}

const TClass& TMwDotNetCustomAction::Class() {
  static const TClass& info = Describe<TMwDotNetCustomAction, TMwBaseUserAction>("TMwDotNetCustomAction")
                                  .Method<&TMwDotNetCustomAction::InvokeAssemblyMethod>("InvokeAssemblyMethod", {"name", "argument"});
  return info;
}

std::string FaultInClass(const TMwUserActionDef& definition, const std::string& folder) {
  const auto action = New<TMwAction>();
  try {
    const auto object = NewBackingObject(*action, {definition.Assembly, definition.ProgID, folder});
    // The same order of choice as in TMwComBasedAction::GetWorkObject: program, then loop, then
    // plain action.
    const bool runsProgram = definition.BaseType == TMwUserActionBaseType::ExecuteProgramAction;
    const bool isLoop = definition.BaseType == TMwUserActionBaseType::IteratorAction;
    const bool fits = runsProgram ? FindFace<ICustomExecuteAction>(object) != nullptr
                      : isLoop    ? FindFace<ICustomIteratorAction>(object) != nullptr
                                  : FindFace<ICustomAction>(object) != nullptr;
    const char* const face = runsProgram ? ICustomExecuteAction::kFace : isLoop ? ICustomIteratorAction::kFace : ICustomAction::kFace;
    if (!fits) return "The class " + definition.ProgID + " does not implement the interface " + face;
    const auto backing = Supports<IBackingObject>(object);
    return backing ? backing->WhatIsMissing() : "";
  } catch (const std::exception& e) {
    // A class that can't be made is an answer too: the text of the exception becomes the result.
    return e.what();
  }
}

}  // namespace Brantex
