#include "Core/ProjectObjects/ExpressionObjects.h"

#include "Core/Context/TriggerFiles.h"
#include "Core/ProjectObjects/FileSet.h"
#include "Core/ProjectObjects/PropertySet.h"
#include "Core/ProjectObjects/Service.h"
#include "Platform/Format.h"

namespace Brantex {
namespace {

using TArguments = std::vector<std::string>;

TVariant AText() { return ""; }
TVariant ACount() { return 0; }
TVariant AnAnswer() { return false; }

class TProjectDescriptor : public TObjectDescriptor {
 public:
  explicit TProjectDescriptor(std::string name) : FName(std::move(name)) {}
  std::string ToString() override { return FName; }
  std::optional<TExpressionMember> FindMember(std::string_view name) override { return FindIn(Members(), *this, name); }
  std::vector<TExpressionMemberInfo> ListMembers() override { return ListOf(Members()); }

 private:
  static std::span<const TObjectMember<TProjectDescriptor>> Members() {
    static constexpr TObjectMember<TProjectDescriptor> members[] = {
        {"Name", nullptr, "The project's name", AText, [](auto& project) { return TExpressionMember{project.FName}; }},
        {"Path", nullptr, "The folder in that name, with its last \"/\"; empty when there is none", AText,
         [](auto& project) { return TExpressionMember{project.FName.substr(0, project.FName.find_last_of("/\\:") + 1)}; }}};
    return members;
  }
  std::string FName;
};

class TPropertySetDescriptor : public TObjectDescriptor {
 public:
  TPropertySetDescriptor(const std::shared_ptr<TMwProjectObjectServiceImpl>& objects, std::string_view name)
      : FSet(objects, std::string(name), "PropertySetObject") {}
  bool Exists() const { return bool(FSet); }
  std::string ToString() override { return FSet->ToString(); }
  std::optional<TExpressionMember> FindMember(std::string_view name) override {
    std::string property(name);
    if (!FSet->HasProperty(property)) return {};
    return TExpressionMember{FSet->GetPropertyAsString(property, false)};
  }
  std::vector<TExpressionMemberInfo> ListMembers() override {
    std::vector<TExpressionMemberInfo> list;
    const auto object = Supports<TObject>(FSet.Get());
    for (const std::string& name : FSet->GetMemberNames()) {
      const TProperty* property = object->ClassType().FindProperty(name);  // none: a package defines it
      list.push_back({name, std::string(property ? property->Help : std::string_view()), {}, AText()});
    }
    return list;
  }

 private:
  TAcquiredObject<IPropertySet> FSet;
};

// One file of a set, perhaps in quotes.
class TFileNameDescriptor : public TObjectDescriptor {
 public:
  TFileNameDescriptor(std::string name, const std::string& mark) : FName(std::move(name)), FMark(mark) {}
  std::string ToString() override { return FMark + FName + FMark; }
  std::optional<TExpressionMember> FindMember(std::string_view name) override { return FindExpressionMember(ToString(), name, true); }
  std::vector<TExpressionMemberInfo> ListMembers() override { return ListExpressionMembers("", true); }
  TOrigin GetOrigin() override { return FMark.empty() ? TOrigin::FileName : TOrigin::Outside; }
  bool IsText() override { return true; }
  void AddNames(TFileNames& names) override { names.Add(FName); }

 private:
  const std::string FName, FMark;
};

// ---- File sets -------------------------------------------------------------------------------------------------------------------------

std::optional<TFileSetQuoteType> QuoteOf(const std::string& name) {
  if (name == "double") return TFileSetQuoteType::qtDouble;
  if (name == "single") return TFileSetQuoteType::qtSingle;
  if (name == "none") return TFileSetQuoteType::qtNone;
  return {};
}

TFileSetQuoteType CheckedQuoteOf(const std::string& name, const char* function) {
  if (auto quote = QuoteOf(name)) return *quote;
  throw Exception(Format("Invalid FileSet quote type. %s accepts 'double, single, or none', the requested quote type [%s] is invalid.",
                         {function, name}));
}

TFileSetSepType SeparatorOf(const std::string& name) {
  constexpr std::array names = {"crlf", "cr", "lf", "comma", "space", "tab", "colon", "semicolon"};  // in the order of the enumeration
  auto it = std::find(names.begin(), names.end(), name);
  return it == names.end() ? TFileSetSepType::spNone : TFileSetSepType(it - names.begin());
}

std::string MarkOf(TFileSetQuoteType quote) {
  return quote == TFileSetQuoteType::qtDouble ? "\"" : quote == TFileSetQuoteType::qtSingle ? "'" : "";
}

class TFileSetDescriptor : public TObjectDescriptor {
 public:
  TFileSetDescriptor(const std::shared_ptr<TMwProjectObjectServiceImpl>& objects, std::string_view name)
      : FSet(objects, std::string(name), "FileSetObject") {}
  bool Exists() const { return bool(FSet); }

