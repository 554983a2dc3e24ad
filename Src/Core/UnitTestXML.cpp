#include "Core/UnitTestXML.h"

#include "Core/Utils/XmlTexts.h"
#include "Platform/Format.h"

namespace Brantex {
namespace {

const char* BooleanText(bool value) { return value ? "true" : "false"; }
std::string TimeText(TDateTime time) { return FormatDateTime("yyyy\"-\"mm\"-\"dd\"T\"hh\":\"nn\":\"ss\".\"zzz", time); }

}  // namespace

std::string TMwUnitTestResult::AsXmlString() const {
  return Format(
      "<MwUnitTestResult Name=\"%s\" Executed=\"%s\" Result=\"%s\" Time=\"%s\" StartTime=\"%s\" EndTime=\"%s\">"
      " <Message><![CDATA[%s]]></Message> <StackTrace><![CDATA[%s]]></StackTrace></MwUnitTestResult>",
      {EscapeForXML(Name, true), BooleanText(Executed), BooleanText(Result), std::to_string(Time), TimeText(StartTime), TimeText(EndTime),
       EscapeForXML(Message, false, true), EscapeForXML(StackTrace, false, true)});
}

TMwUnitTestRun TMwUnitTestRun::GetResultsTotal(std::vector<TMwUnitTestResult> results, const std::string& name) {
  TMwUnitTestRun run;
  run.Name = name;
  run.TotalRun = int(results.size());
  for (const TMwUnitTestResult& result : results) {
    ++(!result.Executed ? run.TotalNotRun : result.Result ? run.TotalPassed : run.TotalFailed);
    if (result.Executed) run.TotalDuration += double(result.Time);
  }
  run.Results = std::move(results);
  return run;
}

std::string TMwUnitTestRun::AsXmlString() const {
  std::string xml = Format(
      "<MwUnitTestRun Name=\"%s\" TotalRun=\"%d\" TotalNotRun=\"%d\" TotalPassed=\"%d\" TotalFailed=\"%d\" TotalDuration=\"%g\"><Results>",
      {EscapeForXML(Name, true), TotalRun, TotalNotRun, TotalPassed, TotalFailed, TotalDuration});
  for (const TMwUnitTestResult& result : Results) xml += result.AsXmlString();
  return xml + "</Results></MwUnitTestRun>";
}

}  // namespace Brantex
