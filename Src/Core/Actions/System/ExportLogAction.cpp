#include "Core/Actions/System/ExportLogAction.h"

#include "Core/Options/Logging.h"
#include "Core/Validation.h"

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
  if (!TryExpandExpression("Output File", OutputFile, settings.FileName, true)) return false;
  LogInfo("Exporting log to file: " + settings.FileName);
  if (!TryExpandExpression("Template File", TemplateFile, settings.TemplateFile, false)) return false;
  if (!settings.TemplateFile.empty()) LogInfo("Using alternative template file: " + settings.TemplateFile);
  try {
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
  settings.OtherXMLParameters = OtherParameters->Lines();
  settings.Expand = [this](const std::string& text) { return ExpandExpression(text, false); };
  settings.WaitForCompletion = true;
  GetActionContext()->SendExportLogMessage();

  PProject project = GetActionContext()->GetProject();
  switch (ExportFragment) {
    case TExportFragment::expFull:
      return project->GetIsIncluded() && !ExportFromRoot ? ExportOfIncludedProject(settings) : instance->ExportCurrentLog(settings);
    case TExportFragment::expActionList:
      return instance->ExportTargetLog(ActionListID, settings);
    case TExportFragment::expAction: {
      PAction action = project->FindActionByOriginalID(FragmentActionID);
      return instance->ExportActionLog(action ? action->GetObjectID() : FragmentActionID, RecursiveActions, settings);
    }
  }
  return false;
}

// An included project has no build of its own: its log is that of its list "Default", or of the list that includes it.
bool TExportLogAction::ExportOfIncludedProject(const TLogExportSettings& settings) {
  PApplicationInstance instance = GetActionContext()->GetApplicationInstance();
  PTarget own = instance->GetProject()->GetActionLists()->GetListByName("Default");
  std::string list = own ? own->GetTargetID() : std::string();
  if (ExportFromParentTarget) list = ExpandExpression("%CVCALLINGTARGETID%", true);
  return instance->ExportTargetLog(list, settings);
}

TMwLogExportOptions TExportLogAction::GetOptions() const {
  using enum TMwLogExportOption;
  const bool hasHeader = ExportFragment == TExportFragment::expFull || !NoHeaderForFragment;
  TMwLogExportOptions options;
  for (auto [isSet, option] : {std::pair{ErrorActionsOnly, eoErrorActionsOnly},
                               {IncludeHiddenActions, eoIncludeHiddedActions},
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
  if (OutputFile.empty()) error.AddError("Output File", "An output file has not been specified");
  return !OutputFile.empty();
}

std::string TExportLogAction::GetFormattedDescription() {
  constexpr const char* kFormats[] = {"XML", "HTML", "Text"};
  return std::string("Export log as ") + kFormats[size_t(ExportFormat)] + " to file: " + OutputFile;
}

void TExportLogAction::GetPropertyAlias(TStrings& list) {
  TMwAction::GetPropertyAlias(list);
  for (const char* line :
       {"[Export Log]", "OutputFile=Output File", "ExportFormat=Export Format", "IncludeOutput=Include Output",
        "ErrorActionsOnly=Error Actions Only", "IncludeActionType=Include Action Name", "IncludeActionStartTime=Include Action Start Time",
        "IncludeActionEndTime=Include Action End Time", "IncludeActionRunTime=Include Action Run Time", "IncludeSummary=Include Summary",
        "IncludeHeading=Include Heading", "IncludeHiddenActions=Include Hidden Actions", "IncludeSearch=Include Search",
        "IncludeLineNumbers=Include Line Numbers", "OtherParameters=Other Parameters", "TemplateFile=Template File",
        "ExportFragment=Export Log Fragment", "RecursiveActions=Actions Recursive", "NoHeaderForFragment=No header for fragments"}) {
    list.Add(line);
  }
}

void TExportLogAction::GetPropertyHelp(TStrings& list) {
  TMwAction::GetPropertyHelp(list);
  for (const char* line :
       {"OutputFile=The path/filename of the log file to create", "ExportFormat=Choose the export format (either XML, HTML or Text)",
        "IncludeOutput=Include action output messages in log", "ErrorActionsOnly=Only failed actions will be included in the log",
        "IncludeActionType=Include action name column in log (doesn't apply to XML format)",
        "IncludeActionStartTime=Include action start time column in log (doesn't apply to XML format)",
        "IncludeActionEndTime=Include action end time column in log (doesn't apply to XML format)",
        "IncludeActionRunTime=Include action run time column in log (doesn't apply to XML format)",
        "IncludeSummary=Include run summary information at top of log (doesn't apply to XML format)",
        "IncludeHeading=Include heading at top of log (doesn't apply to XML format)",
        "OtherParameters=XSL parameters to pass to custom XSLT stylesheet", "TemplateFile=Use a custom XSLT stylesheet",
        "ExportFragment=Export either the entire log, or a portion (either an ActionList or Action)",
        "RecursiveActions=Recursively export Actions if Export Fragment is set to export an Action",
        "NoHeaderForFragment=Don't output the top XML element for exported log fragments (other Output Options don't take effect)"}) {
    list.Add(line);
  }
}

void TExportLogAction::GetHiddenProperties(TStrings& list) {
  TMwAction::GetHiddenProperties(list);
  for (const char* name : {"ActionListID", "ActionID"}) list.Add(name);
}

const TClass& TExportLogAction::Class() {
  using T = TExportLogAction;
  static const TClass& info = Describe<T, TMwAction>("TExportLogAction")
      .StoredAs("action.log.export")
      .Published<&T::OutputFile>("OutputFile")
      .Published<&T::ExportFormat>("ExportFormat")
      .Published<&T::IncludeOutput>("IncludeOutput")
      .Published<&T::ErrorActionsOnly>("ErrorActionsOnly")
      .Published<&T::IncludeActionType>("IncludeActionType")
      .Published<&T::IncludeActionStartTime>("IncludeActionStartTime")
      .Published<&T::IncludeActionEndTime>("IncludeActionEndTime")
      .Published<&T::IncludeActionRunTime>("IncludeActionRunTime")
      .Published<&T::IncludeHiddenActions>("IncludeHiddenActions")
      .Published<&T::IncludeSummary>("IncludeSummary")
      .Published<&T::IncludeHeading>("IncludeHeading")
      .Published<&T::IncludeLineNumbers>("IncludeLineNumbers")
      .Published<&T::IncludeSearch>("IncludeSearch")
      .Published<&T::OtherParameters>("OtherParameters")
      .Published<&T::TemplateFile>("TemplateFile")
      .Published<&T::ExportFragment>("ExportFragment")
      .Published<&T::ActionListID>("ActionListID")
      .Published<&T::FragmentActionID>("ActionID").NotStored()  // its older name
      .Published<&T::FragmentActionID>("FragmentActionID")
      .Published<&T::RecursiveActions>("RecursiveActions")
      .Published<&T::NoHeaderForFragment>("NoHeaderForFragment")
      .Published<&T::ExportFromRoot>("ExportFromRoot")
      .Published<&T::ExportFromParentTarget>("ExportFromParentTarget")
      .Published<&T::HTMLStyle>("HTMLStyle")
      .Published<&T::HTMLTheme>("HTMLTheme");
  return info;
}

}  // namespace Brantex
