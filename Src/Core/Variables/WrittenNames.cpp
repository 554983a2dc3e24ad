#include "Core/Variables/WrittenNames.h"

#include "Core/Utils/RegularExpressions.h"
#include "Platform/Text.h"

namespace Brantex {
namespace {

// "\\" as the one sign that it is; all others, such as "\n" and \b, end a name.
std::string WithoutEscapes(std::string_view written) {
  std::string text;
  for (size_t i = 0; i < written.size(); ++i) {
    if (written[i] != '\\' || i + 1 == written.size()) text += written[i];
    else text += std::string_view("\\/.").find(written[++i]) != std::string_view::npos ? written[i] : '\n';
  }
  return text;
}

size_t EndOfName(std::string_view text, size_t from) { return std::min(text.find_first_of("\\/:*?\"<>|;,$()\n", from), text.size()); }

// Behind "/", as in /\\keep\\/.
bool IsPattern(std::string_view text) {
  const size_t sign = text.find_first_of("\\/\n");
  return sign != text.npos && text[sign] == '\\';
}

bool IsOfWindows(std::string_view text) {
  const std::string start = Text::LowerAll(text.substr(0, 9));
  return start.starts_with("\\\\") || start.starts_with("hk") || start == "software\\";  // a share, and the registry
}

}  // namespace

void TWrittenNames::Learn(std::string_view text) {
  text = text.substr(0, text.find(":\\"));  // like 'C:\logs\%'
  if (IsOfWindows(text)) return;            // such a text is compared with none of this machine
  const size_t first = text.find_first_of("\\/");
  if (first == text.npos) return void(FKnown.insert(Text::LowerAll(text)));
  const bool isUser =
      first > 0 && std::isalnum(uint8_t(text[first - 1])) && text.find_first_of("\\/.", first + 1) == text.npos;  // CORP\ann
  for (size_t at = first; at != text.npos; at = text.find_first_of("\\/", at + 1)) {
    const std::string_view name = text.substr(at + 1, EndOfName(text, at + 1) - at - 1);
    if (name.size() < 2 || isUser) continue;
    if (text[at] == '/') FKnown.insert(Text::LowerAll(name));
    else FWritten.emplace(Text::LowerAll(name), "\\" + std::string(name));
  }
}

void TWrittenNames::Read(std::string_view script) {
  const bool hasRawTexts = script.find("r\"") != script.npos || script.find("r'") != script.npos;
  if (script.find(hasRawTexts ? "\\" : "\\\\") == script.npos) return;  // /\.log$/ names nothing
  static const TRegularExpression turns(
      R"re(\bos\.(?:name|sep)\b|\bplatform\b|\bntpath\b|\bPureWindowsPath\b|/\\\\/|\(\s*r?["'](?:\\\\){1,2}["']\s*,\s*["']|,\s*["']\\\\["']\s*\))re"
      R"re(|["']\\\\["']\s+(?:not\s+)?in\b|\.indexOf\(\s*["']\\\\["']|\.join\(["']/["']|["']/["']\.join|\bjoin\([^)\r\n]*[,(]\s*\*\w)re");
  static const std::string cut = R"re(\.r?(?:split|partition|find|index)\(\s*["']\\\\["'])re";
  static const TRegularExpression cuts(cut);
  static const TRegularExpression ofPath(  // in Python, which has no such rule of ours
      R"re(\bfor\s+(\w+)\b[^\r\n:]*\bin\b[^\r\n:]*(?:\bos\.walk|\bglob)\([\s\S]*?\b\1)re" + cut +
      R"re(|(?m)^(?!\s*(\w+)\s*=\s*\2\.).*\b(\w+))re" + cut +
      R"re([\s\S]*?\b(?:os\.(?:remove|unlink|rename|replace|rmdir)|shutil\.(?:move|rmtree))\(\s*\3\s*[,)])re");
  static const TRegularExpression regex(R"re((?:\bRegExp|\bre\.(?!escape)\w+)\(\s*r?$)re");
  // Who gets another path that way moves nothing onto itself, and what goes into a file or a log spares nothing.
  static const TRegularExpression unrelated(
      R"re(\breplace\(\s*(?:_\s*,\s*)?r?$|\b(?:[Ww]rite\w*|print|dumps?|log|(?:log|logger|logging)\.\w+|SendLogMessage|subprocess\.\w+|system|popen|Run|Exec)\((?:[^()]|\([^()]*\))*+$)re");
  FTurnsSigns = FTurnsSigns || turns.IsMatch(std::string(script));
  FCutsPaths = FCutsPaths || (cuts.IsMatch(std::string(script)) && ofPath.IsMatch(std::string(script)));
  std::string code;  // of this line
  for (size_t i = 0; i < script.size(); ++i) {
    const char c = script[i];
    if (c == '"' || c == '\'' || c == '`') {
      size_t end = i + 1;
      while (end < script.size() && script[end] != c && script[end] != '\n') end += script[end] == '\\' ? 2 : 1;
      const std::string_view written = script.substr(i + 1, std::min(end, script.size()) - i - 1);
      std::string text = code.ends_with('r') || code.ends_with('R') ? std::string(written) : WithoutEscapes(written);
      if (regex.IsMatch(code)) text = WithoutEscapes(text);
      if (!unrelated.IsMatch(code)) Learn(text);
      code += '_';
      i = end;
    } else if (c == '\n') {
      code.clear();
    } else if (c == '#' || script.substr(i, 2) == "//") {
      i = std::min(script.find('\n', i), script.size()) - 1;
    } else if (script.substr(i, 2) == "/*") {
      i = std::min(script.find("*/", i), script.size()) + 1;
    } else if (c == '/' && IsPattern(script.substr(i + 1))) {
      size_t end = i + 1;
      while (end < script.size() && script[end] != '/' && script[end] != '\n') end += script[end] == '\\' ? 2 : 1;
      Learn("^" + WithoutEscapes(script.substr(i + 1, end - i - 1)));
      i = end;
    } else {
      code += c;
    }
  }
}

