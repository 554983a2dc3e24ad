#pragma once
#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "Platform/ClassTable.h"
#include "Platform/Object.h"

namespace Brantex {

// A list of lines, many of them "name=value"; the type of every list-valued property. Indexes count from 0; one out of range raises
// "List index out of bounds (n)".
class TStrings : public TObject {
 public:
  CORVANE_CLASS(TStrings)

  TStrings() = default;
  explicit TStrings(std::vector<std::string> lines) : FLines(std::move(lines)) {}

  int Add(std::string_view line);  // the new line's index; a sorted list keeps its order and, unless told, refuses duplicates
  void Insert(int index, std::string_view line);
  void Delete(int index);
  void Clear() { FLines.clear(); }
  void Assign(const TStrings& other) { FLines = other.FLines; }
  int Count() const { return int(FLines.size()); }
  bool Empty() const { return FLines.empty(); }
  const std::string& Get(int index) const;
  void Put(int index, std::string_view line);
  const std::string& operator[](int index) const { return Get(index); }
  int IndexOf(std::string_view line) const;      // without case; -1 when absent
  int IndexOfName(std::string_view name) const;  // without case; -1 when absent

  virtual std::string GetText() const;  // every line followed by the line break
  virtual void SetText(std::string_view text);

  std::string GetName(int index) const;  // empty when the line has no separator
  std::string GetValue(std::string_view name) const;
  void SetValue(std::string_view name, std::string_view value);  // an empty value removes the line
  std::string GetValueFromIndex(int index) const;
  void SetValueFromIndex(int index, std::string_view value);

  std::string GetDelimitedText() const;
  void SetDelimitedText(std::string_view text);
  std::string GetCommaText() const;
  void SetCommaText(std::string_view text);

  void Sort();  // without case
  void SetSorted(bool value);
  bool GetSorted() const { return FSorted; }

  char Delimiter = ',';
  char QuoteChar = '"';
  char NameValueSeparator = '=';
  bool StrictDelimiter = false;
  bool AllowDuplicates = true;
  std::string LineBreak = "\r\n";

  std::vector<std::string>& Lines() { return FLines; }
  const std::vector<std::string>& Lines() const { return FLines; }
  auto begin() const { return FLines.begin(); }
  auto end() const { return FLines.end(); }

 private:
  template <char TStrings::*Field>
  std::string GetMark() const {
    return std::string(1, this->*Field);
  }
  template <char TStrings::*Field>
  void SetMark(const std::string& value) {
    if (!value.empty()) this->*Field = value[0];
  }
  void IgnoreName(int index, const std::string& name) {}
  void Check(int index) const;
  std::string Delimited(char delimiter, char quote) const;
  void ReadDelimited(std::string_view text, char delimiter, char quote, bool strict);
  std::vector<std::string> FLines;
  bool FSorted = false;
};

}  // namespace Brantex
