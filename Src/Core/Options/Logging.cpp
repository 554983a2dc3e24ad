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

const TClass& TMwLogOptions::Class() {
  using T = TMwLogOptions;
  static const TClass& info = Describe<T, TMwOptionsObject>("TMwLogOptions")
      .Published<&T::ConfirmClearLogFile>("ConfirmClearLogFile")
      .Published<&T::ConfirmDeleteRunLog>("ConfirmDeleteRunLog")
      .Published<&T::IncludeActionOutput>("IncludeActionOutput")
      .Published<&T::OnlyIncludeErrorAction>("OnlyIncludeErrorAction")
      .Published<&T::LogHistoryCount>("LogHistoryCount")
      .Published<&T::DefExportFormat>("DefExportFormat")
      .Published<&T::DefExportHtmlTheme>("DefExportHtmlTheme")
      .Published<&T::DefExportHtmlStyle>("DefExportHtmlStyle")
      .Published<&T::DefaultHTMLExportTemplate>("DefaultHTMLExportTemplate")
      .Published<&T::IncludeActionRunTime>("IncludeActionRunTime")
      .Published<&T::IncludeActionStartTime>("IncludeActionStartTime")
      .Published<&T::IncludeActionEndTime>("IncludeActionEndTime")
      .Published<&T::IncludeActionType>("IncludeActionType")
      .Published<&T::IncludeSummary>("IncludeSummary")
      .Published<&T::IncludeHeading>("IncludeHeading")
      .Published<&T::IncludeLineNumbers>("IncludeLineNumbers")
      .Published<&T::IncludeSearch>("IncludeSearch")
      .Published<&T::IncludeOtherXMLOptions>("IncludeOtherXMLOptions")
      .Published<&T::AutoCollapse>("AutoCollapse")
      .Published<&T::LiveLogging>("LiveLogging")
      .Published<&T::ShowMessagesError>("ShowMessagesError")
      .Published<&T::ShowMessagesInfo>("ShowMessagesInfo")
      .Published<&T::ShowMessagesSuccess>("ShowMessagesSuccess")
      .Published<&T::ShowMessagesWarning>("ShowMessagesWarning")
      .Published<&T::ShowMessageHierarchy>("ShowMessageHierarchy")
      .Published<&T::ShowHiddenActions>("ShowHiddenActions")
      .Published<&T::SwitchToLiveLoggingTabIfEnabled>("SwitchToLiveLoggingTabIfEnabled");
  return info;
}

}  // namespace Brantex
