#pragma once
#include <functional>
#include <string>

namespace Brantex {

// What script functions and actions do in a program with windows. Such a host fills these at its start; elsewhere they stay empty.
struct TScriptHostMethods {
  std::function<void(const std::string&value)> SetCaptionMethod, MwCopyToClipBoardMethod, SetBuildStatusMethod;
  std::function<std::string()> MwGetClipBoardTextMethod;
  std::function<void()> SaveProjectFromScriptMethod;
  std::function<void(int value)> SetEstimatedProgressTotalMethod;
  std::function<void(const std::string& value, bool setColour, int colour, bool setBold, bool isBold)> SetBuildStatusMethodEx;
};
TScriptHostMethods& ScriptHostMethods();

}  // namespace Brantex
