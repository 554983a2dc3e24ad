#include "Core/Options/Logging.h"

#include "Core/Options/Service.h"

namespace Brantex {
namespace {

constexpr const char* cOwnTemplate = "ConvertLogToHTML.xsl";

TLogExportHtmlTheme ThemeOfEditor() {
  TMwOptionsStore user(TMwOptionType::ktUser);
  user.SetKey("IDEDesignTime", false);
  return user.ReadInteger("Theme", 1) == 1 ? TLogExportHtmlTheme::Light : TLogExportHtmlTheme::Dark;
}

}  // namespace

void RegisterLogOptions() { OptionsService().RegisterOptions<TMwLogOptions>(); }
std::shared_ptr<TMwLogOptions> LogOptions() { return OptionsService().Find<TMwLogOptions>(); }

TMwLogOptions::TMwLogOptions() : TMwOptionsObject({.Name = "Logging", .Key = "Corvane\\Logging"}), DefaultHTMLExportTemplate(cOwnTemplate) {
  IncludeOtherXMLOptions->Delimiter = '\t';
}

void TMwLogOptions::LoadOptions(const TMwOptionsStore& reader) {
  TMwOptionsObject::LoadOptions(reader);
  bool isOwn = DefaultHTMLExportTemplate.empty() || Text::Same(DefaultHTMLExportTemplate, cOwnTemplate);
  if (!isOwn && !reader.ValueExists("DefExportHtmlStyle")) DefExportHtmlStyle = TLogExportHTMLStyle::Custom;
  if (DefExportHtmlTheme == TLogExportHtmlTheme::Unset) DefExportHtmlTheme = ThemeOfEditor();
  ClearModified();
}

void TMwLogOptions::SetLiveLoggingForThisRun(bool value) {
  bool wasModified = IsModified();
  LiveLogging = value;
  if (!wasModified) ClearModified();
}

// clang-format off
const TClass& TMwLogOptions::Class() {
  using T = TMwLogOptions;
  static const TClass& info = Describe<T, TMwOptionsObject>("TMwLogOptions")
      .Published<&T::ConfirmClearLogFile>("ConfirmClearLogFile").Hidden()
      .Published<&T::ConfirmDeleteRunLog>("ConfirmDeleteRunLog").Caption("Ask before the log of a run is deleted")
      .Published<&T::LogHistoryCount>("LogHistoryCount").Caption("How many runs a log keeps")
      .Section("Exported logs")
      .Published<&T::IncludeActionOutput>("IncludeActionOutput").Caption("Lines of the actions")
      .Published<&T::OnlyIncludeErrorAction>("OnlyIncludeErrorAction").Caption("Only actions that have failed")
      .Published<&T::DefExportFormat>("DefExportFormat").Caption("Format of exported logs")
      .Published<&T::DefExportHtmlTheme>("DefExportHtmlTheme").Caption("Colours of the page")
      .Published<&T::DefExportHtmlStyle>("DefExportHtmlStyle").Caption("Layout of the page")
      .Published<&T::DefaultHTMLExportTemplate>("DefaultHTMLExportTemplate").Caption("Stylesheet of the page")
      .Published<&T::IncludeActionRunTime>("IncludeActionRunTime").Caption("How long each action took")
      .Published<&T::IncludeActionStartTime>("IncludeActionStartTime").Caption("When each action began")
      .Published<&T::IncludeActionEndTime>("IncludeActionEndTime").Caption("When each action ended")
      .Published<&T::IncludeActionType>("IncludeActionType").Caption("Types of the actions")
      .Published<&T::IncludeSummary>("IncludeSummary").Caption("Summary")
      .Published<&T::IncludeHeading>("IncludeHeading").Caption("Heading")
      .Published<&T::IncludeLineNumbers>("IncludeLineNumbers").Caption("Line numbers")
      .Published<&T::IncludeSearch>("IncludeSearch").Caption("Search")
      .Published<&T::IncludeOtherXMLOptions>("IncludeOtherXMLOptions").Hidden()
      .Published<&T::AutoCollapse>("AutoCollapse").Hidden()
      .Published<&T::LiveLogging>("LiveLogging").Hidden()
      .Published<&T::ShowMessagesError>("ShowMessagesError").Hidden()
      .Published<&T::ShowMessagesInfo>("ShowMessagesInfo").Hidden()
      .Published<&T::ShowMessagesSuccess>("ShowMessagesSuccess").Hidden()
      .Published<&T::ShowMessagesWarning>("ShowMessagesWarning").Hidden()
      .Published<&T::ShowMessageHierarchy>("ShowMessageHierarchy").Hidden()
      .Published<&T::ShowHiddenActions>("ShowHiddenActions").Hidden()
      .Published<&T::SwitchToLiveLoggingTabIfEnabled>("SwitchToLiveLoggingTabIfEnabled").Hidden();
  return info;
}

}  // namespace Brantex
