#include "PlugIns/DotNetTools/Tools/MwNUnitUtils.h"

#include <cmath>

#include "Core/Utils/Path.h"
#include "Platform/Files.h"
#include "Platform/Xml.h"

namespace Brantex {
namespace {

TXmlNode ReadRoot(const std::string& path) {
  if (!TPathUtils::FileExists(path)) return {};
  try {
    return TXmlDocument::FromFile(path).Root();
  } catch (const EXmlError&) {
    return {};
  }
}

TDateTime StartTime(TNUnitVersion version, const TXmlNode& root) {
  std::string text =
      version == TNUnitVersion::Version26 ? root.Attribute("date") + " " + root.Attribute("time") : root.Attribute("start-time");
  const bool isUTC = text.ends_with('Z');
  if (isUTC) text.pop_back();
  const auto time = TryStrToDateTime(text);
  if (!time) return Now();
  constexpr double kUnixEpoch = 25569, kSecondsOfDay = 86400;
  return isUTC ? FromUnixTime(std::round((time->Value - kUnixEpoch) * kSecondsOfDay)) : *time;
}

// What each version calls the same things.
struct TAttributes {
  const char *Name, *Time, *Outcome;
};
constexpr TAttributes kAttributes[] = {{"name", "time", "success"}, {"fullname", "duration", "result"}};

bool IsExecuted(TNUnitVersion version, const TXmlNode& test) {
  const std::string result = test.Attribute("result");
  if (result == "Inconclusive" || result == "Skipped") return false;
  return version == TNUnitVersion::Version26 ? Text::Same(test.Attribute("executed"), "True") : test.Attribute("runstate") == "Runnable";
}

std::vector<TMwUnitTestResult> ReadTests(TNUnitVersion version, const TXmlNode& root, TDateTime time) {
  if (!root) return {};
  const TAttributes& attributes = kAttributes[int(version)];
  if (time.Value == 0) time = StartTime(version, root);
  std::vector<TMwUnitTestResult> results;
  for (const TXmlNode& test : root.Select("//test-case")) {
    TMwUnitTestResult& result = results.emplace_back();
    result.Name = test.Attribute(attributes.Name);
    result.Executed = IsExecuted(version, test);
    if (!result.Executed) continue;
    const std::string outcome = test.Attribute(attributes.Outcome);
    result.Result = version == TNUnitVersion::Version26 ? Text::Same(outcome, "True") : outcome == "Passed" || outcome == "Warning";
    result.Time = std::llround(TryStrToFloat(test.Attribute(attributes.Time)).value_or(0) * 1000);
    result.StartTime = time;
    result.EndTime = time = {time.Value + double(result.Time) / (24 * 60 * 60 * 1000)};
    if (result.Result) continue;
    result.Message = Text::Trim(test.SelectFirst("failure/message").Value());
    result.StackTrace = Text::Trim(test.SelectFirst("failure/stack-trace").Value());
  }
  return results;
}

}  // namespace

std::vector<TMwUnitTestResult> TNUnitUtils::LoadNUnitResultsFile(TNUnitVersion version, const std::string& path, TDateTime start) {
  return ReadTests(version, ReadRoot(path), start);
}

std::vector<TMwUnitTestResult> TNUnitUtils::LoadNUnitResultsFile(const std::string& path) {
  const TXmlNode root = ReadRoot(path);
  if (root.Name() == "test-results") return ReadTests(TNUnitVersion::Version26, root, {});
  if (root.Name() == "test-run") return ReadTests(TNUnitVersion::Version30, root, {});
  throw Exception(
      "The root node in the NUnit file is not either \"test-result\" or \"test-run\" for NUnit version 2.6 or 3.0 respectively.");
}

std::vector<std::string> TNUnitUtils::WhyNotRun(const std::string& path) {
  std::vector<std::string> reasons;
  const TXmlNode root = ReadRoot(path);
  if (!root) return reasons;
  for (const TXmlNode& node : root.Select(
           "//*[(@runstate='NotRunnable' and @result='Failed') or @result='NotRunnable' or (@result='Error' and not(self::test-case))]")) {
    std::string name = node.Attribute("fullname");
    if (name.empty()) name = node.Attribute("name");
    reasons.push_back(name + (name.empty() ? "" : ": ") + node.SelectFirst("*/message").Value());
  }
  return reasons;
}

}  // namespace Brantex
