#include "Hosts/Console/Printer.h"

#include <algorithm>
#include <cstdio>

#include "Platform/Text.h"

namespace Brantex {

void TPrinter::HandleMessage(const IMessage& message) {
  if (auto list = message.As<TCoreActionListStartMessage>()) {
    bool isCalled = !list->ParentActionID.empty();
    std::string parent = isCalled ? list->ParentActionInstanceID() : "";
    FPlaces[list->ActionListInstanceID()] = {isCalled ? DepthOf(parent) + 1 : 0, parent, ""};
  } else if (auto listEnd = message.As<TCoreActionListEndMessage>()) {
    FPlaces.erase(listEnd->ActionListInstanceID());
  } else if (auto start = message.As<TCoreActionStartMessage>()) {
    StartAction(*start);
  } else if (auto end = message.As<TCoreActionEndMessage>()) {
    if (FPlaces.size() > 10000) FPlaces.erase(end->ActionInstanceID());  // its children may still come, but not for ever
  } else if (auto line = message.As<TCoreActionStatusMessage>()) {
    ShowMessage(*line);
  } else if (auto progress = message.As<TCoreActionProgressMessage>()) {
    ShowProgress(*progress);
  } else if (auto target = message.As<TCoreTargetStatusMessage>()) {
    if (!FQuiet || target->Status == TStatusTag::Error) Line(DepthOf(target->ActionListInstanceID()), target->MessageText, target->Status);
  }
}

int TPrinter::DepthOf(const std::string& instanceID) const {
  auto it = FPlaces.find(instanceID);
  return it == FPlaces.end() ? 0 : it->second.Depth;
}

void TPrinter::SetShown(const std::string& instanceID) {
  FShown.clear();
  for (auto it = FPlaces.find(instanceID); it != FPlaces.end(); it = FPlaces.find(it->second.Parent)) FShown.push_back(it->first);
}

void TPrinter::NameAction(const std::string& instanceID) {
  auto it = FPlaces.find(instanceID);
  if (it != FPlaces.end() && std::ranges::find(FShown, instanceID) == FShown.end()) Line(it->second.Depth, it->second.Title, TStatusTag::Information, true);
  SetShown(instanceID);
}

void TPrinter::StartAction(const TCoreActionStartMessage& m) {
  bool isFirstLevel = m.ParentActionID.empty();
  std::string parent = isFirstLevel ? m.ActionListInstanceID() : m.ParentActionInstanceID();
  FPlaces[m.ActionInstanceID()] = {DepthOf(parent) + !isFirstLevel, parent, m.ActionLogTitle};
  if (!FQuiet && !m.ActionHidden) NameAction(m.ActionInstanceID());
}

void TPrinter::ShowMessage(const TCoreActionStatusMessage& m) {
  bool isError = m.Status == TStatusTag::Error && !m.ActionIgnoreErrors;
  if (!isError && (FQuiet || m.ActionHidden)) return;
  NameAction(m.ActionInstanceID());
  Line(DepthOf(m.ActionInstanceID()) + 1, m.MessageText, m.Status);
}

void TPrinter::ShowProgress(const TCoreActionProgressMessage& m) {
  if (FQuiet || !FColours) return;
  std::printf("\r\033[K\033[2m%3d %% %s\033[0m", m.Progress, Text::SubString(m.MessageText, 1, 100).c_str());
  std::fflush(stdout);
  FProgressShown = true;
}

void TPrinter::Line(int depth, const std::string& text, TStatusTag tag, bool isTitle) {
  FErrorShown |= tag == TStatusTag::Error;
  static constexpr const char* colours[] = {"", "\033[32m", "\033[33m", "\033[31m", "\033[2m"};
  const char* colour = !FColours ? "" : isTitle ? "\033[1m" : colours[int(tag)];
  std::string out = std::exchange(FProgressShown, false) ? "\r\033[K" : "";
  for (const std::string& line : Text::SplitLines(text)) {
    out.append(size_t(depth) * 2, ' ').append(colour).append(line).append(*colour ? "\033[0m\n" : "\n");
  }
  std::fwrite(out.data(), 1, out.size(), stdout);
}

}  // namespace Brantex
