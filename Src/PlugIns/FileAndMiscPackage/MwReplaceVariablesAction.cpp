#include "PlugIns/FileAndMiscPackage/MwReplaceVariablesAction.h"

#include "Core/ExpressionExpander.h"

namespace Brantex {

using enum TMwReplaceDataType;

bool TMwReplaceVariablesAction::Execute() {
  try {
    TTextFile text;
    std::optional<TFileTurn> turn;
    std::string path;
    if (!ReadSource(text, path, turn)) return false;
    text.Text = Expand(text.Text);
    if (WriteToLog) {
      LogInfo("Contents with Replaced Variables:");
      LogInfo(text.Text);
    }
    return WriteResult(text, path);
  } catch (const Exception& e) {
    return FailWith(*this, {"An error occurred:", e.what()});
  }
}

bool TMwReplaceVariablesAction::ReadSource(TTextFile& text, std::string& path, std::optional<TFileTurn>& turn) {
  if (SourceType == rfVariable) {
    if (!IsVariableDefined(SourceVariable)) throw EVariableException("Variable not defined: " + SourceVariable);
    LogInfo("Loading data from variable " + SourceVariable);
    text.Text = GetVariableValue(SourceVariable).ToText();
    text.Encoding = TEncoding::UTF8;
    return true;
  }
  if (!TryExpandPath(*this, "Source File Path", SourceFile, path)) return false;
  if (!FileOps::IsFile(path)) throw EVariableException("Source file not found: " + path);
  LogInfo("Loading data from file " + path + "...");
  if (WriteBackToSource) turn.emplace(*this, path);
  text = TTextFile::Read(path);
  return true;
}

std::string TMwReplaceVariablesAction::Expand(const std::string& text) {
  try {
    return TExpressionExpander::ExpandExpressionWithOptions({IgnoreDollarExpressions, IgnorePercentExpressions}, GetProject(),
                                                            GetVariableNameSpace(), text, FailOnVariableErrors);
  } catch (const Exception& e) {
    throw EVariableException("Could not expand variables: " + e.Message());
  }
}

bool TMwReplaceVariablesAction::WriteResult(const TTextFile& text, std::string path) {
  const TMwReplaceDataType type = WriteBackToSource ? SourceType : DestType;
  const TVariableName& variable = WriteBackToSource ? SourceVariable : DestVariable;
  if (!WriteBackToSource) {
    if (type == rfVariable && !IsVariableDefined(variable)) throw EVariableException("Destination variable not defined: " + variable);
    if (type == rfFile && !TryExpandPath(*this, "Destination File Path", DestFile, path)) return false;
  }
  if (type == rfVariable) {
    LogInfo(WriteBackToSource ? "Writing result to source variable." : "Writing result to variable " + variable);
    const size_t lineBreak = text.Text.ends_with("\r\n") ? 2 : text.Text.ends_with('\n');
    SetVariable(variable, text.Text.substr(0, text.Text.size() - lineBreak));
    return true;
  }
  LogInfo(WriteBackToSource ? "Writing result back to source file." : "Writing result to file " + path);
  try {
    text.Write(path);
  } catch (const Exception& e) {
    throw EVariableException("Could not save file: " + e.Message());
  }
  return true;
}

std::string TMwReplaceVariablesAction::GetFormattedDescription() {
  const std::string source = SourceType == rfVariable ? "Source Variable: " + SourceVariable : "Source File: " + SourceFile;
  const std::string target = WriteBackToSource ? "" : " => " + (DestType == rfVariable ? DestVariable : DestFile);
  return GetActionName() + " [ " + source + target + " ]";
}

const TClass& TMwReplaceVariablesAction::Class() {
  using T = TMwReplaceVariablesAction;
  static const TClass& info = Describe<T, TMwAction>("TMwReplaceVariablesAction")
      .StoredAs("tmwreplacevariablesaction")
      .Published<&T::SourceFile>("SourceFile")
      .Published<&T::SourceType>("SourceType")
      .Published<&T::SourceVariable>("SourceVariable")
      .Published<&T::WriteBackToSource>("WriteBackToSource")
      .Published<&T::DestType>("DestType")
      .Published<&T::DestFile>("DestFile")
      .Published<&T::DestVariable>("DestVariable")
      .Published<&T::FailOnVariableErrors>("FailOnVariableErrors")
      .Published<&T::WriteToLog>("WriteToLog")
      .Published<&T::IgnoreDollarExpressions>("IgnoreDollarExpressions")
      .Published<&T::IgnorePercentExpressions>("IgnorePercentExpressions");
  return info;
}

}  // namespace Brantex
