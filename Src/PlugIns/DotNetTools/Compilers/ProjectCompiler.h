#pragma once
#include <variant>

#include "Core/Actions/Helpers.h"
#include "Core/Actions/Validation.h"
#include "Core/Utils/FileInfo.h"
#include "Core/Utils/Path.h"
#include "Core/Utils/RegularExpressions.h"
#include "PlugIns/DotNetTools/Compilers/ProjectReader.h"

namespace Brantex {

// What the actions have in common that take all options from a project file; each derives from what its compiler can do.
template <class TCompiler>
class TProjectCompiler : public TCompiler, public IProjectLanguage {
 public:
  using TCompiler::TCompiler;
  std::string GetFormattedDescription() override;
  std::string GetObjectLockID() override;
  bool Validate(TMwActionValidationError& error) override;

 protected:
  bool GetCommandLine(TCommandLine& builder) override;
  virtual void AddSwitches(TCommandLine& builder) {}  // those that the compiler doesn't take from its file
};

template <class TCompiler>
std::string TProjectCompiler<TCompiler>::GetFormattedDescription() {
  return this->GetActionName() + " [ " + this->ProjectFile + " ]";
}

template <class TCompiler>
std::string TProjectCompiler<TCompiler>::GetObjectLockID() {
  return FileOps::FolderOf(TPathUtils::ExpandRelativePath(this->Expand(this->ProjectFile, TMwAction::BestPossible))) + "mwresp.rsp";
}

template <class TCompiler>
bool TProjectCompiler<TCompiler>::Validate(TMwActionValidationError& error) {
  const bool hasFile = Require(error, this->ProjectFile, "ProjectFile", "Project file has not been set");
  return Require(error, this->ConfigName, "ConfigName", "The configuration to use has not been set") && hasFile;
}

template <class TCompiler>
bool TProjectCompiler<TCompiler>::GetCommandLine(TCommandLine& builder) {
  std::string file;
  if (!this->Expand("ProjectFile", this->ProjectFile, file)) return false;
  file = TPathUtils::ExpandRelativePath(file);
  if (!TProjectReader(*this, *this, file).LoadProjectFile()) return false;
  if (this->IsCompactFramework()) AddSwitches(builder);
  this->ProjectDir = WithoutExpressions(FileOps::FolderOf(file));
  return TCompiler::GetCommandLine(builder);
}

// ---- Reading values --------------------------------------------------------------------------------------------------------------------

// Where a project says what an option is to be. What it says is no expression of ours.
template <class T>
struct TOptionRow {
  const char* Name;
  std::variant<std::string T::*, TFileName T::*, TPathText T::*, bool T::*> Option;
};

inline bool IsTrue(const std::string& text) { return Text::Same(text, "TRUE") || Text::Same(text, "ON"); }

template <class T, class TGetValue>
void ReadOptions(T& action, std::initializer_list<TOptionRow<std::type_identity_t<T>>> rows, const TGetValue& getValue) {
  for (const TOptionRow<T>& row : rows) {
    std::visit(
        [&](auto option) {
          const std::string value = getValue(row.Name);
          if constexpr (std::is_same_v<decltype(option), bool T::*>) action.*option = IsTrue(value);
          else action.*option = WithoutExpressions(value);
        },
        row.Option);
  }
}

inline auto AttributesOf(const TXmlNode& node) {
  return [node](const char* name) { return node.Attribute(name); };
}

inline void ReadTarget(TCompilerOptions& options, const std::string& value, std::initializer_list<const char*> names) {
  int target = 0;  // in the order of TDotNetTarget
  for (const char* name : names) {
    if (value == name) options.Target = TDotNetTarget(target);
    ++target;
  }
}

inline void ReadDebug(TCompilerOptions& options, const std::string& value) {
  options.Debug = IsTrue(value) ? TDotNetDebugOptions::DebugFull : TDotNetDebugOptions::DebugOff;
}

inline TDotNetWarningLevels ReadWarningLevel(const std::string& value) {
  return value.size() == 1 && value >= "1" && value <= "4" ? TDotNetWarningLevels(value[0] - '0') : TDotNetWarningLevels::WarnOff;
}

inline constexpr std::initializer_list<const char*> kVisualStudioTargets = {"Exe", "Library", "Module", "WinExe"};

// ---- The class of a form ---------------------------------------------------------------------------------------------------------------

inline std::vector<std::string> LinesOf(const std::string& file, std::string_view comment) {
  std::vector<std::string> lines;
  for (const std::string& line : Text::SplitLines(TFileReader::LoadFromFile(file))) {
    std::string text(Text::Trim(Text::Replace(line, "\t", " ")));
    if (!text.starts_with(comment)) lines.push_back(std::move(text));
  }
  return lines;
}

inline std::string Captured(const std::string& line, const char* pattern) {
  return RegEx::Match(line, pattern, {RegExOption::IgnoreCase}).GroupValue(1);
}

inline bool DetectCSharpNameSpace(const std::string& sourceFile, std::string& name) {
  std::string nameSpace;
  for (const std::string& line : LinesOf(sourceFile, "//")) {
    if (nameSpace.empty()) {
      if (line.find("namespace") != line.npos) nameSpace = Captured(line, R"(^\S+\s+([^\s{;]+))");
    } else if (const std::string type = Captured(" " + line, R"( class +([^\s:{]+))"); !type.empty()) {
      name = nameSpace + "." + type;
      return true;
    }
  }
  return false;
}

}  // namespace Brantex
