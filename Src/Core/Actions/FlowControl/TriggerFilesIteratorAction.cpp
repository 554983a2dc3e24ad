#include "Core/Actions/FlowControl/TriggerFilesIteratorAction.h"

#include "Core/TriggerFiles.h"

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
  const std::pair<const TVariableName&, const std::string&> fields[] = {
      {FFileNameVariable, file->FileName}, {VersionVariable, file->Version}, {UserNameVariable, file->UserName},
      {CommentVariable, file->Comment}, {ActionVariable, file->Action}};
  try {
    for (const auto& [variable, value] : fields) {
      if (!variable.empty()) SetVariable(variable, value);
    }
  } catch (const std::exception& e) {
    throw EIteratorException(std::string("Error Setting Variable: ") + e.what());
  }
  return file->FileName;
}

const TClass& TTrigerFilesIteratorAction::Class() {
  static const TClass& info = Describe<TTrigerFilesIteratorAction, TMwBaseIterator>("TTrigerFilesIteratorAction")
      .StoredAs("action.mwserver.triggerfiles.iterate")
      .Redeclare("MwVariable").NotStored().Hidden()
      .Published<&TTrigerFilesIteratorAction::GetFileNameVariable, &TTrigerFilesIteratorAction::SetFileNameVariable>("FileNameVariable")
      .Published<&TTrigerFilesIteratorAction::VersionVariable>("VersionVariable")
      .Published<&TTrigerFilesIteratorAction::UserNameVariable>("UserNameVariable")
      .Published<&TTrigerFilesIteratorAction::CommentVariable>("CommentVariable")
      .Published<&TTrigerFilesIteratorAction::ActionVariable>("ActionVariable");
  return info;
}

}  // namespace Brantex
