/*
 * Declares the settings and the action that run Dotfuscator on a configuration file: the action
 * builds on TMwExecuteAbstractAction and overrides its steps for finding the program, choosing the
 * start folder, filling the command line and judging the exit code.
 */
#pragma once
#include "Core/Actions/ExecuteBaseAction.h"
#include "Core/Options/Interfaces.h"

namespace Brantex {

enum class TMwDotfuscatorVerbosity { dvQuiet, dvNormal, dvVerbose };
// The texts stand in the order of the enumerators, so a new verbosity has to go into both lists at
// the same position.
CORVANE_ENUM(TMwDotfuscatorVerbosity, "dvQuiet", "dvNormal", "dvVerbose")

class TMwDotfuscatorOptions : public TMwOptionsObject {
 public:
  CORVANE_CLASS(TMwDotfuscatorOptions)
  TMwDotfuscatorOptions() : TMwOptionsObject({.Name = "Dotfuscator", .Key = "Dotfuscator", .Category = ".Net Tools"}) {}
  void LoadOptions(const TMwOptionsStore& reader) override;

  std::string DotfuscatorExe;
};

class TMwDotfuscatorAction : public TMwExecuteAbstractAction {
 public:
  CORVANE_CLASS(TMwDotfuscatorAction)
  TMwDotfuscatorAction() { RedirectStdErr = true; }
  std::string GetFormattedDescription() override { return GetActionName() + " [ " + ConfigurationFile + " ]"; }
  bool Validate(TMwActionValidationError& error) override;

  bool InvestigateOnly = false, ShowDotfuscatorWindow = false;
  // Each action gets a list of its own on construction, so the pointer isn't null unless someone
  // resets it.
  std::shared_ptr<TStrings> Properties = New<TStrings>();
  TFileName ConfigurationFile;
  TMwDotfuscatorVerbosity Verbosity = TMwDotfuscatorVerbosity::dvNormal;

 protected:
  std::string GetExecutable() override;
  std::string GetStartingDir(const std::string& exe) override;
  bool GetCommandLine(TCommandLine& builder) override;
  bool InterpretResult(int exitCode) override;
};

}  // namespace Brantex
