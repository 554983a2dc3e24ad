#include "Hosts/Console/Printer.h"

#include <cstdio>

#include "Platform/Text.h"

namespace Brantex {

void TPrinter::HandleMessage(const IMessage& message) {
  if (auto list = message.As<TCoreActionListStartMessage>()) {
    FDepths[list->ActionListInstanceID()] = list->ParentActionID.empty() ? 0 : DepthOf(list->ParentActionInstanceID()) + 1;
  } else if (auto listEnd = message.As<TCoreActionListEndMessage>()) {
    FDepths.erase(listEnd->ActionListInstanceID());
  } else if (auto start = message.As<TCoreActionStartMessage>()) {
    StartAction(*start);
  } else if (auto end = message.As<TCoreActionEndMessage>()) {
    if (FDepths.size() > 10000) FDepths.erase(end->ActionInstanceID());  // its children may still come, but not for ever
  } else if (auto line = message.As<TCoreActionStatusMessage>()) {
    ShowMessage(*line);
  } else if (auto progress = message.As<TCoreActionProgressMessage>()) {
    ShowProgress(*progress);
  } else if (auto target = message.As<TCoreTargetStatusMessage>()) {
    if (!FQuiet || target->Status == TStatusTag::Error) Line(DepthOf(target->ActionListInstanceID()), target->MessageText, target->Status);
  }
}

int TPrinter::DepthOf(const std::string& instanceID) const {
  auto it = FDepths.find(instanceID);
  return it == FDepths.end() ? 0 : it->second;
}

void TPrinter::StartAction(const TCoreActionStartMessage& m) {
  int depth = m.ParentActionID.empty() ? DepthOf(m.ActionListInstanceID()) : DepthOf(m.ParentActionInstanceID()) + 1;
  FDepths[m.ActionInstanceID()] = depth;
  if (!FQuiet && !m.ActionHidden) Line(depth, m.ActionLogTitle, TStatusTag::Information, true);
}

void TPrinter::ShowMessage(const TCoreActionStatusMessage& m) {
  bool isError = m.Status == TStatusTag::Error && !m.ActionIgnoreErrors;
  if (isError || (!FQuiet && !m.ActionHidden)) Line(DepthOf(m.ActionInstanceID()) + 1, m.MessageText, m.Status);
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
