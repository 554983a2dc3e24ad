#include "Hosts/Console/Printer.h"

#include <algorithm>
#include <cstdio>

#include "Core/BuiltInActions/System/RunStatus.h"
#include "Core/Utils/TextParts.h"
#include "Hosts/Console/Terminal.h"
#include "Platform/Format.h"
#include "Platform/Text.h"

namespace Brantex {
namespace {

constexpr size_t kMostHeld = 1000, kLongestOut = 16384;

std::string Shortened(const std::string& title) { return Text::Length(title) <= 30 ? title : Text::SubString(title, 1, 29) + "\u2026"; }

}  // namespace

void TPrinter::HandleMessage(const IMessage& message) {
  if (auto list = message.As<TCoreActionListStartMessage>()) {
    const bool isCalled = !list->ParentActionID.empty();
    const std::string parent = isCalled ? list->ParentActionInstanceID() : "";
    const TPlace* caller = Find(parent);
    FPlaces[list->ActionListInstanceID()] = {.Depth = isCalled ? DepthOf(parent) + 1 : 0,
                                             .Parent = parent,
                                             .Branch = caller ? caller->Branch : "",
                                             .BranchID = caller ? caller->BranchID : ""};
  } else if (auto listEnd = message.As<TCoreActionListEndMessage>()) {
    EndList(*listEnd);
  } else if (auto start = message.As<TCoreActionStartMessage>()) {
    StartAction(*start);
  } else if (auto end = message.As<TCoreActionEndMessage>()) {
    EndAction(*end);
  } else if (auto done = message.As<TCoreActionChildrenDoneMessage>()) {
    FShown.erase(done->ActionInstanceID());
    FPlaces.erase(done->ActionInstanceID());
  } else if (auto line = message.As<TCoreActionStatusMessage>()) {
    ShowMessage(*line);
  } else if (auto group = message.As<TCoreActionStartMessageGroupMessage>()) {
    SetIsProgram(group->ActionInstanceID(), group->MessageGroupType == TMessageGroupType::gtConsole);
  } else if (auto groupEnd = message.As<TCoreActionEndMessageGroupMessage>()) {
    SetIsProgram(groupEnd->ActionInstanceID(), false);
  } else if (auto progress = message.As<TCoreActionProgressMessage>()) {
    ShowProgress(progress->Progress, progress->MessageText);
  } else if (auto status = message.As<TRunStatusMessage>()) {
    FStatus = status->Text;
    ShowStatus();
  } else if (auto total = message.As<TRunTotalMessage>()) {
    FTotal = total->Steps;
    ShowStatus();
  } else if (message.As<TCoreBuildEndMessage>()) {
    FStatus.clear();
    FTotal = 0;
    HideProgress();
  } else if (auto target = message.As<TCoreTargetStatusMessage>()) {
    if (std::ranges::find(AlreadySaid, target->MessageText) != AlreadySaid.end()) return;
    if (!FQuiet || target->Status == TStatusTag::Error) Line(DepthOf(target->ActionListInstanceID()), target->MessageText, target->Status);
  }
}

void TPrinter::SetIsProgram(const std::string& instanceID, bool value) {
  const auto place = FPlaces.find(instanceID);
  if (place == FPlaces.end()) return;
  if (value) place->second.Said = {};  // another try
  place->second.IsProgram = value;
}

const TPrinter::TPlace* TPrinter::Find(const std::string& instanceID) const {
  auto it = FPlaces.find(instanceID);
  return it == FPlaces.end() ? nullptr : &it->second;
}

int TPrinter::DepthOf(const std::string& instanceID) const {
  const TPlace* place = Find(instanceID);
  return place ? place->Depth : 0;
}

std::string TPrinter::PathOf(const std::string& instanceID) const {
  std::string path;
  for (const TPlace* place = Find(instanceID); place; place = Find(place->Parent)) {
    if (!place->Title.empty()) path = InOneLine(place->Title) + (path.empty() ? "" : " > " + path);
  }
  return path;
}

void TPrinter::SetShown(const std::string& instanceID) {
  auto it = FPlaces.find(instanceID);
  if (it == FPlaces.end()) return;
  std::vector<std::string>& shown = FShown[it->second.BranchID];
  shown.clear();
  for (; it != FPlaces.end(); it = FPlaces.find(it->second.Parent)) shown.push_back(it->first);
}

void TPrinter::NameAction(const std::string& instanceID) {
  const TPlace* place = Find(instanceID);
  if (!place) return;
  const std::vector<std::string>& shown = FShown[place->BranchID];
  if (std::ranges::find(shown, instanceID) == shown.end())
    Line(place->Depth, place->Title, TStatusTag::Information, place->IsBranch ? "" : place->Branch, true);
  SetShown(instanceID);
}

void TPrinter::StartAction(const TCoreActionStartMessage& m) {
  const bool isFirstLevel = m.ParentActionID.empty();
  const std::string parent = isFirstLevel ? m.ActionListInstanceID() : m.ParentActionInstanceID();
  const auto group = FPlaces.find(parent);
  TPlace* const outer = group == FPlaces.end() ? nullptr : &group->second;
  const bool isBranch = m.IsBranch && outer;
  std::string branch = isBranch ? Shortened(InOneLine(m.ActionLogTitle)) : outer ? outer->Branch : "";
  if (const int number = isBranch ? ++outer->Branches[branch] : 1; number > 1) branch += " (" + std::to_string(number) + ")";
  FPlaces[m.ActionInstanceID()] = {.Depth = DepthOf(parent) + !isFirstLevel,
                                   .Parent = parent,
                                   .Title = m.ActionLogTitle,
                                   .Branch = branch,
                                   .BranchID = isBranch ? m.ActionInstanceID()
                                               : outer  ? outer->BranchID
                                                        : "",
                                   .IsBranch = isBranch};
  if (!FQuiet && !m.ActionHidden) NameAction(m.ActionInstanceID());
}

void TPrinter::EndAction(const TCoreActionEndMessage& m) {
  ++FSteps;
  const std::string id = m.ActionInstanceID();
  const auto it = FPlaces.find(id);
  if (!FQuiet || it == FPlaces.end()) return;
  TPlace& place = it->second;
  auto held = std::exchange(place.Held, {});
  if (place.HasFailedInside) held.clear();                                   // what failed in there has been shown
  if (m.ActionResult && m.ActionStatus != TMwActionStatus::bsError) return;  // it called a list that stopped the run
  const std::vector<std::string> output = std::exchange(place.Said, {}).Lines();
  if (!held.empty() || !output.empty()) Line(0, PathOf(id), TStatusTag::Information, "", true);
  if (!output.empty()) Line(1, Text::Join(output, "\n"), TStatusTag::Information);
  for (const auto& [text, tag] : held) Line(1, text, tag);
}

void TPrinter::EndList(const TCoreActionListEndMessage& m) {
  const auto list = FPlaces.find(m.ActionListInstanceID());
  if (list == FPlaces.end()) return;
  const auto caller = FPlaces.find(list->second.Parent);
  if (caller != FPlaces.end()) caller->second.HasFailedInside = !m.ActionListResult;
  FPlaces.erase(list);
}

void TPrinter::ShowMessage(const TCoreActionStatusMessage& m) {
  const std::string id = m.ActionInstanceID();
  const auto place = FPlaces.find(id);
  const bool isError = m.Status == TStatusTag::Error && !m.ActionIgnoreErrors;
  if (FQuiet && place != FPlaces.end() && place->second.IsProgram && !m.ActionIgnoreErrors) return place->second.Said.Add(m.MessageText);
  if (!isError && (FQuiet || m.ActionHidden)) return;
  if (FQuiet && place != FPlaces.end()) {  // a good program may write much to its error output
    auto& held = place->second.Held;
    held.emplace_back(m.MessageText, m.Status);
    if (held.size() > kMostHeld) held.pop_front();  // the log has all of them
    return;
  }
  NameAction(id);
  Line(DepthOf(id) + 1, m.MessageText, m.Status, place == FPlaces.end() ? "" : place->second.Branch);
}

void TPrinter::ShowProgress(int percent, const std::string& text) {
  if (FQuiet || !FColours) return;
  HideProgress();
  FOut.append("\033[2m");
  if (percent >= 0) FOut.append(Format("%3d %% ", {percent}));
  FOut.append(InOneLine(Text::SubString(text, 1, 100))).append("\033[0m");
  FProgressShown = true;
}

// What the run says of itself stands below its last line.
void TPrinter::ShowStatus() {
  if (FTotal || !FStatus.empty()) ShowProgress(FTotal ? std::min(FSteps * 100 / FTotal, 100) : -1, FStatus);
}

void TPrinter::HideProgress() {
  if (!std::exchange(FProgressShown, false)) return;
  WriteOut();
  EraseTerminalLine();
}

void TPrinter::Line(int depth, const std::string& text, TStatusTag tag, const std::string& branch, bool isTitle) {
  static constexpr const char* colours[] = {"", "\033[32m", "\033[33m", "\033[31m", "\033[2m"};
  const char* colour = !FColours ? "" : isTitle ? "\033[1m" : colours[int(tag)];
  HideProgress();
  for (const std::string& line : Text::SplitLines(text)) {
    FOut.append(size_t(depth) * 2, ' ');
    if (!branch.empty()) FOut.append(FColours ? "\033[2m[" : "[").append(branch).append(FColours ? "]\033[0m " : "] ");
    FOut.append(colour).append(line).append(*colour ? "\033[0m\n" : "\n");
  }
  if (FOut.size() > kLongestOut) WriteOut();
}

void TPrinter::HandleRest() {
  if (!FProgressShown) ShowStatus();
  WriteOut();
}

// A busy run says thousands of lines a second: they go out together.
void TPrinter::WriteOut() {
  std::fwrite(FOut.data(), 1, FOut.size(), stdout);
  std::fflush(stdout);
  FOut.clear();
}

}  // namespace Brantex
