#include "PlugIns/CDBurner2/MediaFileSystem.h"

#include <sys/stat.h>
#include <unistd.h>

#include "Core/Utils/FileInfo.h"
#include "Core/Utils/RegularExpressions.h"
#include "Platform/Files.h"
#include "Platform/Threads.h"
#include "PlugIns/CDBurner2/BurnerBaseAction.h"

namespace Brantex {
namespace {

constexpr const char* kBootImage = "/boot.img";
// Folders of any depth, and Joliet's names as long as it can have them.
constexpr const char* kCompliance = "iso_9660_level=3:deep_paths:long_paths:joliet_long_names:joliet_long_paths:joliet_utf16";

std::string PathOf(int file) { return "/proc/" + std::to_string(getpid()) + "/fd/" + std::to_string(file); }

int64_t SizeOf(int file) {
  struct stat info {};
  return fstat(file, &info) == 0 ? info.st_size : 0;
}

// For the UDF writer, which ends a name at a character that takes four bytes.
std::string WithoutRareCharacters(const std::string& text) {
  std::string out;
  for (size_t i = 0; i < text.size(); ++i) {
    const bool isRare = uint8_t(text[i]) >= 0xF0;
    out += isRare ? '_' : text[i];
    if (isRare) i += 3;
  }
  return out;
}

// In its list of files "=" parts the place in the image from the file.
std::string Escaped(const std::string& path) { return Text::Replace(Text::Replace(path, "\\", "\\\\"), "=", "\\="); }
std::string GraftLine(const std::string& place, const std::string& file) { return Escaped(place.substr(1)) + "=" + Escaped(file) + "\n"; }

}  // namespace

int PercentIn(const std::string& progress) {
  const TMatch match = RegEx::Match(progress, R"((\d+(?:\.\d+)?)%)");
  return match.Success() ? int(std::nearbyint(TryStrToFloat(match.GroupValue(1)).value_or(0))) : -1;
}

void TMediaFileSystem::AddTo(TXorriso& xorriso, bool isDisc, bool keepsSessions) const {
  xorriso.Add("-compliance", {std::string(kCompliance) + (isDisc ? "" : ":no_emul_toc")});
  // Without them names are those of ISO 9660, also those that the disc has already.
  const char* extensions = FOptions.Joliet || keepsSessions ? "on" : "off";
  xorriso.Add("-joliet", {extensions}).Add("-rockridge", {extensions}).Add("-follow", {"on"});
  xorriso.Add("-disk_pattern", {"off"}).Add("-iso_rr_pattern", {"off"});
  if (!FOptions.VolumeName.empty()) {
    xorriso.Add("-report_about", {"SORRY"}).Add("-volid", {FOptions.VolumeName}).Add("-report_about", {"UPDATE"});  // it wants capitals
  }
  xorriso.Add("-report_about", {"SORRY"});  // an earlier session may have the same folders
  for (const std::string& folder : FContent.Folders()) {
    const auto file = FContent.Files().lower_bound(folder + "/");  // comes with its folder
    if (file == FContent.Files().end() || !file->first.starts_with(folder + "/")) xorriso.Add("-mkdir", {folder, "--"});
  }
  xorriso.Add("-report_about", {"UPDATE"});
  for (const auto& [place, file] : FContent.Files()) xorriso.Add("-map_single", {file, place});
  // Everybody may read a disc, whoever made it.
  xorriso.Add("-chown_r", {"0", "/", "--"}).Add("-chgrp_r", {"0", "/", "--"}).Add("-chmod_r", {"a+r", "/", "--"});
  xorriso.Add("-find", {"/", "-type", "d", "-exec", "chmod", "a+rx", "--"});
  if (!FOptions.PreserveFileDateTime) {
    xorriso.Add("-find", {"/", "-pending_data", "-exec", "alter_date", "b", "=" + std::to_string(time(nullptr)), "--"});
  }
  if (!FOptions.BootImageFile.empty()) AddBootImage(xorriso);
}

void TMediaFileSystem::AddBootImage(TXorriso& xorriso) const {
  std::string place = kBootImage;
  while (FContent.Files().contains(place) || FContent.Folders().contains(place)) place += "_";
  xorriso.Add("-map_single", {FOptions.BootImageFile, place}).Add("-hide", {"on", place, "--"});
  for (const std::string& setting : {"bin_path=" + place, std::string("emul_type=no_emulation"), std::string("load_size=full"),
                                     std::string("id_string=Corvane"), std::string("cat_hidden=on")}) {
    xorriso.Add("-boot_image", {"any", setting});
  }
}

int64_t TMediaFileSystem::CountBlocks(const TDisc* disc) {
  if (FOptions.UDF) {
    ChooseNamesForUDF();
    return std::max<int64_t>(RunUDFWriter({"-print-size"}), 0);
  }
  TXorriso xorriso(FAction);
  if (disc) xorriso.Add("-dev", {disc->Address()}).Add("-find", {"/", "-not", "-type", "d", "-exec", "echo", "--"});
  else xorriso.Add("-outdev", {"stdio:/dev/null"}).Add("-padding", {"0"});
  AddTo(xorriso, disc != nullptr, disc != nullptr);
  if (!xorriso.Add("-print_size").Add("-rollback_end").Run()) return 0;
  CheckFolders(xorriso);
  const int64_t blocks = TryStrToInt(Text::Replace(xorriso.ResultAfter("Image size   : "), "s", "")).value_or(0);
  if (blocks <= 0) FAction.LogError("The program xorriso found nothing to write.");
  return blocks;
}

// A folder would take the place of a file that the disc has, without a word.
void TMediaFileSystem::CheckFolders(const TXorriso& xorriso) const {
  for (const std::string& line : xorriso.GetResults()) {
    const std::string_view path = Text::Trim(line);
    if (path.size() < 3 || !path.starts_with("'/") || !path.ends_with('\'')) continue;
    const std::string file(path.substr(1, path.size() - 2));
    if (FContent.Folders().contains(file)) throw EFailAction("The disc has a file in the place of the folder " + file);
  }
}

bool TMediaFileSystem::Write(int file) {
  if (FOptions.UDF) return RunUDFWriter({"-o", PathOf(file)}) >= 0 && SizeOf(file) > 0;
  TXorriso xorriso(FAction);
  xorriso.LogsWarnings = false;  // they came with the size
  int64_t blocks = 0;
  xorriso.OnProgress = [&](const std::string& message) {
    if (message.starts_with("Writing:")) FAction.SendProgress("Writing...", std::max(PercentIn(message), 0));
    const TMatch written = RegEx::Match(message, R"(^Written to medium : (\d+) sectors)");
    if (written.Success()) blocks = TryStrToInt(written.GroupValue(1)).value_or(0);
  };
  AddTo(xorriso.Add("-outdev", {"stdio:" + PathOf(file)}).Add("-padding", {"0"}), false);
  if (!xorriso.Add("-end").Run()) return false;
  return (blocks > 0 && SizeOf(file) == blocks * kBlockSize) || FailWith(FAction, {"Block size * totalblocks <> totalsize!"});
}

// ---- UDF -------------------------------------------------------------------------------------------------------------------------------

// Its list of files has one on each line, and it changes some names without a word: two that become the same would be one file.
void TMediaFileSystem::ChooseNamesForUDF() {
  constexpr int64_t kLongestName = 100;
  std::vector<std::string> places(FContent.Folders().begin(), FContent.Folders().end());
  for (const auto& [place, file] : FContent.Files()) {
    if (file.find('\n') != file.npos) throw EFailAction("An image with UDF can't take a file from a path with a line break: " + file);
    places.push_back(place);
  }
  std::set<std::string, Text::LessNoCase> taken(places.begin(), places.end());
  for (const std::string& place : places) {
    std::string name = FileOps::NameOf(place);
    if (name.find('\n') != name.npos) throw EFailAction("An image with UDF can't hold a name with a line break: " + place);
    name = WithoutRareCharacters(name);
    for (char& c : name) {
      if ((c >= 0 && c < 32) || c == 127 || strchr("*:;?\\", c)) c = '_';
    }
    const std::filesystem::path whole(name);
    const std::string extension = whole.extension().string();
    std::string stem = whole.stem().string();
    if (Text::Length(name) > size_t(kLongestName))
      stem = Text::SubString(stem, 1, std::max<int64_t>(kLongestName - 4 - int64_t(Text::Length(extension)), 1));
    if (stem + extension == FileOps::NameOf(place)) continue;
    const std::string folder = FileOps::FolderOf(place);
    name = stem + extension;
    for (int number = 2; !taken.insert(folder + name).second; ++number) name = stem + "_" + std::to_string(number) + extension;
    FChangedNames[place] = name;
    FAction.LogWarning("UDF changes the name of " + place + " to " + name);
  }
}

std::string TMediaFileSystem::PlaceInUDF(const std::string& place) const {
  if (place.empty() || place == "/") return place;
  const std::string folder = FileOps::FolderOf(place);
  const auto changed = FChangedNames.find(place);
  return PlaceInUDF(folder.substr(0, folder.size() - 1)) + "/" +
         (changed == FChangedNames.end() ? FileOps::NameOf(place) : changed->second);
}

// The number that it prints, or -1 when it failed.
int64_t TMediaFileSystem::RunUDFWriter(const std::vector<std::string>& target) {
  const std::string list = TFileInfo::GetUniqueTempFile("corvane-disc", ".txt");
  std::string empty = list + ".XXXXXX";  // stands for each folder; others can't foresee its name
  if (list.empty() || !mkdtemp(empty.data())) throw EFailAction("There is no folder for temporary files that can be written to.");
  TFinally remove([&] {
    unlink(list.c_str());
    rmdir(empty.c_str());
  });
  std::string lines;
  for (const std::string& folder : FContent.Folders()) lines += GraftLine(PlaceInUDF(folder) + "/", empty);
  for (const auto& [place, file] : FContent.Files()) lines += GraftLine(PlaceInUDF(place), file);
  std::vector<std::string> arguments = {
      "-quiet", "-udf", "-D", "-l", "-f", "-allow-limited-size", "-input-charset", "utf-8", "-V", FOptions.VolumeName};
  if (FOptions.Joliet) arguments.insert(arguments.end(), {"-J", "-joliet-long"});
  if (!FOptions.BootImageFile.empty()) {
    lines += GraftLine(kBootImage, FOptions.BootImageFile);
    arguments.insert(arguments.end(), {"-b", "boot.img", "-c", "boot.cat", "-no-emul-boot"});
  }
  ReplaceFile(list, lines, 0600);
  arguments.insert(arguments.end(), target.begin(), target.end());
  arguments.insert(arguments.end(), {"-graft-points", "-path-list", list});
  int64_t number = 0;
  const int result = FAction.RunProgram("genisoimage", arguments, [&](const std::string& line) {
    if (const auto value = TryStrToInt(line)) number = *value;
    else if (!Text::IsBlank(line) && !FAction.IsEnding()) FAction.LogWarning(line);
  });
  if (result == 0 && (number > 0 || target[0] == "-o")) return number;
  if (!FAction.IsEnding()) FAction.LogError("The program genisoimage ended with the code " + std::to_string(result) + ".");
  return -1;
}

}  // namespace Brantex