  std::string ToString() override {
    std::string text;
    for (const std::string& file : FSet->GetFileList()) text.append(file).append("\r\n");
    return text;
  }
  void AddNames(TFileNames& names) override {
    for (const std::string& file : FSet->GetFileList()) names.Add(file);
  }

  std::optional<TExpressionMember> FindMember(std::string_view name) override {
    if (auto member = FindIn(Members(), *this, name)) return member;
    if (Text::Find(name, "AllFiles") != name.npos) return AllFilesInName(name);
    if (Text::Find(name, "File") != name.npos) return FileInName(name);
    return {};
  }
  std::vector<TExpressionMemberInfo> ListMembers() override { return ListOf(Members()); }

 private:
  static std::span<const TObjectMember<TFileSetDescriptor>> Members() {
    static constexpr TObjectMember<TFileSetDescriptor> members[] = {
        {"Count", nullptr, "The number of its files", ACount, [](auto& set) { return TExpressionMember{int64_t(set.FSet->GetCount())}; }},
        {"IsEmpty", nullptr, "Whether it has no files: True or False", AnAnswer,
         [](auto& set) { return TExpressionMember{set.FSet->GetCount() == 0}; }},
        {"AllFiles", "quotes, separator",
         "The paths of all files in one text. Quotes: double, single or none. Separator: comma, space, semicolon, colon, tab, lf, cr, crlf or none. What isn't "
         "said is as the file set has it",
         AText,
         [](auto&) {
           return TExpressionMember{{}, AllFiles};
         }},
        {"File", "index, quotes", "The path of one file; the first is 0. Quotes: double, single or none",
         [] { return TVariant(New<TFileNameDescriptor>("", "")); },
         [](auto&) {
           return TExpressionMember{{}, File};
         }}};
    return members;
  }
  struct TOptions {
    TFileSetQuoteType Quote;
    TFileSetSepType Separator;
  };

  static TVariant AllFiles(const TVariant& owner, const TArguments& arguments) {
    const IMwFileSet& set = *owner.ToObject<TFileSetDescriptor>()->FSet.Get();
    if (arguments.size() > 2) {
      throw Exception(
          Format("No known definition of AllFiles takes [%d] argument(s). AllFiles function is defined as "
                 "AllFiles(quoteChr : TFileSetQuoteType = None; sepType: TFileSetSepType = None).",
                 {int(arguments.size())}));
    }
    TFileSetQuoteType quote = arguments.empty() ? set.GetOutputQuoting() : CheckedQuoteOf(arguments[0], "AllFiles");
    return set.GetFileListAsString(quote, arguments.size() < 2 ? set.GetOutputSeparator() : SeparatorOf(arguments[1]));
  }

  static TVariant File(const TVariant& owner, const TArguments& arguments) {
    const IMwFileSet& set = *owner.ToObject<TFileSetDescriptor>()->FSet.Get();
    if (arguments.empty() || arguments.size() > 2) {
      throw Exception(
          Format("No known definition of File takes [%d] argument(s). File function is defined as "
                 "File(fileIndex : integer; quoteChr : TFileSetQuoteType = None).",
                 {int(arguments.size())}));
    }
    int64_t index = TryStrToInt(arguments[0]).value_or(-1);
    if (index < 0 || index >= set.GetCount()) {
      throw Exception(Format("Invalid FileSet index. The fileset contains [%d] items, the requested index [%s] is invalid.",
                             {set.GetCount(), arguments[0]}));
    }
    const TFileSetQuoteType quote = arguments.size() < 2 ? TFileSetQuoteType::qtNone : CheckedQuoteOf(arguments[1], "Files");
    return New<TFileNameDescriptor>(set.GetFileName(int(index)), MarkOf(quote));
  }

  // The older way to write a call: AllFiles:quote=single:sep=tab and File1:quote=double.
  std::optional<TExpressionMember> AllFilesInName(std::string_view name) {
    TOptions options = OptionsIn(name.substr(std::min(name.find(':'), name.size())));
    return TExpressionMember{FSet->GetFileListAsString(options.Quote, options.Separator)};
  }

  std::optional<TExpressionMember> FileInName(std::string_view name) {
    size_t end = std::min(name.find(':', 4), name.size());
    auto index = TryStrToInt(name.substr(4, end - 4));
    if (!index || *index < 0 || *index >= FSet->GetCount()) return {};
    const std::string mark = MarkOf(OptionsIn(name.substr(end)).Quote);
    return TExpressionMember{mark + FSet->GetFileName(int(*index)) + mark, nullptr, mark.empty() ? TOrigin::FileName : TOrigin::Outside};
  }

