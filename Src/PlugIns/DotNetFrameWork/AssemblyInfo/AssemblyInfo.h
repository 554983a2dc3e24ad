#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "Core/Types.h"
#include "Platform/ClassTable.h"

namespace Brantex {

class TBrantexAssemblyInfo;

class IBrantexAssemblyInfoCallBack {
 public:
  virtual ~IBrantexAssemblyInfoCallBack() = default;
  virtual void OnProcessFile(const std::string& fileName, TBrantexAssemblyInfo& updater) = 0;
  virtual void AssemblyInfoProcessMessage(const std::string& text, TStatusTag status) = 0;
  // Each attribute that the file has, with the value that it gets. Another value that comes back is written.
  virtual void AssemblyInfoProcessEntry(const std::string& fileName, const std::string& name, std::string& value) = 0;
};

// Reads and sets the assembly attributes of a source file: C#, VB.NET, C++, J#, F# or Pascal, by its extension. An attribute is found when
// it stands in one line, outside comments; "System.Reflection.AssemblyVersionAttribute" and "AssemblyVersion" are the same one.
class TBrantexAssemblyInfo : public TObject {
 public:
  CORVANE_CLASS(TBrantexAssemblyInfo)
  struct TSyntax;  // what a language writes in its own way

  void SetCallBack(IBrantexAssemblyInfoCallBack* value) { FCallBack = value; }

  // Attributes for the next file. A quoted value is the content of a text; what else it holds is source, but never a line break.
  void AddEntry(const std::string& name, const std::string& value, bool isQuoted);
  void RemoveEntry(const std::string& name);

  // False when the file is missing or read-only. Raises when it can't be backed up, read or written; it is then as it was.
  bool ProcessFile(const std::string& fileName, bool backupFile, bool readOnly, bool updateOnly);
  // The same on a text; true when it was changed.
  bool ProcessText(std::string& text, const std::string& fileName, bool updateOnly);

 private:
  struct TEntry {
    std::string Name, Value;
    bool IsQuoted;
  };
  struct TLine {
    std::string Text, Live, Break;  // Live: as long, but only code is left in it
  };
  struct TAttribute {
    size_t Start, End;
    std::string Begin, Name, Value, Close;
  };
  std::vector<TEntry>::iterator FindEntry(std::string_view name);
  void ReadLines(const std::string& text);
  std::optional<TAttribute> FindAttribute(const TLine& line, size_t from) const;
  bool UpdateLine(TLine& line);
  bool UpdateAttribute(TAttribute& attribute);
  std::optional<size_t> FindFirstDeclaration() const;
  std::optional<size_t> FindInsertionLine() const;
  void AddNewEntries();
  std::string Literal(const std::string& value, const std::string& prefix) const;
  bool IsLiteral(std::string_view text, bool isVerbatim) const;
  void Say(const std::string& text, TStatusTag status = TStatusTag::Information) const {
    if (FCallBack) FCallBack->AssemblyInfoProcessMessage(text, status);
  }

  IBrantexAssemblyInfoCallBack* FCallBack = nullptr;
  std::vector<TEntry> FNewEntries;
  std::string FFileName;
  const TSyntax* FSyntax = nullptr;
  std::vector<TLine> FLines;
};

}  // namespace Brantex
