#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "Core/Types.h"
#include "PlugIns/DotNetTools/AssemblyInfo/SourceCode.h"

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

// A source of an unknown kind in which nothing shows that it takes assembly attributes.
class EUnknownSource : public Exception {
 public:
  using Exception::Exception;
};

// Reads and sets the assembly attributes of a source file: C#, VB.NET, C++, J#, F# or Pascal, by its extension. What stands in comments,
// texts and directives is no attribute; "System.Reflection.AssemblyVersionAttribute" and "AssemblyVersion" are the same one.
class TBrantexAssemblyInfo : public TObject {
 public:
  CORVANE_CLASS(TBrantexAssemblyInfo)
  struct TSyntax;  // what a language writes in its own way

  void SetCallBack(IBrantexAssemblyInfoCallBack* value) { FCallBack = value; }

  // Attributes for the next file. A quoted value is the content of a text; what else it holds may be source, but never a line break.
  void AddEntry(const std::string& name, const std::string& value, bool isQuoted);
  void RemoveEntry(const std::string& name);

  // False when the file is missing or read-only. Raises when it can't be backed up, read, changed or written; it is then as it was.
  bool ProcessFile(const std::string& fileName, bool backupFile, bool readOnly, bool updateOnly);
  // The same on a text; true when it was changed.
  bool ProcessText(std::string& text, const std::string& fileName, bool updateOnly);

 private:
  struct TEntry {
    std::string Name, Value;
    bool IsQuoted;
    bool IsUsed = false;
  };
  struct TAttribute {
    size_t Start, End;   // of its name
    size_t Open, Close;  // its brackets; both are End when it has none
  };
  struct TSection {  // "[assembly: A(1), B(2)]"
    size_t Start, End;
    size_t Close;  // where its last bracket begins
    bool IsModule;
    std::vector<TAttribute> Attributes;
  };
  struct TEdit {
    size_t Start, End;
    std::string Text;
  };
  class TReader;
  std::string Source(size_t start, size_t end) const { return FText.substr(start, end - start); }
  void ReadEntries();
  TEntry* FindEntry(const std::string& name, const std::string& oldValue);
  void UpdateSection(const TSection& section);
  bool UpdateAttribute(const TSection& section, const TAttribute& attribute);
  std::string ToSource(const TEntry& entry, const std::string& old) const;
  std::string Literal(const std::string& value, const std::string& prefix) const;
  void AddNewEntries();
  size_t FindPlace() const;
  size_t FindPlaceInHead() const;
  size_t FindPlaceInPascal() const;
  void Say(const std::string& text, TStatusTag status = TStatusTag::Information) const {
    if (FCallBack) FCallBack->AssemblyInfoProcessMessage(text, status);
  }

  IBrantexAssemblyInfoCallBack* FCallBack = nullptr;
  std::vector<TEntry> FNewEntries;
  std::string FFileName, FText;
  const TSyntax* FSyntax = nullptr;
  std::unique_ptr<TSourceCode> FSource;
  std::vector<TSection> FSections;
  std::vector<TEdit> FEdits;
};

}  // namespace Brantex
