#include "PlugIns/FileAndMiscPackage/MwTextFind.h"

#include "Core/Actions/FileSpec.h"
#include "Core/Actions/FileTurn.h"
#include "Core/Process/CommandText.h"
#include "Platform/Memory.h"

namespace Brantex {

using enum TTextFindBehaviour;
using enum TMwReplaceMode;
using enum TMatchType;

void TMwTextFindAction::Init() {
  TMwAction::Init();
  for (const char* name : {"OnFindText", "OnMatchGroup"}) InitialiseScriptParams(*AddScript(name));
  SetCanTerminate(true);
}

void TMwTextFindAction::InitialiseScriptParams(TBuildScript& script) {
  TMwAction::InitialiseScriptParams(script);
  const bool isFindText = script.GetName() == "OnFindText";
  if (!isFindText && script.GetName() != "OnMatchGroup") return;
  TScriptParams& params = script.GetParams();
  params.Clear();
  params.AddNamedParam("Action", TScriptParamType::ptConst);
  if (isFindText) {
    params.AddNamedParam("Count", TScriptParamType::ptConst);
    params.AddNamedParam("FoundText", TScriptParamType::ptConst);
    params.AddNamedParam("ReplaceText", TScriptParamType::ptVar);
    params.AddNamedParam("Offset", TScriptParamType::ptConst);
  } else {
    for (const char* name : {"Text", "MatchIndex", "GroupIndex"}) params.AddNamedParam(name, TScriptParamType::ptConst);
  }
}

bool TMwTextFindAction::Execute() {
  FMatchCount = 0;
  try {
    CheckSettings();
    if (UseFileSet) {
      ExecuteFileSetFindReplace();
      return true;
    }
    ExecuteSingleFindReplace();
  } catch (const EFindReplaceException& e) {
    return FailWith(*this, {e.what()});
  } catch (const Exception& e) {
    return FailWith(*this, {"An error occurred:", e.what()});
  }
  const std::string found = "Found " + std::to_string(FMatchCount) + " matches";
  SendProgress(found, 100);
  LogSuccess(found);
  return true;
}

void TMwTextFindAction::CheckSettings() const {
  if (UseVariable && UseFileSet) throw EFindReplaceException("Error: Both \"Use Variable\" and \"Use FileSet\" are enabled.");
  if (UseVariable && MwVariable.empty()) throw EFindReplaceException("Error: Output variable not set.");
  if (!UseFileSet || ReplacementMode == trNone || ReplacementMode == trOriginalFile) return;
  throw EFindReplaceException("Error: Action is configured to search across a FileSet but output to a single destination " +
                              std::string(ReplacementMode == trDestinationFile ? "file" : "variable") + ". Invalid combination.");
}

// ---- One text --------------------------------------------------------------------------------------------------------------------------

void TMwTextFindAction::ExecuteSingleFindReplace() {
  TTextFile source;
  std::optional<TFileTurn> turn;
  TFileSpec path;
  std::optional<TChangedEntry> target;
  if (UseVariable) {
    const PVariable variable = GetVariableNameSpace()->ResolveVariable(MwVariable);
    source.Text = Text::Repair(variable ? variable->GetWritten() : "");
  } else {
    path = ExpandFile(SourcePath, "Could not expand source file path: ", "Source file path is blank.");
    if (ReplacementMode == trOriginalFile) {
      turn.emplace(*this, path.Path);
      target.emplace(path);
    }
    source = TTextFile::Read(target ? target->Path() : path.Path);
  }
  const bool isReplaced = SearchInsideSourceString(source.Text);
  SendMatchCount();
  CheckActionResult();
  FailIfTerminated();
  if (ReplacementMode == trNone || (ReplacementMode == trOriginalFile && !isReplaced)) return;
  source.HasMark = source.HasMark || WriteBOM;
  if (ReplacementMode == trDestinationVariable || (ReplacementMode == trOriginalFile && UseVariable)) return WriteToVariable(source.Text);
  if (!target) {
    path = ExpandFile(DestinationFile, "Unable to expand destination file : ", "Output filename is blank.");
    target.emplace(path);
  }
  WriteToFile(source, path.Path, *target);
}

void TMwTextFindAction::WriteToVariable(const std::string& text) {
  const TVariableName& variable = ReplacementMode == trOriginalFile ? MwVariable : DestinationVariable;
  LogInfo("Writing replaced data to variable " + variable + "...");
  SetVariable(variable, text);
}

void TMwTextFindAction::WriteToFile(const TTextFile& text, const std::string& name, const TChangedEntry& file) {
  LogInfo("Writing replaced data to file " + name);
  if (FileOps::IsFile(file.Path()) && FileOps::IsReadOnly(file.Path())) throw EFindReplaceException("Unable to delete destination file.");
  try {
    text.Write(file.Path());
  } catch (const Exception& e) {
    throw EFindReplaceException("Unable to write to:" + name + "\r\n" + e.what());
  }
}

// ---- The files of a file set -----------------------------------------------------------------------------------------------------------

void TMwTextFindAction::ExecuteFileSetFindReplace() {
  const auto found = FilesOfFileSet(*this, FileSetName);
  if (!found) throw EFindReplaceException("FileSet " + FileSetName + " not found.");
  const std::vector<std::string>& files = *found;
  for (size_t i = 0; i < files.size(); ++i) {
    SearchInFile(files[i]);
    const std::string count = std::to_string(i + 1) + " files";
    const int percent = int(i * 100 / files.size());
    if (CountsAllFiles()) {
      SendProgress("Found " + std::to_string(FMatchCount) + " matches in " + count, percent);
    } else {
      SendProgress("Searched in " + count, percent);
    }
  }
  if (!CountsAllFiles()) return;
  SendMatchCount();
  CheckActionResult();
}

void TMwTextFindAction::SearchInFile(const std::string& path) {
  LogInfo((ReplacementMode == trNone ? "Searching inside file " : "Replacing inside file ") + path + "...");
  std::optional<TFileTurn> turn;
  std::optional<TChangedEntry> target;
  if (ReplacementMode != trNone) {
    turn.emplace(*this, path);
    target.emplace(OfFileSet(path));
  }
  TTextFile file = TTextFile::Read(target ? target->Path() : path);
  const bool isReplaced = SearchInsideSourceString(file.Text);
  FailIfTerminated();
  if (!CountsAllFiles()) {
    SendMatchCount();
    CheckActionResult();
    FMatchCount = 0;
  }
  if (!target || !isReplaced) return;
  if (FileOps::IsReadOnly(target->Path())) throw EFindReplaceException("File " + path + " could not be overwritten.");
  file.HasMark = file.HasMark || WriteBOM;
  file.Write(target->Path());
}

// ---- The search ------------------------------------------------------------------------------------------------------------------------

TFileSpec TMwTextFindAction::ExpandFile(const std::string& value, const std::string& failure, const std::string& blank) {
  TFileSpec file;
  try {
    file = PatternOf(WithoutLastBreaks(ExpandPieces(value)));
  } catch (const Exception& e) {
    throw EFindReplaceException(failure + e.what());
  }
  if (file.Path.empty()) throw EFindReplaceException(blank);
  return file;
}

std::string TMwTextFindAction::Expand(const std::string& value, const std::string& failure, const std::string& blank) {
  std::string text;
  try {
    text = blank.empty() ? ExpandExpression(value, true) : ExpandName(*this, value);  // the replacement, or what matches something
  } catch (const Exception& e) {
    throw EFindReplaceException(failure + e.what());
  }
  if (text.empty() && !blank.empty()) throw EFindReplaceException(blank);
  return text;
}

std::string TMwTextFindAction::GetExpressionToMatch(const std::string& searched) const {
  if (MatchRegExpr) return searched;
  std::string pattern = RegEx::Escape(Text::Replace(searched, "\r\n", FLineBreak), MatchWildcards);
  if (WholeWords) pattern = "\\b" + pattern + "\\b";
  else if (WholeLinesOnly) pattern = "^" + pattern + "$";
  return (CaseSensitive ? "" : "(?i)") + pattern;
}

const TRegularExpression& TMwTextFindAction::Compile() {
  const std::string pattern = GetExpressionToMatch(Expand(SearchString, "Could not expand search string : ", "Search string is blank"));
  LogInfo("Expression to Match is : " + GetExpressionToMatch(SafeExpandExpression(SearchString, false)));
  if (FExpression && FPattern == pattern) return *FExpression;
  RegExOptions options{RegExOption::MultiLine, RegExOption::Compiled};
  if (!CaseSensitive) options.Include(RegExOption::IgnoreCase);
  // Letters of every language make up words.
  FExpression.emplace((WholeWords && !MatchRegExpr ? "(*UCP)" : "") + pattern, options);
  FExpression->IsStopped = [this] { return IsEnding(); };
  FPattern = pattern;
  return *FExpression;
}

bool TMwTextFindAction::SearchInsideSourceString(std::string& text) {
  FailIfTerminated();
  // Texts in a project break their lines with CR LF. In a text that knows only LF they mean that.
  FLineBreak = text.find('\n') != text.npos && text.find('\r') == text.npos ? "\n" : "\r\n";
  const TRegularExpression& expression = Compile();
  const auto started = std::chrono::steady_clock::now();
  TMatch match = expression.MatchWithin(std::move(text));
  const auto took = std::chrono::duration_cast<std::chrono::milliseconds>(std::chrono::steady_clock::now() - started);
  LogInfo("Match took :" + std::to_string(took.count()));
  try {
    return ReplaceMatches(text, std::move(match));
  } catch (const Exception& e) {
    throw EFindReplaceException((MatchRegExpr ? "A syntax error occurred parsing the Regular Expression : "
                                              : "An internal error occurred parsing the input string : ") +
                                e.Message());
  }
}

bool TMwTextFindAction::ReplaceMatches(std::string& text, TMatch match) {
  const std::string& input = match.Input();
  std::string replaced;
  size_t copied = 0;
  int lastPercent = -1;
  while (match.Success() && !IsEnding()) {
    const int percent = int(match.ByteStart() * 100 / input.size());
    if (!UseFileSet && std::exchange(lastPercent, percent) != percent) {
      SendProgress("Found " + std::to_string(FMatchCount) + " matches", percent);
    }
    ++FMatchCount;
    TMatch next = match.NextMatch();
    if (MatchType != mtLastOnly || !next.Success()) {
      std::string replacement = GetReplacementString(match);
      OnFoundText(match, replacement);
      if (MatchRegExpr) OnMatchGroup(match);
      if (ReplacementMode != trNone) {
        if (copied == 0) ReserveText(replaced, input.size() + input.size() / 8);
        replaced.append(input, copied, match.ByteStart() - copied).append(replacement);
        copied = match.ByteEnd();
      }
      if (MatchType == mtFirstOnly) break;
    }
    match = std::move(next);
  }
  if (copied == 0) {
    if (ReplacementMode != trNone) text = input;
    return false;
  }
  replaced.append(input, copied);
  text = std::move(replaced);
  return true;
}

std::string TMwTextFindAction::GetReplacementString(const TMatch& match) {
  if (ReplacementMode == trNone) return {};
  std::string replacement = ReplacementText;
  if (ExpandVarsWhenReplacing) replacement = Expand(replacement, "Could not expand replacement string: ");
  if (!MatchRegExpr) replacement = Text::Replace(replacement, "\r\n", FLineBreak);
  if (!Substitute || replacement.find_first_of("\\$") == replacement.npos) return replacement;
  if (!MatchRegExpr) {  // the whole match has no name there
    for (const char* reference : {"$0", "$&", "${0}", "${&}"})
      replacement = Text::Replace(replacement, reference, std::string("\\") + reference);
  }
  return match.Result(replacement);
}

// ---- What scripts and the log get ------------------------------------------------------------------------------------------------------

void TMwTextFindAction::OnFoundText(const TMatch& match, std::string& replacement) {
  if (!HasScript(*this, "OnFindText")) return;
  const bool ran =
      RunScript(*this, "OnFindText",
                {{"Count", FMatchCount}, {"FoundText", match.Value()}, {"ReplaceText", replacement}, {"Offset", int(match.Index() - 1)}});
  if (!ran) throw EFindReplaceException("OnFindText failed.");
  replacement = GetScriptByName("OnFindText")->GetParams().GetValue("ReplaceText").ToText();
}

void TMwTextFindAction::OnMatchGroup(const TMatch& match) {
  if (!HasScript(*this, "OnMatchGroup")) return;
  for (size_t i = 0; i < match.Groups().size(); ++i) {
    const bool ran = RunScript(*this, "OnMatchGroup", {{"Text", match.GroupValue(i)}, {"MatchIndex", FMatchCount}, {"GroupIndex", int(i)}});
    if (!ran) throw EFindReplaceException("OnMatchGroup failed.");
  }
}

void TMwTextFindAction::SendMatchCount() {
  if (FMatchCount == 0) return LogInfo("No matches were found.");
  LogInfo("Found " + std::to_string(FMatchCount) + (FMatchCount == 1 ? " match." : " matches."));
}

void TMwTextFindAction::CheckActionResult() {
  if (TextFindBehaviour == tfFailOnLess && FMatchCount < FailMatchCount) {
    throw EFindReplaceException("Failing due to insufficient matches.");
  }
  if (TextFindBehaviour == tfFailOnMore && FMatchCount > FailOnMoreMatchCount) {
    throw EFindReplaceException("Failing due to too many matches.");
  }
  if (TextFindBehaviour == tfPutIntoVar && !PutCountIntoVar.empty()) SetVariable(PutCountIntoVar, FMatchCount);
}

void TMwTextFindAction::FailIfTerminated() {
  if (IsEnding()) throw EFindReplaceException("Terminated.");
}

std::string TMwTextFindAction::GetLogTitleExpression(const std::string& title) {
  return title == MakeDescription(false) ? MakeDescription(true) : title;
}

std::string TMwTextFindAction::MakeDescription(bool asExpression) const {
  const auto shorten = [&](const std::string& text) {
    std::string line = text.substr(0, text.find("\r\n"));
    if (Text::Length(line) > 10) line = Text::SubString(line, 1, 8) + "...";
    if (!asExpression || line == text) return line;
    // What is left of an expression that was cut in two means itself.
    if (std::ranges::count(line, '%') % 2 == 1) line.insert(line.rfind('%'), "%");
    const size_t open = line.rfind("$(");
    if (open != line.npos && line.find(')', open) == line.npos) line.insert(open, "$");
    return line;
  };
  std::string description = "Text Find [ " + shorten(SearchString) + " ] ";
  if (ReplacementMode != trNone) {
    description = "Text Replace [ " + shorten(SearchString) + " ] with [ " + shorten(ReplacementText) + " ] ";
  }
  if (UseVariable) return description + " in [ " + MwVariable + " ]";
  if (UseFileSet) return description + " in FileSet [ " + FileSetName + " ]";
  return description + " in [ " + SourcePath.substr(SourcePath.find_last_of("/\\") + 1) + " ]";
}

// clang-format off
const TClass& TMwTextFindAction::Class() {
  using T = TMwTextFindAction;
  static const TClass& info = Describe<T, TMwAction>("TMwTextFindAction")
      .Title("Text Find / Replace", "String Regex grep sed").HelpPage(5180, "Plugins\\TextFind.html")
      .StoredAs("tmwtextfindaction")
      .Summary("Looks for a text in a file, a variable or the files of a file set, and replaces it when replacementmode says so.")
      .Published<&T::UseVariable>("UseVariable").Help("Whether the text stands in a variable")
      .Published<&T::MwVariable>("MwVariable").Help("The variable to look into; needs usevariable").Needs("usevariable")
      .Published<&T::SourcePath>("SourcePath").Names<TFileName>().Help("The file to look into")
      .Published<&T::SearchString>("SearchString").Help("The text to look for")
      .Published<&T::MatchRegExpr>("MatchRegExpr").Help("Whether it is a regular expression")
      .Published<&T::CaseSensitive>("CaseSensitive").Help("Whether capital and small letters differ")
      .Published<&T::WholeWords>("WholeWords").Help("Whether only whole words count")
      .Published<&T::TextFindBehaviour>("TextFindBehaviour")
          .Help("What the number of matches means")
      .Published<&T::FailMatchCount>("FailMatchCount").Help("For tfFailOnLess: fewer matches are a failure")
      .Published<&T::FailOnMoreMatchCount>("FailOnMoreMatchCount").Help("For tfFailOnMore: more matches are a failure")
      .Published<&T::PutCountIntoVar>("PutCountIntoVar").Names<TVariableName>()
          .Help("For tfPutIntoVar: gets the number of matches, also of all files of a file set")
          .Needs("textfindbehaviour=tfPutIntoVar")
      .Published<&T::MatchWildcards>("MatchWildcards")
          .Help("Whether * stands for any letters of a line, as many as possible, and ? for one")
      .Published<&T::ReplacementMode>("ReplacementMode")
          .Help("Whether the text is replaced, and where the new one goes")
      .Published<&T::DestinationFile>("DestinationFile").Names<TFileName>().Help("The file that gets the new text, for trDestinationFile")
          .Needs("replacementmode=trDestinationFile")
      .Published<&T::DestinationVariable>("DestinationVariable").Help("The variable that gets the new text, for trDestinationVariable")
          .Needs("replacementmode=trDestinationVariable")
      .Published<&T::WholeLinesOnly>("WholeLinesOnly").Help("Whether only whole lines count")
      .Published<&T::Substitute>("Substitute")
          .Help("Whether $1 in replacementtext stands for the first group, or for what the first * or ? took. Otherwise \"$1\" is written")
      .Published<&T::ExpandVarsWhenReplacing>("ExpandVarsWhenReplacing").Help("Whether variables in the new text are replaced")
      .Published<&T::ReplacementText>("ReplacementText").Help("What takes the place of each match; needs a replacementmode")
          .Needs("replacementmode!=trNone")
      .Published<&T::UseFileSet>("UseFileSet").Help("Whether to look into the files of a file set")
      .Published<&T::FileSetName>("FileSetName").Names<TFileSetName>().Help("The name of the file set; needs usefileset").Needs("usefileset")
      .Published<&T::FileSetCountAllMatches>("FileSetCountAllMatches")
          .Help("Whether the matches of all files are counted together; otherwise each file is judged by itself")
      .Published<&T::MatchType>("MatchType").Help("Which matches count")
      .Published<&T::WriteBOM>("WriteBOM")
          .Help("Whether the written file begins with a byte-order mark; otherwise it keeps what the source has");
  return info;
}

}  // namespace Brantex
