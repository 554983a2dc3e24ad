/*
 * Keeps the two settings files as images in memory and merges changes back into the files. Stores
 * of one kind share an image: reads come from it and writes go into it under the current section.
 * A commit takes the file lock, reads the file anew, puts in what differs from the last known
 * state, and saves it. That way several processes can save to the same file without undoing each
 * other's values.
 */
#include "Core/Options/Store.h"

#include "Core/Utils/ErrorReport.h"
#include "Core/Utils/FileMutex.h"
#include "Core/Utils/Path.h"
#include "Core/Utils/ProductFiles.h"
#include "Platform/Files.h"

namespace Brantex {
namespace {

// Each line by itself, so that a damaged one doesn't change how the others are read.
std::string TextOf(std::string_view bytes) {
  std::string text;
  if (bytes.starts_with(TEncoding::UTF8.Preamble())) bytes.remove_prefix(TEncoding::UTF8.Preamble().size());
  for (const std::string& line : Text::SplitLines(bytes)) text.append(Text::FromBytes(line)).append("\n");
  return text;
}

// A missing file gives an empty text. One that can't be read raises before SetText is reached, so
// the text stays as it was.
void Load(TIniText& text, const std::string& fileName) {
  text.SetText(TPathUtils::FileExists(fileName) ? TextOf(ReadFile(fileName)) : std::string());
}

// The passwords in it are only scrambled.
void KeepFromOthers(const std::string& fileName) {
  constexpr auto kOthers = std::filesystem::perms::group_all | std::filesystem::perms::others_all;
  std::error_code none;  // there is no such file yet, or it is another user's
  // Looks just at the rights of the group and the others: 0644 gives 0044, so these are removed
  // and 0600 is left. Both calls fill an error code, so neither raises for a missing file.
  const bool isOpen = (std::filesystem::status(fileName, none).permissions() & kOthers) != std::filesystem::perms::none;
  if (isOpen) std::filesystem::permissions(fileName, kOthers, std::filesystem::perm_options::remove, none);
}

}  // namespace

// One of the two files as the process sees it, and as the file was when the process last read or wrote it: the difference is what a commit has to
// write.
class TOptionsImage {
 public:
  explicit TOptionsImage(TMwOptionType type)
      : FileName(type == TMwOptionType::ktUser ? GetProductUserIniFileName() : GetProductIniFileName()),
        FIsOneUsers(type == TMwOptionType::ktUser || !GetAdministratorsFolder().empty()) {
    if (FIsOneUsers) KeepFromOthers(FileName);
    try {
      Load(Now, FileName);
    } catch (const EFOpenError& e) {
      Failure = e.Message();
    }
    // Has to come before the copy below: settings from the administrators' folder then count as
    // already there, and a commit doesn't write them into the machine's file.
    if (type == TMwOptionType::ktMachine) AddCommonSettings();
    FBefore.SetText(Now.GetText());
  }

  void Write(const std::string& section, std::string_view name, const std::string& entry, bool isChange) {
    Now.Write(section, name, entry);
    if (isChange) FChanged.Write(section, name, entry);
  }

  void Commit() {
    ForceDirectories(TPathUtils::GetParentDir(FileName));
    // Held from the reading to the saving, so no other process that takes the lock can save in
    // between and have its values lost.
    TFileMutex lock(FileName, 20000);
    TIniText file;
    Load(file, FileName);
    PutChanges(file);
    SaveFile(FileName, file.GetText(), FIsOneUsers ? 0600 : 0666);
    // Reached only after a successful save. When a step before it raises, the differences remain
    // and the next commit tries them again.
    FBefore.SetText(Now.GetText());
    FChanged.SetText({});
  }

  static std::shared_ptr<TOptionsImage>& Of(TMwOptionType type) {
    static std::shared_ptr<TOptionsImage> images[2];
    return images[int(type)];
  }

