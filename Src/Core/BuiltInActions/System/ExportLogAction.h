#pragma once
#include "Core/Actions/Base.h"
#include "Core/Logging/Export.h"

namespace Brantex {

enum class TExportFragment { expFull, expActionList, expAction };
CORVANE_ENUM(TExportFragment, "expFull: The whole log", "expActionList: The action list in actionlistid",
             "expAction: The action in fragmentactionid")

// Writes the log of the running build, or a part of it, to a file. A new action starts with the export settings of the machine.
class TExportLogAction : public TMwAction {
 public:
  CORVANE_CLASS(TExportLogAction)
  void Init() override;
  void Loaded() override;
  bool Execute() override;
  bool Validate(TMwActionValidationError& error) override;
  std::string GetFormattedDescription() override;

  TFileName OutputFile;
  TExportFormat ExportFormat = TExportFormat::efHTML;
  bool IncludeOutput = true, ErrorActionsOnly = false, IncludeHiddenActions = false;
  bool IncludeActionType = true, IncludeActionStartTime = true, IncludeActionEndTime = true, IncludeActionRunTime = true;
  bool IncludeSummary = true, IncludeHeading = true, IncludeLineNumbers = true, IncludeSearch = true;
  std::shared_ptr<TStrings> OtherParameters = New<TStrings>();  // name=value, for the stylesheet
  TFileName TemplateFile;                                       // a stylesheet of the user's
  TExportFragment ExportFragment = TExportFragment::expFull;
  std::string ActionListID;      // of the list that is exported alone
  std::string FragmentActionID;  // of the action that is exported alone
  bool RecursiveActions = true;
  bool NoHeaderForFragment = false;     // only the elements of the actions, in XML
  bool ExportFromRoot = false;          // from an included project: the log of the whole build
  bool ExportFromParentTarget = false;  // or that of the list that includes it
  TLogExportHTMLStyle HTMLStyle = TLogExportHTMLStyle::Flat;
  TLogExportHtmlTheme HTMLTheme = TLogExportHtmlTheme::Unset;

 private:
  bool Export(TLogExportSettings& settings);
  void WarnOfMissingPart(const std::string& kind, const std::string& property, const std::string& id);
  bool ExportOfIncludedProject(const TLogExportSettings& settings);
  TMwLogExportOptions GetOptions() const;
};

}  // namespace Brantex
