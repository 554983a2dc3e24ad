#include "PlugIns/DotNetUnoffered/MwDotNetComRefAction.h"

#include <charconv>

#include "Core/Actions/Helpers.h"
#include "Core/Utils/Path.h"
#include "Core/Utils/RegularExpressions.h"
#include "Core/Utils/Registry.h"
#include "Core/Utils/TextFile.h"
#include "Core/Utils/XmlTexts.h"
#include "Platform/Files.h"
#include "Platform/Xml.h"

namespace Brantex {
namespace {

std::optional<std::string> ReadKey(const std::string& path) {
  TRegistry registry(HKEY_CLASSES_ROOT);
  if (!registry.OpenKey(path, false)) return {};
  return registry.ReadString({});
}

std::optional<int64_t> Hexadecimal(std::string_view text) {
  int64_t number = 0;
  const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number, 16);
  if (error != std::errc() || end != text.data() + text.size() || number < 0) return {};
  return number;
}

TXmlNode Find(const std::vector<TXmlNode>& nodes, const char* attribute, const std::string& value) {
  const auto found = std::find_if(nodes.begin(), nodes.end(), [&](const TXmlNode& node) { return node.Attribute(attribute) == value; });
  return found == nodes.end() ? TXmlNode() : *found;
}

// In the older form of project files.
TXmlNode FindReference(const TXmlNode& root, const char* language, const std::string& name) {
  if (root.Name() != "VisualStudioProject") return {};
  std::vector<TXmlNode> references = root.Child(language).Child("Build").Child("References").Elements("Reference");
  std::erase_if(references, [](const TXmlNode& reference) { return reference.Attribute("WrapperTool") != "tlbimp"; });
  return Find(references, "Name", name);
}

TXmlNode FindComReference(const TXmlNode& root, const std::string& name) {
  if (root.Name() != "Project") return {};
  for (const TXmlNode& group : root.Elements("ItemGroup")) {
    if (const TXmlNode reference = Find(group.Elements("COMReference"), "Include", name)) return reference;
  }
  return {};
}

// One element of a project's text. The rest of the file stays as somebody has written it.
class TElementText {
 public:
  TElementText(std::string& text, const TXmlDocument& document, const TXmlNode& element) : FText(text), FName(element.Name()) {
    const std::vector<TXmlNode> alike = document.Root().Select("//*[name()='" + FName + "']");
    auto before = std::ranges::find(alike, element) - alike.begin();
    const std::string tag = "<" + FName + R"((?=[\s/>])(?:"[^"]*"|'[^']*'|[^>"'])*>)",
                      other = R"(<!--.*?-->|<!\[CDATA\[.*?\]\]>|<\?.*?\?>)";
    for (const TMatch& match : TRegularExpression(other + "|" + tag, {RegExOption::SingleLine}).Matches(text)) {
      if (text[match.ByteStart() + 1] != FName[0] || before-- > 0) continue;
      FStart = match.ByteStart();
      FEnd = match.ByteEnd();
      return;
    }
    throw EXmlError("The element " + FName + " is not where it was");
  }
  void SetAttribute(const std::string& name, const std::string& value) {
    const std::string written = "\"" + EscapeForXML(value, true) + "\"";
    const TMatch old = TRegularExpression("\\s" + name + R"(\s*=\s*("[^"]*"|'[^']*'))").Match(FText.substr(FStart, FEnd - FStart));
    if (old.Success()) return Replace(FStart + old.Groups()[1].ByteStart(), FStart + old.Groups()[1].ByteEnd(), written);
    const size_t end = FEnd - (FText[FEnd - 2] == '/' ? 2 : 1);
    Replace(end, end, " " + name + "=" + written);
  }
  bool SetChild(const std::string& name, const std::string& value) {
    const size_t end = FText.find("</" + FName, FEnd);
    const TMatch old = TRegularExpression("<" + name + R"(\s*>([^<]*)</)").Match(FText.substr(FEnd, end - FEnd));
    if (old.Success()) Replace(FEnd + old.Groups()[1].ByteStart(), FEnd + old.Groups()[1].ByteEnd(), EscapeForXML(value, false));
    return old.Success();
  }

 private:
  void Replace(size_t start, size_t end, const std::string& text) {
    FText.replace(start, end - start, text);
    if (end <= FEnd) FEnd += text.size() - (end - start);
  }
  std::string& FText;
  const std::string FName;
  size_t FStart = 0, FEnd = 0;  // of its first tag
};

}  // namespace

