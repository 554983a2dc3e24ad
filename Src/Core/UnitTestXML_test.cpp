#include "Core/UnitTestXML.h"

namespace Brantex {
namespace {

TEST(UnitTestRun, CountsItsResultsAndBecomesXML) {
  const TDateTime start = EncodeDateTime(2024, 2, 29, 9, 5, 0, 7);
  TMwUnitTestRun run = TMwUnitTestRun::GetResultsTotal(
      {{.Result = true, .Executed = true, .Name = "a\"<b>", .Time = 1500, .StartTime = start, .EndTime = start},
       {.Executed = true, .Message = "x]]>&", .Time = 20},
       {.Result = true, .Time = 7}},
      "All");
  const std::string times = " StartTime=\"1899-12-30T00:00:00.000\" EndTime=\"1899-12-30T00:00:00.000\"> ";
  EXPECT_EQ(
      run.AsXmlString(),
      "<MwUnitTestRun Name=\"All\" TotalRun=\"3\" TotalNotRun=\"1\" TotalPassed=\"1\" TotalFailed=\"1\" TotalDuration=\"1520\"><Results>"
      "<MwUnitTestResult Name=\"a&quot;&lt;b&gt;\" Executed=\"true\" Result=\"true\" Time=\"1500\" StartTime=\"2024-02-29T09:05:00.007\" "
      "EndTime=\"2024-02-29T09:05:00.007\"> <Message><![CDATA[]]></Message> <StackTrace><![CDATA[]]></StackTrace></MwUnitTestResult>"
      "<MwUnitTestResult Name=\"\" Executed=\"true\" Result=\"false\" Time=\"20\"" +
          times +
          "<Message><![CDATA[x]>&]]></Message> <StackTrace><![CDATA[]]></StackTrace></MwUnitTestResult>"
          "<MwUnitTestResult Name=\"\" Executed=\"false\" Result=\"true\" Time=\"7\"" +
          times + "<Message><![CDATA[]]></Message> <StackTrace><![CDATA[]]></StackTrace></MwUnitTestResult></Results></MwUnitTestRun>");
}

}  // namespace
}  // namespace Brantex
