#include "Hosts/Console/HistoryPage.h"

#include "Core/Libraries/YAML/YAML.h"
#include "Core/Logging/Export.h"
#include "Core/ReturnCodes.h"
#include "Core/Utils/Base64.h"
#include "Core/Utils/Hash.h"
#include "Core/Utils/SystemInfo.h"
#include "Core/Utils/XmlTexts.h"
#include "Hosts/Console/Commands.h"
#include "Platform/Files.h"

namespace Brantex {
namespace {

std::string ScriptOf(const std::string& page) {
  constexpr std::string_view start = "<script>", end = "</script>";
  const size_t from = page.find(start) + start.size();
  return page.substr(from, page.find(end, from) - from);
}

// For a reader without scripts: one line for each run.
std::string AsTable(const std::vector<TProjectRun>& runs) {
  std::string rows;
  for (const TProjectRun& run : runs) {
    rows += "<tr><td>" + DateTimeToStr(run.Item.StartTime);
    for (const std::string& text : {std::string(run.Result()), run.Item.Failure, run.Title}) rows += "</td><td>" + EscapeForXML(text, true);
    rows += "</td></tr>\n";
  }
  return rows;
}

}  // namespace

std::shared_ptr<TYAMLMapping> AsJson(const TProjectRun& run) {
  auto json = std::make_shared<TYAMLMapping>();
  json->SetObjectValue("number", run.Number);
  json->SetObjectValue("id", run.Item.BuildID);
  json->SetObjectValue("start", FormatDateTime("yyyy-mm-dd hh:nn:ss", run.Item.StartTime));
  if (run.HasEnd()) json->SetObjectValue("seconds", std::llround(run.Item.GetRunTime().Value * 86400));
  json->SetObjectValue("result", run.Result());
  json->SetObjectValue("reason", run.Item.Failure);
  json->SetObjectValue("title", run.Title);
  json->SetObjectValue("part", run.Item.IsPart);
  json->SetObjectValue("haslines", run.HasLines());
  return json;
}

std::string InOneLine(const TYAMLValue& json) { return TYAML::WriteToJSONString(json, {.PrettyPrint = false}); }

void WriteHistoryPage(const std::vector<TProjectRun>& runs, const std::string& project, const std::string& fileName) try {
  std::error_code none;
  std::string data;
  for (const TProjectRun& run : runs) {
    if (std::filesystem::equivalent(fileName, run.Log->Name(), none))
      throw EExit(rcInvalidArgs, "The page would take the place of " + fileName);
    data += (data.empty() ? "" : ",\n") + InOneLine(*AsJson(run));
  }
  std::string page = ReadFile(LogTemplate("RunsPage.html"));
  const std::pair<const char*, std::string> parts[] = {
      {"@HASH@", ToBase64(THash::GetDigest(ScriptOf(page), TFileHashAlgorithm::SHA256))},
      {"@PROJECT@", EscapeForXML(NameOf(project), true)},
      {"@FILE@", EscapeForXML(std::filesystem::absolute(project).lexically_normal().string(), true)},
      {"@COMPUTER@", EscapeForXML(TOSInfo::GetComputerName(), true)},
      {"@WRITTEN@", DateTimeToStr(Now())},
      {"@TABLE@", AsTable(runs)},
      {"@RUNS@", Text::Replace(data, "<", "\\u003c")},  // nothing in it can leave its place
  };
  std::string out;
  size_t taken = 0;
  for (size_t at; (at = page.find('@', taken)) != page.npos;) {
    out.append(page, taken, at - taken);
    const auto part =
        std::ranges::find_if(parts, [&](const auto& known) { return page.compare(at, std::strlen(known.first), known.first) == 0; });
    out += part == std::end(parts) ? "@" : part->second;
    taken = at + (part == std::end(parts) ? 1 : std::strlen(part->first));
  }
  TFileReplacement file(fileName);
  file.Write(out.append(page, taken));
  file.Finish();
} catch (const EExit&) {
  throw;
} catch (const std::exception& e) {
  throw EExit(rcLogFileProblem, fileName + ": " + e.what());
}

}  // namespace Brantex
