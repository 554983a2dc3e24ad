#pragma once
#include "Core/Interfaces.h"
#include "Core/Options/Interfaces.h"
#include "Platform/Strings.h"

namespace Brantex {

enum class TExportFormat { efXML, efHTML, efText };
CORVANE_ENUM(TExportFormat, "efXML: XML", "efHTML: HTML", "efText: Text")
// The view of an HTML export: one of the system's own or a stylesheet of the user's.
enum class TLogExportHTMLStyle { Flat, Tree, Custom };
CORVANE_ENUM(TLogExportHTMLStyle, "Flat", "Tree", "Custom")
enum class TLogExportHtmlTheme { Dark, Light, Unset };
CORVANE_ENUM(TLogExportHtmlTheme, "Dark", "Light", "Unset")

// How many runs a log keeps, what an export holds when nobody says otherwise, and what a view of the log shows.
class TMwLogOptions : public TMwOptionsObject {
 public:
  CORVANE_CLASS(TMwLogOptions)
  TMwLogOptions();
  void LoadOptions(const TMwOptionsStore& reader) override;
  void SetLiveLoggingForThisRun(bool value);  // does not count as a change

  int LogHistoryCount = 25;
  bool ConfirmDeleteRunLog = true, ConfirmClearLogFile = true;

  TExportFormat DefExportFormat = TExportFormat::efHTML;
  TLogExportHtmlTheme DefExportHtmlTheme = TLogExportHtmlTheme::Unset;  // never so once loaded
  TLogExportHTMLStyle DefExportHtmlStyle = TLogExportHTMLStyle::Flat;
  std::string DefaultHTMLExportTemplate;  // a stylesheet
  bool OnlyIncludeErrorAction = false;
  bool IncludeActionOutput = true, IncludeActionType = true, IncludeActionStartTime = true, IncludeActionEndTime = true,
       IncludeActionRunTime = true;
  bool IncludeSummary = true, IncludeHeading = true, IncludeLineNumbers = true, IncludeSearch = true;
  std::shared_ptr<TStrings> IncludeOtherXMLOptions = New<TStrings>();  // name=value, for the stylesheet

  bool LiveLogging = false, SwitchToLiveLoggingTabIfEnabled = true, AutoCollapse = true;
  bool ShowMessagesError = true, ShowMessagesInfo = true, ShowMessagesSuccess = true, ShowMessagesWarning = true;
  bool ShowMessageHierarchy = true, ShowHiddenActions = false;
};

void RegisterLogOptions();
std::shared_ptr<TMwLogOptions> LogOptions();  // the live object; null in a host that has not registered it

}  // namespace Brantex
