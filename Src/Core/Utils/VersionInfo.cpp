#include "Core/Utils/VersionInfo.h"

#include "Core/Utils/Path.h"
#include "Core/Version.h"
#include "Platform/Format.h"
#include "Platform/Text.h"

namespace Brantex {
namespace {

// The file ends before what it promises.
struct ETruncated : Exception {
  using Exception::Exception;
};

// Little-endian numbers at a place in some bytes.
uint32_t Number(std::string_view bytes, size_t at, size_t size) {
  if (at > bytes.size() || bytes.size() - at < size) throw ETruncated("The version block is damaged");
  uint32_t value = 0;
  for (size_t i = size; i-- > 0;) value = value << 8 | static_cast<unsigned char>(bytes[at + i]);
  return value;
}
uint32_t Word(std::string_view bytes, size_t at) { return Number(bytes, at, 2); }
uint32_t Long(std::string_view bytes, size_t at) { return Number(bytes, at, 4); }

// ---- The program file: only its headers and the one resource are read ------------------------------------------------------------------

class TProgramFile {
 public:
  explicit TProgramFile(const std::string& path) {
    std::error_code none;
    if (std::filesystem::is_regular_file(path, none)) FFile.open(path, std::ios::binary);
  }

  // The bytes of the first version resource; empty when there is none.
  std::string VersionResource() {
    if (Read(0, 64).substr(0, 2) != "MZ") return {};
    uint32_t header = Long(Read(0x3C, 4), 0);
    std::string coff = Read(header, 24);
    if (coff.substr(0, 4) != std::string_view("PE\0\0", 4)) return {};
    std::string optional = Read(header + 24, Word(coff, 20));
    uint32_t resources = Long(optional, (Word(optional, 0) == 0x20B ? 112 : 96) + 2 * 8);
    FSections = Read(header + 24 + Word(coff, 20), Word(coff, 6) * 40);
    if (resources == 0) return {};
    constexpr uint32_t kVersionType = 16;
    uint32_t names = Entry(resources, 0, kVersionType);
    if (names == 0) return {};
    uint32_t languages = Entry(resources, names & ~kFolder, {});
    std::string data = Read(Place(resources + Entry(resources, languages & ~kFolder, {})), 8);
    return Read(Place(Long(data, 0)), Long(data, 4));
  }

 private:
  static constexpr uint32_t kFolder = 0x80000000;  // marks what leads to another level

  std::string Read(uint64_t at, uint32_t size) {
    constexpr uint32_t kMost = 1 << 20;  // far above any header or version block
    if (size > kMost) throw ETruncated("The version block is damaged");
    std::string bytes(size, '\0');
    FFile.clear();
    FFile.seekg(std::streamoff(at));
    FFile.read(bytes.data(), size);
    bytes.resize(size_t(FFile.gcount()));
    return bytes;
  }

  // Where in the file stands what the program has at an address.
  uint32_t Place(uint32_t address) const {
    for (size_t at = 0; at + 40 <= FSections.size(); at += 40) {
      uint32_t start = Long(FSections, at + 12), size = std::max(Long(FSections, at + 8), Long(FSections, at + 16));
      if (address >= start && address - start < size) return address - start + Long(FSections, at + 20);
    }
    throw ETruncated("The version block is damaged");
  }

  // What the entry of an id, or the first entry, of one level leads to; 0 when there is none.
  uint32_t Entry(uint32_t resources, uint32_t level, std::optional<uint32_t> id) {
    std::string head = Read(Place(resources + level), 16);
    uint32_t count = Word(head, 12) + Word(head, 14);
    std::string entries = Read(Place(resources + level) + 16, count * 8);
    for (uint32_t i = 0; i < count; ++i) {
      if (!id || Long(entries, i * 8) == *id) return Long(entries, i * 8 + 4);
    }
    return 0;
  }

  std::ifstream FFile;
  std::string FSections;
};

// ---- The version block: named blocks within blocks -------------------------------------------------------------------------------------

size_t Aligned(size_t at) { return (at + 3) & ~size_t(3); }

struct TBlock {
  std::string Name;
  std::string_view Value, Children;  // the children begin at a multiple of four bytes

  std::string AsText() const {
    std::u16string text;
    for (size_t i = 0; i + 1 < Value.size() && Word(Value, i) != 0; i += 2) text += char16_t(Word(Value, i));
    return Text::FromUtf16(text);
  }

  // The block that begins here; `next` is where the one behind it begins.
  static TBlock Read(std::string_view bytes, size_t at, size_t& next) {
    const size_t length = Word(bytes, at), valueLength = Word(bytes, at + 2);
    if (length < 6 || length > bytes.size() - at) throw ETruncated("The version block is damaged");
    const bool isText = Word(bytes, at + 4) == 1;
    const size_t end = at + length;
    std::u16string name;
    size_t pos = at + 6;
    for (; uint32_t c = Word(bytes, pos); pos += 2) name += char16_t(c);
    const size_t value = std::min(Aligned(pos + 2), end);
    const size_t valueEnd = std::min(value + valueLength * (isText ? 2 : 1), end);
    next = Aligned(end);
    return {Text::FromUtf16(name), bytes.substr(value, valueEnd - value),
            bytes.substr(std::min(Aligned(valueEnd), end), end - std::min(Aligned(valueEnd), end))};
  }