  const std::string FileName;
  std::string Failure;  // why the file could not be read; a commit then fails, too
  TIniText Now;

 private:
  void AddCommonSettings() {
    const std::string folder = GetAdministratorsFolder();
    if (folder.empty()) return;
    TIniText common;
    try {
      Load(common, folder + std::filesystem::path(FileName).filename().string());
    } catch (const EFOpenError&) {  // he keeps them to himself
    }
    // Fills gaps only: a value in the machine's own file wins. If nothing could be read, common is
    // empty and the loop does nothing.
    for (const std::string& section : common.Sections()) {
      for (const std::string& name : common.Names(section)) {
        if (!Now.Find(section, name)) Now.Write(section, name, *common.Find(section, name));
      }
    }
  }
  // Compares three states: FBefore, Now and the file as it is at present. First goes what vanished
  // from Now, then comes what is new or different. A value equal to the one in FBefore is not
  // written, even if the file has another by now.
  void PutChanges(TIniText& file) const {
    for (const std::string& section : FBefore.Sections()) {
      if (!Now.HasSection(section)) file.Erase(section);
      for (const std::string& name : FBefore.Names(section)) {
        if (!Now.Find(section, name)) file.Delete(section, name);
      }
    }
    for (const std::string& section : Now.Sections()) {
      for (const std::string& name : Now.Names(section)) {
        auto value = Now.Find(section, name);
        // With Host=localhost from WriteUnchanged and Host=theirs in the file, FChanged has no
        // Host, so theirs stays. If the file has no Host, localhost is written.
        const bool isOthers = value != FChanged.Find(section, name) && file.Find(section, name);
        if (value != FBefore.Find(section, name) && !isOthers) file.Write(section, name, *value);
      }
    }
  }

