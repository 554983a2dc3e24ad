#pragma once
#include "Core/Actions/Base.h"
#include "Core/ProjectObjects/FileSet.h"

namespace Brantex {

// Base of the actions that do one thing with a file set. They hold it while they work, so that parallel branches work on it one after
// another.
class TFileSetBaseAction : public TMwAction {
 public:
  CORVANE_CLASS(TFileSetBaseAction)
  TFileSetBaseAction(const char* actionName, int helpTopic) : FActionName(actionName), FHelpTopic(helpTopic) {}
  bool Execute() override;
  std::string GetActionName() const override { return FActionName; }
  std::string GetFormattedDescription() override { return GetActionName() + " [ " + FileSetName + " ]"; }
  std::string GetQuickHelpFilename() override { return "FileSets.html"; }
  int GetHelpTopicID() override { return FHelpTopic; }

  std::string FileSetName;

 protected:
  virtual bool DoFileSetOperation(IMwFileSet& fileSet) = 0;

 private:
  const char* FActionName;
  int FHelpTopic;
};

// Puts the names of all files into one variable.
class TMwFileSetToVariableAction : public TFileSetBaseAction {
 public:
  CORVANE_CLASS(TMwFileSetToVariableAction)
  TMwFileSetToVariableAction() : TFileSetBaseAction("FileSet to Variable", 6240) {}
  std::string GetFormattedDescription() override { return TFileSetBaseAction::GetFormattedDescription() + " -> [ " + MwVariable + " ]"; }

  TVariableName MwVariable;
  TFileSetQuoteType QuoteType = TFileSetQuoteType::qtDouble;
  TFileSetSepType SeparatorType = TFileSetSepType::spCRLF;
  std::string SeparatorChar;                                  // for spOther
  bool UseDefaultQuote = false, UseDefaultSeparator = false;  // those of the file set

 protected:
  bool DoFileSetOperation(IMwFileSet& fileSet) override;
};

class TMwFileSetLogFilesAction : public TFileSetBaseAction {
 public:
  CORVANE_CLASS(TMwFileSetLogFilesAction)
  TMwFileSetLogFilesAction() : TFileSetBaseAction("FileSet log files", 6250) {}

 protected:
  bool DoFileSetOperation(IMwFileSet& fileSet) override;
};

// Finds the files again.
class TMwFileSetRefreshAction : public TFileSetBaseAction {
 public:
  CORVANE_CLASS(TMwFileSetRefreshAction)
  TMwFileSetRefreshAction() : TFileSetBaseAction("FileSet Refresh", 6260) {}

 protected:
  bool DoFileSetOperation(IMwFileSet& fileSet) override;
};

}  // namespace Brantex
