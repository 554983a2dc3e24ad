/*
 * Declares the setting for NAnt's location and the action that runs NAnt, whose overrides give the
 * base class the program, the start folder and the arguments.
 */
#pragma once
#include "Core/Actions/ExecuteBaseAction.h"
#include "Core/Options/Interfaces.h"

namespace Brantex {

// GetCommandLine picks the switch by position in this order, so a new level needs its text at the
// same place there.
enum class TNAntLogLevel { llQuiet, llNormal, llVerbose, llDebug };
CORVANE_ENUM(TNAntLogLevel, "llQuiet", "llNormal", "llVerbose", "llDebug")
enum class TNAntIndent { iDefault, i0, i1, i2, i3, i4, i5, i6 };
// The level passed to NAnt is the position less one, so iDefault must stay first and the others
// unbroken.
CORVANE_ENUM(TNAntIndent, "iDefault", "i0", "i1", "i2", "i3", "i4", "i5", "i6")

class TMwNAntOptions : public TMwOptionsObject {
 public:
  CORVANE_CLASS(TMwNAntOptions)
  TMwNAntOptions() : TMwOptionsObject({.Name = "NAnt", .Key = "NAnt", .Category = "Build Tools"}) {}

  std::string NAntLocation;
};

// Runs the build tool NAnt on a build file.
class TNAntAction : public TMwExecuteAbstractAction {
 public:
  CORVANE_CLASS(TNAntAction)
  TNAntAction() { RedirectStdErr = true; }
  std::string GetFormattedDescription() override { return GetActionName() + " [ " + BuildFile + " ]"; }
  bool Validate(TMwActionValidationError& error) override;

  TFileName BuildFile, LogFile;
  std::shared_ptr<TStrings> Properties = New<TStrings>();
  std::string PropFile, Targets, Framework;
  TNAntLogLevel LogLevel = TNAntLogLevel::llNormal;
  // LogFile has an effect only while OutputToLog is set.
  bool OutputToLog = false, NoLogo = false;
  TNAntIndent IndentLevel = TNAntIndent::iDefault;

 protected:
  std::string GetExecutable() override;
  std::string GetStartingDir(const std::string& exe) override;
  bool GetCommandLine(TCommandLine& builder) override;

 private:
  bool AddProperties(TCommandLine& builder);
};

}  // namespace Brantex