  const bool FIsOneUsers;
  TIniText FBefore, FChanged;  // FChanged: what was given another value since then; the rest is written only as it was loaded
};

TMwOptionsStore::TMwOptionsStore(TMwOptionType type) : FType(type) {
  static std::mutex opening;
  std::unique_lock lock(opening);
  auto& image = TOptionsImage::Of(type);
  const bool isFirst = !image;
  if (isFirst) image = std::make_shared<TOptionsImage>(type);
  FImage = image;
  // The handler called below may open a store itself, which would wait forever on a mutex still
  // held here. Only the store that made the image reports, so a failure is told once per image.
  lock.unlock();
  if (isFirst && !FImage->Failure.empty()) ReportGlobalError(FImage->Failure);
}

TMwOptionsStore::~TMwOptionsStore() {
  if (!FModified) return;
  try {
    Commit();
  } catch (const std::exception&) {
    // The writer had its chance to commit and hear of it.
  }
}

void TMwOptionsStore::CloseFiles() {
  for (TMwOptionType type : {TMwOptionType::ktUser, TMwOptionType::ktMachine}) TOptionsImage::Of(type).reset();
}

const std::string& TMwOptionsStore::GetFilename() const { return FImage->FileName; }

void TMwOptionsStore::Commit() {
  // Writes the whole image, including what other stores of the kind have put there. If it raises,
  // FModified stays as it was and the destructor can try once more.
  FImage->Commit();
  FModified = false;
}

void TMwOptionsStore::Change(const std::function<void()>& change) {
  const std::string before = FImage->Now.GetText();
  try {
    change();
  } catch (...) {
    FImage->Now.SetText(before);
    throw;
  }
}

// ---- Sections --------------------------------------------------------------------------------------------------------------------------

const std::string& TMwOptionsStore::Section() const {
  if (FSection.empty()) throw Exception("Key Name not set!");
  return FSection;
}

void TMwOptionsStore::SetKey(std::string_view name, bool erase) {
  FSection = name;
  if (erase) FImage->Now.Erase(FSection);
}

void TMwOptionsStore::PushKey(std::string_view name, bool erase) {
  // Nothing is remembered for a first section, so its PopKey ends with none. After SetKey A and
  // PushKey B the section is A_B, and PopKey leads back to A.
  if (FSection.empty()) return SetKey(name, erase);
  FOuterSections.push_back(FSection);
  SetKey(FSection + "_" + std::string(name), erase);
}

void TMwOptionsStore::PopKey() {
  FSection.clear();
  if (FOuterSections.empty()) return;
  FSection = FOuterSections.back();
  FOuterSections.pop_back();
}

bool TMwOptionsStore::HasKey(std::string_view name) const { return FImage->Now.HasSection(name); }
std::vector<std::string> TMwOptionsStore::GetSectionNames() const { return FImage->Now.Sections(); }
std::vector<std::string> TMwOptionsStore::ReadCurrentSectionNames() const { return FImage->Now.Names(Section()); }

// ---- Values ----------------------------------------------------------------------------------------------------------------------------

std::optional<std::string> TMwOptionsStore::Find(std::string_view name) const { return FImage->Now.Find(Section(), name); }
bool TMwOptionsStore::ValueExists(std::string_view name) const { return Find(name).has_value(); }

std::string TMwOptionsStore::ReadString(std::string_view name, std::string_view missing) const {
  auto entry = Find(name);
  return entry ? FromIniEntry(*entry) : std::string(missing);
}

int TMwOptionsStore::ReadInteger(std::string_view name, int missing) const {
  auto number = TryStrToInt(Find(name).value_or(""));
  // A missing entry reads as empty text, which is no number. The comparison turns away what
  // doesn't fit an int: 4294967296 would become 0 and gives the default instead.
  return number && *number == int(*number) ? int(*number) : missing;
}

bool TMwOptionsStore::ReadBool(std::string_view name, bool missing) const { return ReadInteger(name, missing) != 0; }
double TMwOptionsStore::ReadFloat(std::string_view name, double missing) const {
  return TryStrToFloat(Find(name).value_or("")).value_or(missing);
}
TDateTime TMwOptionsStore::ReadDateTime(std::string_view name, TDateTime missing) const {
  return TryStrToDateTime(Find(name).value_or("")).value_or(missing);
}
TDateTime TMwOptionsStore::ReadDate(std::string_view name, TDateTime missing) const { return ReadDateTime(name, missing); }
TDateTime TMwOptionsStore::ReadTime(std::string_view name, TDateTime missing) const { return ReadDateTime(name, missing); }

void TMwOptionsStore::Write(std::string_view name, std::string_view value, bool isChange) {
  // Comes before Section(), so an empty name doesn't raise even when no section is set.
  if (name.empty()) return;
  FImage->Write(Section(), name, ToIniEntry(value), isChange);
  FModified = true;
}

void TMwOptionsStore::WriteString(std::string_view name, std::string_view value) { Write(name, value, true); }
void TMwOptionsStore::WriteUnchanged(std::string_view name, std::string_view value) { Write(name, value, false); }

void TMwOptionsStore::Delete(std::string_view name) {
  // Takes the entry out of the image; the commit then finds it in FBefore but not in Now and
  // deletes it from the file.
  FImage->Now.Delete(Section(), name);
  FModified = true;
}

void TMwOptionsStore::WriteInteger(std::string_view name, int value) { WriteString(name, std::to_string(value)); }
void TMwOptionsStore::WriteBool(std::string_view name, bool value) { WriteString(name, value ? "1" : "0"); }
void TMwOptionsStore::WriteFloat(std::string_view name, double value) { WriteString(name, FloatToStr(value)); }
void TMwOptionsStore::WriteDateTime(std::string_view name, TDateTime value) { WriteString(name, DateTimeToStr(value)); }
void TMwOptionsStore::WriteDate(std::string_view name, TDateTime value) { WriteString(name, DateToStr(value)); }
void TMwOptionsStore::WriteTime(std::string_view name, TDateTime value) { WriteString(name, TimeToStr(value)); }

}  // namespace Brantex