void TWrittenNames::AddValue(const std::string& value) {
  if (!value.starts_with('/') || value.size() > 4096 || value.find('\n') != value.npos) return;
  const size_t last = value.find_last_of("\\/", value.size() - 2);
  if (value.find('\\') == value.npos) FFolders.insert(value);
  else if (value[last] == '\\') Learn("_" + value.substr(last) + "\\");
}

void TWrittenNames::AddPlace(std::string_view path, bool mayGo) {
  for (size_t at = path.find('\\'); at != path.npos; at = path.find('\\', at + 1))
    FPlaces[Text::LowerAll(path.substr(at + 1, EndOfName(path, at + 1) - at - 1))] |= mayGo;
}

std::string TWrittenNames::WhyNot(const std::string& path) const {
  if (!FAskedFor.empty())
    return path + " would go, and the script has asked whether " + FAskedFor +
           " is there: nobody can tell that here. Ask for a folder of this machine";
  const std::string written = Find(path);
  return written.empty() ? written
                         : path + " would go, and the script may mean to spare it: it names \"" + written +
                               "\", but paths that a run gives have no \"\\\". Write \"" + Text::Replace(written, "\\", "/") + "\"";
}

std::string TWrittenNames::WhyNoFile() const {
  for (const std::string& file : FFiles) {
    if (const std::string why = WhyNot(file); !why.empty()) return why;
  }
  return FAskedFor.empty() ? std::string() : WhyNot("Something");
}

std::string TWrittenNames::Find(const std::string& path) const {
  if (FTurnsSigns) return {};
  if (FCutsPaths) return "\\";
  if (FWritten.empty()) return {};
  size_t start = 0;
  for (const std::string& folder : FFolders) {
    const size_t size = folder.ends_with('/') ? folder.size() - 1 : folder.size();
    if (size > start && path.size() > size && path[size] == '/' && path.starts_with(folder)) start = size;
  }
  for (size_t end = start; end < path.size(); start = end + 1) {
    end = std::min(path.find('/', start), path.size());
    const std::string name = Text::LowerAll(std::string_view(path).substr(start, end - start));
    const auto written = FWritten.find(name);
    if (written == FWritten.end() || FKnown.contains(name)) continue;
    const auto place = FPlaces.find(name);
    if (place == FPlaces.end() || (!place->second && end == path.size())) return written->second;
  }
  return {};
}

}  // namespace Brantex
