#include "Hosts/Copy/Xcopy.h"

#include "Core/Utils/Path.h"
#include "Hosts/Copy/FileCopier.h"
#include "Hosts/Copy/Switches.h"
#include "Platform/Files.h"
#include "Platform/Variant.h"

namespace Brantex {
namespace {

constexpr int kDone = 0, kFailed = 4;
const TSwitches::TKnown kKnown = {
    {"/Y", "/I", "/Q", "/F", "/S", "/L", "/T", "/E", "/A", "/M", "/H", "/R", "/K", "/U", "/Z", "/V", "/C", "/D", "/N", "/X", "/G", "/O"},
    {"/D:", "/EXCLUDE:"},
    {}};

class TXcopy {
 public:
  explicit TXcopy(const std::vector<std::string>& arguments);
  int Run();

 private:
  bool Has(const char* name) const { return FSwitches.Has(name); }
  bool IsExcluded(const std::string& path) const;
  bool IsWanted(const std::string& path, const std::string& target) const;
  bool CopyFolder(const std::string& folder);
  bool CopyFile(const std::string& path, const std::string& target);
  bool Fail(const std::string& path, const EOSError& error);

  TSwitches FSwitches;
  std::string FSource, FMask, FTarget;  // the folders end in a separator
  std::vector<std::string> FExcluded;   // parts of paths
  TDateTime FChangedAfter;
  TFileCopier FCopier;
  int FCopied = 0;
  bool FFound = false, FHasFailed = false;
};

TXcopy::TXcopy(const std::vector<std::string>& arguments) : FSwitches(kKnown) {
  FSwitches.Add(arguments);
  if (FSwitches.Names.size() != 2) throw EBadSwitch("A source and a destination are needed");
  const std::string& source = FSwitches.Names[0];
  const bool isFolder = FileOps::IsFolder(source);
  FSource = isFolder ? TPathUtils::EnsureTrailingDelimiter(source) : FileOps::FolderOf(source);
  FMask = isFolder ? "*" : FileOps::NameOf(source);
  FTarget = TPathUtils::EnsureTrailingDelimiter(FSwitches.Names[1]);
  if (Has("/EXCLUDE:")) FExcluded = Text::SplitLines(ReadFile(FSwitches.Value("/EXCLUDE:")));
  if (Has("/D:")) {
    const auto parts = Text::Split(FSwitches.Value("/D:"), '-');
    if (parts.size() != 3) throw EBadSwitch("Invalid date: " + FSwitches.Value("/D:"));
    const TVariant month(parts[0]), day(parts[1]), year(parts[2]);
    FChangedAfter = EncodeDateTime(year.ToInt(), month.ToInt(), day.ToInt());
  }
  FCopier.KeepReadOnly = Has("/K");
  FCopier.KeepOwner = Has("/O") || Has("/X");
  FCopier.Transfer = {.Replace = true, .ReplaceReadOnly = Has("/R")};
}

int TXcopy::Run() {
  FileOps::TWalk walk{
      .Recurse = Has("/S") || Has("/T") || Has("/E"), .Included = Has("/H") ? FileOps::Everything : FileOps::Folders, .Except = FTarget};
  walk.Unreadable = [this](const EOSError& e) { Fail("a folder", e); };
  walk.Skip = [this](const FileOps::TEntry& entry) { return IsExcluded(entry.Path + "/"); };
  try {
    FileOps::ForEachFolder(FSource, walk, [this](const std::string& folder) { return CopyFolder(folder); });
  } catch (const EOSError& e) {
    Fail("a folder", e);
  }
  if (!FFound && FMask != "*") {
    std::puts(("File not found - " + FMask).c_str());
    FHasFailed = true;
  }
  if (!Has("/T")) std::puts((std::to_string(FCopied) + " File(s) copied").c_str());
  return FHasFailed ? kFailed : kDone;
}

bool TXcopy::IsExcluded(const std::string& path) const {
  if (FExcluded.empty()) return false;
  const std::string whole = TPathUtils::ExpandRelativePath(path);
  return std::any_of(FExcluded.begin(), FExcluded.end(),
                     [&](const std::string& part) { return Text::Find(whole, TPathUtils::Native(part)) != whole.npos; });
}

bool TXcopy::IsWanted(const std::string& path, const std::string& target) const {
  if (IsExcluded(path)) return false;
  if (Has("/U") && !FileOps::Exists(target)) return false;
  if (Has("/D") && FileOps::Exists(target)) {
    const TDateTime here = FileOps::LastWriteTime(path), there = FileOps::LastWriteTime(target);
    // After a power cut a copy can have its date already, but not all of its content.
    const bool isWhole = here != there || FileOps::SizeOf(path) == FileOps::SizeOf(target);
    if (here <= there && isWhole) return false;
  }
  return !Has("/D:") || FileOps::LastWriteTime(path) >= FChangedAfter;
}

// False ends the whole copy.
bool TXcopy::CopyFolder(const std::string& folder) {
  const std::string target = FTarget + folder.substr(FSource.size());
  try {
    const bool isEmpty = FileOps::Find(folder + "*", FileOps::Everything).empty();
    if (!Has("/L") && (Has("/E") || (Has("/T") && !isEmpty))) FileOps::MakeFolderLike(target, folder);
    if (Has("/T")) return true;
    std::vector<std::string> names;
    for (const FileOps::TEntry& entry : FileOps::Find(folder + FMask, Has("/H") ? FileOps::Hidden : FileOps::OnlyFiles)) {
      if (entry.IsSpecial) continue;
      FFound = true;
      if (IsWanted(entry.Path, target + entry.Name)) names.push_back(entry.Name);
    }
    if (!Has("/L")) FCopier.Expect(folder, target, names);
    for (const std::string& name : names) {
      if (!CopyFile(folder + name, target + name)) return false;
    }
  } catch (const EOSError& e) {
    return Fail(folder, e);
  }
  return true;
}

bool TXcopy::CopyFile(const std::string& path, const std::string& target) {
  if (!Has("/Q")) std::puts((Has("/F") ? path + " -> " + target : path).c_str());
  try {
    if (!Has("/L")) FCopier.Copy(path, target);
  } catch (const EOSError& e) {
    return Fail(target, e);
  }
  ++FCopied;
  return true;
}

bool TXcopy::Fail(const std::string& path, const EOSError& error) {
  std::puts((path + " : " + error.what()).c_str());
  FHasFailed |= !Has("/C");
  return Has("/C");
}

}  // namespace

int Xcopy(const std::vector<std::string>& arguments) { return TXcopy(arguments).Run(); }

}  // namespace Brantex
