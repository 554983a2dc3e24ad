#include "PlugIns/FileAndMiscPackage/JpegFile.h"

#include "Platform/Module.h"
#include "PlugIns/FileAndMiscPackage/Pictures/Module.h"

namespace Brantex::ImageFile {

TImage DecodeJpeg(std::string_view bytes) { return Module<TPicturesModule>().DecodeJpeg(bytes); }
std::string EncodeJpeg(const TImage& image) { return Module<TPicturesModule>().EncodeJpeg(image); }
std::string ExifOf(std::string_view jpeg) { return Module<TPicturesModule>().ExifOf(jpeg); }
std::string TurnJpeg(std::string_view jpeg, TOrientation orientation, std::string_view exif) {
  return Module<TPicturesModule>().TurnJpeg(jpeg, orientation, exif);
}
TPalettePicture ToPalette(const TImage& image, int colours) { return Module<TPicturesModule>().ToPalette(image, colours); }

// ---- The EXIF part: a directory of entries, all numbers in the order of bytes that its first two letters tell --------------------------

namespace {

constexpr std::string_view kExifStart("Exif\0\0", 6);

bool IsBigEndian(std::string_view exif) { return exif.substr(kExifStart.size(), 2) == "MM"; }

uint32_t Number(std::string_view exif, size_t at, size_t size) {
  uint32_t value = 0;
  for (size_t i = 0; i < size && at + size <= exif.size(); ++i)
    value = value << 8 | uint8_t(exif[IsBigEndian(exif) ? at + i : at + size - 1 - i]);
  return value;
}

size_t DirectoryOf(std::string_view exif) { return kExifStart.size() + Number(exif, kExifStart.size() + 4, 4); }

// Where the value of the orientation stands; npos when there is none.
size_t FindOrientation(std::string_view exif) {
  constexpr uint32_t kOrientation = 0x112;
  if (!exif.starts_with(kExifStart)) return exif.npos;
  const size_t directory = DirectoryOf(exif);
  for (size_t i = 0, count = Number(exif, directory, 2); i < count; ++i) {
    const size_t entry = directory + 2 + i * 12;
    if (entry + 12 <= exif.size() && Number(exif, entry, 2) == kOrientation) return entry + 8;
  }
  return exif.npos;
}

}  // namespace

int GetOrientation(std::string_view exif) {
  const size_t at = FindOrientation(exif);
  return at == exif.npos ? 0 : int(Number(exif, at, 2));
}

void SetOrientation(std::string& exif, int value) {
  const size_t at = FindOrientation(exif);
  if (at == exif.npos) return;
  exif[at + (IsBigEndian(exif) ? 1 : 0)] = char(value);
  exif[at + (IsBigEndian(exif) ? 0 : 1)] = 0;
}

void DropPreview(std::string& exif) {
  if (!exif.starts_with(kExifStart)) return;
  const size_t directory = DirectoryOf(exif), next = directory + 2 + Number(exif, directory, 2) * 12;  // leads to that of the preview
  if (next + 4 <= exif.size()) exif.replace(next, 4, 4, '\0');
}

}  // namespace Brantex::ImageFile
