#include "PlugIns/DotNetFrameWork/ToolOptionsAction.h"

#include "PlugIns/DotNetFrameWork/ToolArguments.h"

namespace Brantex {

bool TToolOptionsAction::GetCommandLine(TCommandLine& builder) {
  std::string options;
  if (!Expand("Options", Options, options, MayBeEmpty)) return false;
  builder.AddArgument(options, {}, qtDouble);
  return true;
}

std::string TToolOptionsAction::GetStartingDir(const std::string&) { return ExpandWorkingFolder(*this, StartDir); }

// clang-format off
const TClass& TToolOptionsAction::Class() {
  using T = TToolOptionsAction;
  static const TClass& info = Describe<T, TMwDotNetAction>("TToolOptionsAction")
      .Abstract()
      .Section("Command line")
      .Published<&T::Options>("Options").Help("What the tool gets, as one would type it")
      .Published<&T::StartDir>("StartDir").Caption("Working folder");
  return info;
}

}  // namespace Brantex