  std::optional<TBlock> Child(std::string_view name) const {
    for (size_t at = 0; at + 6 <= Children.size();) {
      TBlock child = Read(Children, at, at);
      if (Text::Same(child.Name, name)) return child;
    }
    return {};
  }
};

std::optional<TBlock> FirstLanguageOf(const TBlock& root) {
  auto languages = root.Child("VarFileInfo");
  auto first = languages ? languages->Child("Translation") : std::nullopt;
  return first && first->Value.size() >= 4 ? first : std::nullopt;
}

// The texts of the first language.
std::optional<TBlock> TextsOf(const TBlock& root) {
  auto first = FirstLanguageOf(root), texts = root.Child("StringFileInfo");
  if (!first || !texts) return {};
  return texts->Child(Format("%.4x%.4x", {int(Word(first->Value, 0)), int(Word(first->Value, 2))}));
}

std::string TextOf(const std::optional<TBlock>& texts, std::string_view name) {
  auto text = texts ? texts->Child(name) : std::nullopt;
  return text ? text->AsText() : std::string();
}

void SetNumbers(TVersionRec& version, const std::array<int, 4>& numbers) {
  std::tie(version.MajorVersion, version.MinorVersion, version.ReleaseVersion, version.BuildVersion) = std::tuple_cat(numbers);
  version.FileVersion = Format("%d.%d.%d.%d", {numbers[0], numbers[1], numbers[2], numbers[3]});
}

// The running program has its version compiled in.
TVersionRec OwnVersion() {
  TVersionRec version;
  version.FullFileName = std::filesystem::read_symlink("/proc/self/exe").string();
  version.FileName = std::filesystem::path(version.FullFileName).filename().string();
  std::array<int, 4> numbers{};
  std::vector<std::string> parts = Text::Split(ProductVersion(), '.');
  for (size_t i = 0; i < parts.size() && i < 4; ++i) numbers[i] = int(TryStrToInt(parts[i]).value_or(0));
  SetNumbers(version, numbers);
  version.ProductName = "Corvane";
  version.ProductVersion = version.FileVersion;
  version.Loaded = true;
  return version;
}

void ReadFixedPart(const TBlock& root, TVersionRec& version) {
  std::array<int, 4> numbers{};
  for (size_t i = 0; i < 4; ++i) numbers[i] = int(Word(root.Value, 8 + i / 2 * 4 + (i % 2 ? 0 : 2)));
  SetNumbers(version, numbers);
  version.Signature = Format("%.8x", {int64_t(Long(root.Value, 0))});
}

}  // namespace

TVersionRec TVersionInfo::GetVersion(std::string_view fileName, const std::function<void(const std::string&)>& report) {
  if (fileName.empty()) return OwnVersion();
  TVersionRec version;
  auto tell = [&](const char* problem) {
    if (report) report(problem);
  };
  std::string bytes;
  try {
    bytes = TProgramFile(TPathUtils::Native(fileName)).VersionResource();
  } catch (const ETruncated&) {
    // As good as none.
  }
  if (bytes.empty()) return tell("Version Information block not in file"), version;
  version.FullFileName = fileName;
  version.FileName = std::filesystem::path(TPathUtils::Native(fileName)).filename().string();
  try {
    size_t end;
    const TBlock root = TBlock::Read(bytes, 0, end);
    if (root.Value.size() < 52) tell("Can't read fixed file information (VerQueryValue returned false)");
    else ReadFixedPart(root, version);
    if (const auto first = FirstLanguageOf(root)) version.Language = int(Word(first->Value, 0));
    auto texts = TextsOf(root);
    for (auto& [name, field] :
         {std::pair("FileDescription", &TVersionRec::FileDescription), std::pair("InternalName", &TVersionRec::InternalName),
          std::pair("LegalCopyright", &TVersionRec::LegalCopyright), std::pair("LegalTradeMarks", &TVersionRec::LegalTrademarks),
          std::pair("OriginalFilename", &TVersionRec::OriginalFilename), std::pair("ProductName", &TVersionRec::ProductName),
          std::pair("ProductVersion", &TVersionRec::ProductVersion), std::pair("Comments", &TVersionRec::Comments),
          std::pair("CompanyName", &TVersionRec::CompanyName)}) {
      version.*field = TextOf(texts, name);
    }
    version.Loaded = true;
  } catch (const ETruncated& e) {
    tell(e.what());
  }
  return version;
}

std::string TVersionInfo::GetCustomValue(std::string_view fileName, std::string_view name) {
  if (fileName.empty()) return {};
  try {
    std::string bytes = TProgramFile(TPathUtils::Native(fileName)).VersionResource();
    size_t end;
    return bytes.empty() ? bytes : TextOf(TextsOf(TBlock::Read(bytes, 0, end)), name);
  } catch (const ETruncated&) {
    return {};
  }
}

}  // namespace Brantex
