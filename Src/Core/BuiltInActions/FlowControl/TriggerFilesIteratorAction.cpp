#include "Core/BuiltInActions/FlowControl/TriggerFilesIteratorAction.h"

#include "Core/Context/TriggerFiles.h"

namespace Brantex {

void TTrigerFilesIteratorAction::SetFileNameVariable(const TVariableName& value) {
  FFileNameVariable = value;
  SetMwVariable(value);
}

bool TTrigerFilesIteratorAction::BeforeFirstIteration() {
  SetIterationCount(TriggerFiles()->GetCount());
  LogInfo(std::to_string(GetIterationCount()) + " items in Trigger Files");
  return true;
}

TVariant TTrigerFilesIteratorAction::GetCurrentValue() {
  auto file = TriggerFiles()->GetItem(GetCurrentIteration() - 1);
  if (!file) throw EIteratorException("Error Setting Variable: there is no such trigger file");
  const std::pair<const TVariableName&, const std::string&> fields[] = {{FFileNameVariable, file->FileName},
                                                                        {VersionVariable, file->Version},
                                                                        {UserNameVariable, file->UserName},
                                                                        {CommentVariable, file->Comment},
                                                                        {ActionVariable, file->Action}};
  try {
    for (const auto& [variable, value] : fields) {
      if (!variable.empty()) SetVariable(variable, value);
    }
  } catch (const std::exception& e) {
    throw EIteratorException(std::string("Error Setting Variable: ") + e.what());
  }
  return file->FileName;
}

// clang-format off
const TClass& TTrigerFilesIteratorAction::Class() {
  static const TClass& info = Describe<TTrigerFilesIteratorAction, TMwBaseIterator>("TTrigerFilesIteratorAction")
      .StoredAs("action.mwserver.triggerfiles.iterate")
      .Title("Trigger Files Iterator").HelpPage(0)
      .Summary("Runs its children once for each file whose change started the run.")
      .Redeclare("MwVariable").NotStored().Hidden()
      .Published<&TTrigerFilesIteratorAction::GetFileNameVariable, &TTrigerFilesIteratorAction::SetFileNameVariable>("FileNameVariable")
          .Help("Gets the name of the file")
      .Published<&TTrigerFilesIteratorAction::VersionVariable>("VersionVariable").Help("Gets its version")
      .Published<&TTrigerFilesIteratorAction::UserNameVariable>("UserNameVariable").Help("Gets the name of who changed it")
      .Published<&TTrigerFilesIteratorAction::CommentVariable>("CommentVariable").Help("Gets what was said about the change")
      .Published<&TTrigerFilesIteratorAction::ActionVariable>("ActionVariable").Help("Gets what was done to it");
  return info;
}

}  // namespace Brantex