  TOptions OptionsIn(std::string_view text) {
    if (text.size() < 2) return {FSet->GetOutputQuoting(), FSet->GetOutputSeparator()};
    TOptions options{TFileSetQuoteType::qtNone, TFileSetSepType::spNone};
    for (const std::string& pair : Text::Split(text.substr(1), ':')) {
      size_t equals = std::min(pair.find('='), pair.size());
      std::string_view key = Text::TrimLeft(std::string_view(pair).substr(0, equals));
      std::string value(Text::TrimLeft(std::string_view(pair).substr(std::min(equals + 1, pair.size()))));
      if (key == "quote") options.Quote = QuoteOf(value).value_or(TFileSetQuoteType::qtNone);
      if (key == "sep") options.Separator = SeparatorOf(value);
    }
    return options;
  }

  TAcquiredObject<IMwFileSet> FSet;
};

// ---- Trigger files ---------------------------------------------------------------------------------------------------------------------

class TTriggerFileInfoDescriptor : public TObjectDescriptor {
 public:
  explicit TTriggerFileInfoDescriptor(PTriggerFileInfo file) : FFile(std::move(file)) {}
  std::string ToString() override { return FFile->FileName; }
  std::optional<TExpressionMember> FindMember(std::string_view name) override { return FindIn(Members(), *this, name); }
  std::vector<TExpressionMemberInfo> ListMembers() override { return ListOf(Members()); }

 private:
  static std::span<const TObjectMember<TTriggerFileInfoDescriptor>> Members() {
    static constexpr TObjectMember<TTriggerFileInfoDescriptor> members[] = {
        {"FileName", nullptr, "Its path", AText, [](auto& info) { return TExpressionMember{info.FFile->FileName}; }},
        {"UserName", nullptr, "Who changed it", AText, [](auto& info) { return TExpressionMember{info.FFile->UserName}; }},
        {"Action", nullptr, "What was done with it", AText, [](auto& info) { return TExpressionMember{info.FFile->Action}; }},
        {"Comment", nullptr, "What was said of the change", AText, [](auto& info) { return TExpressionMember{info.FFile->Comment}; }}};
    return members;
  }
  PTriggerFileInfo FFile;
};

class TTriggerFilesDescriptor : public TObjectDescriptor {
 public:
  std::string ToString() override { return TriggerFiles()->GetFileName(); }
  std::optional<TExpressionMember> FindMember(std::string_view name) override {
    return FindIn(Members(), *this, name.starts_with("File") && !Text::Same(name, "FileName") ? "File" : name);
  }
  std::vector<TExpressionMemberInfo> ListMembers() override { return ListOf(Members()); }

 private:
  static std::span<const TObjectMember<TTriggerFilesDescriptor>> Members() {
    static constexpr TObjectMember<TTriggerFilesDescriptor> members[] = {
        {"Count", nullptr, "How many changed files the build server names", ACount,
         [](auto&) { return TExpressionMember{int64_t(TriggerFiles()->GetCount())}; }},
        {"FileName", nullptr, "The file in which the build server names them", AText,
         [](auto&) { return TExpressionMember{TriggerFiles()->GetFileName()}; }},
        {"File", "index", "One of them, with its FileName, UserName, Action and Comment; the first is 0",
         [] { return TVariant(New<TTriggerFileInfoDescriptor>(New<TMwTriggerFileInfo>())); },
         [](auto&) {
           return TExpressionMember{{}, File};
         }}};
    return members;
  }
  static TVariant File(const TVariant&, const TArguments& arguments) {
    if (arguments.size() != 1) {
      throw Exception(Format("No known definition of File takes [%d] argument(s). File function is defined as File(index : integer).",
                             {int(arguments.size())}));
    }
    int count = TriggerFiles()->GetCount();
    if (count == 0) return New<TTriggerFileInfoDescriptor>(New<TMwTriggerFileInfo>());
    int64_t index = TryStrToInt(arguments[0]).value_or(0);
    if (index < 0 || index >= count) {
      throw Exception(
          Format("Invalid File index. The trigger files contains [%d] items, the requested index [%s] is invalid.", {count, arguments[0]}));
    }
    return New<TTriggerFileInfoDescriptor>(TriggerFiles()->GetItem(int(index)));
  }
};

}  // namespace

TVariant FindExpressionObject(IMwProject& project, std::string_view name) {
  if (Text::Same(name, "CV")) return New<TProjectDescriptor>(project.GetName());
  if (std::shared_ptr<TMwProjectObjectServiceImpl> objects = project.GetProjectObjectService()) {
    if (auto set = New<TPropertySetDescriptor>(objects, name); set->Exists()) return set;
    if (auto set = New<TFileSetDescriptor>(objects, name); set->Exists()) return set;
  }
  return Text::Same(name, "MwTriggerFiles") ? TVariant(New<TTriggerFilesDescriptor>()) : TVariant();
}

}  // namespace Brantex