bool TMwDotNetComReferenceFixAction::Execute() {
  std::string progID, name, file;
  if (!Expand("ProgID", ProgID, progID) || !Expand("ReferenceName", ReferenceName, name) || !Expand("ProjectFile", ProjectFile, file))
    return false;
  const std::string extension = Text::Lower(std::filesystem::path(file).extension().string());
  const char* language = extension == ".csproj"    ? "CSHARP"
                         : extension == ".vbproj"  ? "VisualBasic"
                         : extension == ".vjsproj" ? "VISUALJSHARP"
                                                   : nullptr;
  if (!language) return FailWith(*this, {"Project type is not supported by this action!"});
  if (!TPathUtils::FileExists(file)) return FailWith(*this, {"Project file not found : " + file});
  if (FileOps::IsReadOnly(file)) return FailWith(*this, {"Cannot update project file, file is read only"});
  TLibrary library;
  return FindLibrary(progID, library) && Update(file, language, name, library);
}

bool TMwDotNetComReferenceFixAction::FindLibrary(const std::string& progID, TLibrary& library) {
  LogInfo("Checking registry for CLSID...");
  const auto clsid = ReadKey(progID + "\\Clsid");
  if (!clsid) return FailWith(*this, {"Unable to find ProgID : " + progID + " in Registry."});
  LogInfo("Found CLSID : " + *clsid);
  LogInfo("Checking for TypeLib Guid...");
  const auto guid = ReadKey("CLSID\\" + *clsid + "\\TypeLib");
  if (!guid) return FailWith(*this, {"Unable to find TypeLib Entry for : " + progID + " in Registry."});
  LogInfo("Found typelib guid : " + *guid);
  library.Guid = *guid;
  return FindVersion(library) || FailWith(*this, {"Unable to update reference!"});
}

bool TMwDotNetComReferenceFixAction::FindVersion(TLibrary& library) {
  const std::string path = "TypeLib\\" + library.Guid;
  LogInfo("Checking for current version of TypeLib in registry  key : " + path);
  TRegistry registry(HKEY_CLASSES_ROOT);
  std::vector<std::string> keys;
  if (registry.OpenKey(path, false)) keys = registry.GetKeyNames();
  if (keys.empty()) return FailWith(*this, {"No version keys found under : " + path});
  std::pair<int64_t, int64_t> best;
  std::string current;
  for (const std::string& key : keys) {
    LogInfo("Processing Key : " + key);
    const size_t point = key.find('.');
    if (point == key.npos) continue;
    const auto major = Hexadecimal(key.substr(0, point)), minor = Hexadecimal(key.substr(point + 1));
    if (!major || !minor || std::pair(*major, *minor) <= best) continue;
    best = {*major, *minor};
    current = key;
  }
  if (current.empty()) return FailWith(*this, {"Unable to determine current version of TypeLib..."});
  LogInfo("Found current version : " + current);
  std::tie(library.Major, library.Minor) = best;
  return true;
}

bool TMwDotNetComReferenceFixAction::Update(const std::string& file, const char* language, const std::string& name,
                                            const TLibrary& library) {
  LogInfo("Found TypeLib information, updating project reference..");
  TTextFile project;
  try {
    const TXmlDocument document = TXmlDocument::FromFile(file, TXmlDocument::KeepBlanks);
    const std::pair<const char*, std::string> values[] = {
        {"Guid", library.Guid}, {"VersionMajor", std::to_string(library.Major)}, {"VersionMinor", std::to_string(library.Minor)}};
    project = TTextFile::Read(file);
    if (const TXmlNode reference = FindReference(document.Root(), language, name)) {
      TElementText text(project.Text, document, reference);
      for (const auto& [key, value] : values) text.SetAttribute(key, value);
    } else {
      const TXmlNode comReference = FindComReference(document.Root(), name);
      if (!comReference) return FailWith(*this, {"Unable to locate reference in project file!"});
      TElementText text(project.Text, document, comReference);
      for (const auto& [key, value] : values) {
        if (!text.SetChild(key, value))
          return FailWith(*this, {std::string("Unable to locate ") + (Text::Same(key, "Guid") ? "guid" : key) + " key in reference!"});
      }
    }
  } catch (const EXmlError& e) {
    return FailWith(*this, {"Error Loading project file", e.Reason});
  }
  project.Write(file);
  LogSuccess("Project Reference for " + name + " Updated OK.");
  return true;
}

// clang-format off
const TClass& TMwDotNetComReferenceFixAction::Class() {
  using T = TMwDotNetComReferenceFixAction;
  static const TClass& info = Describe<T, TMwAction>("TMwDotNetComReferenceFixAction")
      .Title("Fix TlbImp Project Reference").HelpPage(4220, "Plugins\\ComRefAction.html")
      .StoredAs("tmwdotnetcomreferencefixaction")
      .Summary("Points a project's reference to a COM library at the version that is registered.")
      .Section("Reference")
      .Published<&T::ProgID>("ProgID").Help("A class of the library, such as Word.Document")
      .Published<&T::ReferenceName>("ReferenceName").Caption("Reference name").Help("As the project's list of references shows it")
      .Published<&T::ProjectFile>("ProjectFile").Caption("Project file");
  return info;
}

}  // namespace Brantex
