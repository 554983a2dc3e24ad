#include "Core/BuiltInActions/System/ExportLogAction.h"

#include "Core/Actions/FileSpec.h"
#include "Core/Actions/Validation.h"
#include "Core/Application.h"
#include "Core/Options/Logging.h"
#include "Core/Project/Target.h"
#include "Platform/Guid.h"

namespace Brantex {
void TExportLogAction::Init() {
  TMwAction::Init();
  auto options = LogOptions();
  if (!options) return;
  ExportFormat = options->DefExportFormat;
  HTMLStyle = options->DefExportHtmlStyle;
  HTMLTheme = options->DefExportHtmlTheme;
  IncludeOutput = options->IncludeActionOutput;
  ErrorActionsOnly = options->OnlyIncludeErrorAction;
  IncludeActionType = options->IncludeActionType;
  IncludeActionStartTime = options->IncludeActionStartTime;
  IncludeActionEndTime = options->IncludeActionEndTime;
  IncludeActionRunTime = options->IncludeActionRunTime;
  IncludeSummary = options->IncludeSummary;
  IncludeHeading = options->IncludeHeading;
  IncludeLineNumbers = options->IncludeLineNumbers;
  IncludeSearch = options->IncludeSearch;
}

// Older projects name the system's own stylesheet as if it were the user's.
void TExportLogAction::Loaded() {
  TMwAction::Loaded();
  if (TemplateFile.empty()) return;
  const bool isOwn = TemplateFile == "ConvertLogToHTML.xsl";
  HTMLStyle = isOwn ? TLogExportHTMLStyle::Flat : TLogExportHTMLStyle::Custom;
  if (isOwn) TemplateFile.clear();
}

bool TExportLogAction::Execute() {
  TLogExportSettings settings;
  TFileSpec file;
  if (!Expand("Output File", OutputFile, file)) return false;
  LogInfo("Exporting log to file: " + file.Path);
  if (!Expand("Template File", TemplateFile, settings.TemplateFile, MayBeEmpty)) return false;
  if (!settings.TemplateFile.empty()) LogInfo("Using alternative template file: " + settings.TemplateFile);
  try {
    const TChangedEntry changed(file);
    settings.FileName = changed.Path();
    const bool result = Export(settings);
    if (result) LogSuccess("Success");
    else LogError("Failed");
    return result;
  } catch (const ExportIOException& e) {
    LogError("Error Exporting Log : " + e.Message());
    return false;
  } catch (const std::exception& e) {
    LogError(std::string("Error Exporting Log : ") + e.what());
    throw;
  }
}

bool TExportLogAction::Export(TLogExportSettings& settings) {
  PApplicationInstance instance = GetActionContext()->GetApplicationInstance();
  if (!instance) throw Exception("Error: Call to GetApplicationInstance failed!");
  if (ExportFormat != TExportFormat::efXML) NoHeaderForFragment = false;
  settings.Format = ExportFormat;
  settings.HTMLStyle = HTMLStyle;
  settings.HTMLTheme = HTMLTheme;
  settings.Options = GetOptions();
  if (GetActionContext()->GetExceptionOccurred()) settings.Options.Include(TMwLogExportOption::eoRunFails);
  settings.OtherXMLParameters = OtherParameters->Lines();
  settings.Expand = [this](const std::string& text) { return Expand(text, BestPossible); };
  settings.WaitForCompletion = true;
  GetActionContext()->SendExportLogMessage();

  PProject project = GetActionContext()->GetProject();
  switch (ExportFragment) {
    case TExportFragment::expFull:
      return project->GetIsIncluded() && !ExportFromRoot ? ExportOfIncludedProject(settings) : instance->ExportCurrentLog(settings);
    case TExportFragment::expActionList: {
      const auto lists = project->GetActionLists();
      const std::string wanted = Expand(ActionListID);
      const PTarget list = lists->GetListByTargetID(wanted) ? lists->GetListByTargetID(wanted) : lists->GetListByName(wanted);
      if (!list && !IsGUIDString(wanted)) throw ExportIOException("There is no action list \"" + wanted + "\"");
      if (!list) WarnOfMissingPart("action list", "ActionListID", wanted);
      return instance->ExportTargetLog(list ? list->GetTargetID() : wanted, settings);
    }
    case TExportFragment::expAction: {
      PAction action = FragmentActionID.empty() ? nullptr : project->FindActionByOriginalID(FragmentActionID);
      if (!action) WarnOfMissingPart("action", "FragmentActionID", FragmentActionID);
      return instance->ExportActionLog(action ? action->GetObjectID() : FragmentActionID, RecursiveActions, settings);
    }
  }
  return false;
}

void TExportLogAction::WarnOfMissingPart(const std::string& kind, const std::string& property, const std::string& id) {
  LogWarning(id.empty() ? "Nothing is exported: " + property + " names no " + kind + " of this project"
                        : "Nothing is exported unless another project of this run has it: there is no " + kind + " \"" + id + "\"");
}

// An included project has no build of its own: its log is that of its list "Default", or of the list that includes it.
bool TExportLogAction::ExportOfIncludedProject(const TLogExportSettings& settings) {
  PApplicationInstance instance = GetActionContext()->GetApplicationInstance();
  PTarget own = instance->GetProject()->GetActionLists()->GetListByName("Default");
  std::string list = own ? own->GetTargetID() : std::string();
  if (ExportFromParentTarget) list = Expand("%CVCALLINGTARGETID%");
  return instance->ExportTargetLog(list, settings);
}

TMwLogExportOptions TExportLogAction::GetOptions() const {
  using enum TMwLogExportOption;
  const bool hasHeader = ExportFragment == TExportFragment::expFull || !NoHeaderForFragment;
  TMwLogExportOptions options;
  for (auto [isSet, option] : {std::pair{ErrorActionsOnly, eoErrorActionsOnly},
                               {IncludeHiddenActions, eoIncludeHiddenActions},
                               {IncludeOutput, eoIncludeActionOutput},
                               {IncludeActionType, eoIncludeActionType},
                               {IncludeActionStartTime, eoIncludeActionStartTime},
                               {IncludeActionEndTime, eoIncludeActionEndTime},
                               {IncludeActionRunTime, eoIncludeActionRunTime},
                               {IncludeSummary, eoIncludeSummary},
                               {IncludeHeading, eoIncludeHeading},
                               {ExportFromRoot, eoExportFromRoot},
                               {ExportFromParentTarget, eoExportFromTarget},
                               {IncludeLineNumbers, eoIncludeLineNumbers},
                               {IncludeSearch, eoIncludeSearch},
                               {hasHeader, eoIncludeXMLRoot}}) {
    if (isSet) options.Include(option);
  }
  return options;
}

// ---- What editors and the log see ------------------------------------------------------------------------------------------------------

bool TExportLogAction::Validate(TMwActionValidationError& error) {
  if (OutputFile.empty()) error.AddError("OutputFile", "An output file has not been specified");
  const bool isListMissing = ExportFragment == TExportFragment::expActionList && ActionListID.empty();
  const bool isActionMissing = ExportFragment == TExportFragment::expAction && FragmentActionID.empty();
  if (isListMissing) error.AddError("ActionListID", "The action list to export has not been specified");
  if (isActionMissing) error.AddError("FragmentActionID", "The action to export has not been specified");
  return !OutputFile.empty() && !isListMissing && !isActionMissing;
}

std::string TExportLogAction::GetFormattedDescription() {
  return std::string("Export log as ") + TextOf(ExportFormat, {"XML", "HTML", "Text"}) + " to file: " + OutputFile;
}

// clang-format off
const TClass& TExportLogAction::Class() {
  using T = TExportLogAction;
  static const TClass& info = Describe<T, TMwAction>("TExportLogAction")
      .Title("Export Log to File", "Report").HelpPage(1340, "ExportLog.html")
      .StoredAs("action.log.export")
      .Summary("Writes the log of the run, as far as it is, to a file.")
      .Sample(R"(action.log.export
begin
  outputfile = "%PROJECTDIR%/log.html"
end)")
      .Published<&T::ActionListID>("ActionListID").Hidden()
          .Help("The action list to export, by its name or its ID; needs exportfragment = expActionList").Needs("exportfragment=expActionList")
      .Published<&T::FragmentActionID>("ActionID").NotStored().Hidden()  // its older name
      .Published<&T::FragmentActionID>("FragmentActionID")
          .Help("The ID of an action, as its line id = {...} has it; needs exportfragment = expAction").Needs("exportfragment=expAction")
      .Published<&T::ExportFromRoot>("ExportFromRoot").Help("Whether an included project exports the log of the whole run")
      .Published<&T::ExportFromParentTarget>("ExportFromParentTarget")
          .Help("Whether an included project exports the log of the list that includes it")
      .Published<&T::HTMLStyle>("HTMLStyle").Help("The look of a page")
      .Published<&T::HTMLTheme>("HTMLTheme").Help("Dark or light")
      .Section("Export Log")
      .Published<&T::OutputFile>("OutputFile").Caption("Output File")
          .Help("The file to write; its folder must be there")
      .Published<&T::ExportFormat>("ExportFormat").Caption("Export Format").Help("Choose the export format (either XML, HTML or Text)")
      .Published<&T::IncludeOutput>("IncludeOutput").Caption("Include Output").Help("Include action output messages in log")
      .Published<&T::ErrorActionsOnly>("ErrorActionsOnly").Caption("Error Actions Only")
          .Help("Only failed actions will be included in the log")
      .Published<&T::IncludeActionType>("IncludeActionType").Caption("Include Action Name")
          .Help("Whether a page (efHTML) shows the type of each action")
      .Published<&T::IncludeActionStartTime>("IncludeActionStartTime").Caption("Include Action Start Time")
          .Help("Whether a page (efHTML) shows when each action began")
      .Published<&T::IncludeActionEndTime>("IncludeActionEndTime").Caption("Include Action End Time")
          .Help("Whether a page (efHTML) shows when each action ended")
      .Published<&T::IncludeActionRunTime>("IncludeActionRunTime").Caption("Include Action Run Time")
          .Help("Whether a page (efHTML) shows how long each action took")
      .Published<&T::IncludeSummary>("IncludeSummary").Caption("Include Summary")
          .Help("Whether a page (efHTML) begins with a summary of the run")
      .Published<&T::IncludeHeading>("IncludeHeading").Caption("Include Heading").Help("Whether a page (efHTML) has a heading")
      .Published<&T::IncludeHiddenActions>("IncludeHiddenActions").Caption("Include Hidden Actions")
          .Help("Whether actions that are left out of the log are in it")
      .Published<&T::IncludeSearch>("IncludeSearch").Caption("Include Search").Help("Whether a page can be searched")
      .Published<&T::IncludeLineNumbers>("IncludeLineNumbers").Caption("Include Line Numbers").Help("Whether its lines have numbers")
      .Published<&T::OtherParameters>("OtherParameters").Caption("Other Parameters")
          .Help("XSL parameters to pass to custom XSLT stylesheet")
      .Published<&T::TemplateFile>("TemplateFile").Caption("Template File").Help("Use a custom XSLT stylesheet")
      .Published<&T::ExportFragment>("ExportFragment").Caption("Export Log Fragment")
          .Help("What to export")
      .Published<&T::RecursiveActions>("RecursiveActions").Caption("Actions Recursive")
          .Help("With expAction: whether the actions in it are exported too")
      .Published<&T::NoHeaderForFragment>("NoHeaderForFragment").Caption("No header for fragments")
          .Help("With efXML and a part of the log: whether the outermost element is left out");
  return info;
}

}  // namespace Brantex
