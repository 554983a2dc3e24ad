#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "Platform/DateTime.h"

// The outcome of a run of unit tests, and its form for the log and for continuous-integration servers.
namespace Brantex {

struct TMwUnitTestResult {
  bool Result = false, Executed = false;
  std::string Name, Message, StackTrace;
  int64_t Time = 0;
  TDateTime StartTime, EndTime;
  std::string AsXmlString() const;
};

struct TMwUnitTestRun {
  // With the totals worked out.
  static TMwUnitTestRun GetResultsTotal(std::vector<TMwUnitTestResult> results, const std::string& name);

  std::string Name;
  int TotalRun = 0, TotalNotRun = 0, TotalPassed = 0, TotalFailed = 0;  // TotalRun counts all results
  double TotalDuration = 0;
  std::vector<TMwUnitTestResult> Results;
  std::string AsXmlString() const;
};

}  // namespace Brantex
