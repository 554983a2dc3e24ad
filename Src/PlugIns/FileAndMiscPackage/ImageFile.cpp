#include "PlugIns/FileAndMiscPackage/ImageFile.h"

#include <png.h>

#include "Platform/Format.h"
#include "PlugIns/FileAndMiscPackage/JpegFile.h"

namespace Brantex::ImageFile {
namespace {

// Numbers in the order of bytes that a format wants.
void AddLittle(std::string& out, uint32_t value, int bytes) {
  for (int i = 0; i < bytes; ++i) out += char(value >> 8 * i);
}

uint8_t OnWhite(uint8_t colour, uint8_t alpha) { return uint8_t((colour * alpha + 255 * (255 - alpha)) / 255); }

bool HasTransparency(const TImage& image) {
  for (int y = 0; y < image.Height(); ++y) {
    if (std::any_of(image.Row(y), image.Row(y) + image.Width(), [](const TPixel& p) { return p.Alpha != 255; })) return true;
  }
  return false;
}

// ---- PNG -------------------------------------------------------------------------------------------------------------------------------

struct TPng : png_image {
  TPng() : png_image{} { version = PNG_IMAGE_VERSION; }
  ~TPng() { png_image_free(this); }
  void Check(int result) {
    if (!result) throw EImageError(message);
  }
};

TImage DecodePng(std::string_view bytes) {
  TPng png;
  png.Check(png_image_begin_read_from_memory(&png, bytes.data(), bytes.size()));
  png.format = PNG_FORMAT_RGBA;
  TImage image(int(std::min<uint32_t>(png.width, INT32_MAX)), int(std::min<uint32_t>(png.height, INT32_MAX)));
  png.Check(png_image_finish_read(&png, nullptr, image.Row(0), 0, nullptr));
  return image;
}

std::string EncodePng(const TImage& image) {
  TPng png;
  png.width = uint32_t(image.Width());
  png.height = uint32_t(image.Height());
  png.format = PNG_FORMAT_RGBA;
  std::string bytes(PNG_IMAGE_PNG_SIZE_MAX(png), '\0');
  png_alloc_size_t size = bytes.size();
  png.Check(png_image_write_to_memory(&png, bytes.data(), &size, 0, image.Row(0), 0, nullptr));
  bytes.resize(size);
  return bytes;
}

// ---- BMP: rows from below, each a multiple of four bytes -------------------------------------------------------------------------------

std::string EncodeBmp(const TImage& image) {
  const size_t stride = (size_t(image.Width()) * 3 + 3) / 4 * 4, size = stride * size_t(image.Height());
  std::string out = "BM";
  for (uint32_t value : {uint32_t(54 + size), 0u, 54u, 40u, uint32_t(image.Width()), uint32_t(image.Height())}) AddLittle(out, value, 4);
  AddLittle(out, 1, 2);
  AddLittle(out, 24, 2);
  for (uint32_t value : {0u, uint32_t(size), 2835u, 2835u, 0u, 0u}) AddLittle(out, value, 4);
  for (int y = image.Height() - 1; y >= 0; --y) {
    const size_t end = out.size() + stride;
    for (int x = 0; x < image.Width(); ++x) {
      const TPixel& p = image.Row(y)[x];
      for (uint8_t colour : {p.Blue, p.Green, p.Red}) out += char(OnWhite(colour, p.Alpha));
    }
    out.resize(end);
  }
  return out;
}

// ---- TIFF: the plain pixels and a table that describes them ----------------------------------------------------------------------------

std::string EncodeTiff(const TImage& image) {
  const bool hasAlpha = HasTransparency(image);
  const uint32_t samples = hasAlpha ? 4 : 3, size = uint32_t(image.Width()) * uint32_t(image.Height()) * samples;
  std::string out = "II*";
  out += '\0';
  AddLittle(out, 8 + size + size % 2, 4);  // where the table is
  for (int y = 0; y < image.Height(); ++y) {
    for (int x = 0; x < image.Width(); ++x) {
      const TPixel& p = image.Row(y)[x];
      out.append({char(p.Red), char(p.Green), char(p.Blue)});
      if (hasAlpha) out += char(p.Alpha);
    }
  }
  out.resize(out.size() + size % 2);
  constexpr uint32_t kShort = 3, kLong = 4;
  struct TTag {
    uint32_t Number, Type, Count, Value;
  };
  std::vector<TTag> tags = {{256, kLong, 1, uint32_t(image.Width())},
                            {257, kLong, 1, uint32_t(image.Height())},
                            {258, kShort, samples, 0},
                            {259, kShort, 1, 1},
                            {262, kShort, 1, 2},
                            {273, kLong, 1, 8},
                            {277, kShort, 1, samples},
                            {278, kLong, 1, uint32_t(image.Height())},
                            {279, kLong, 1, size}};
  if (hasAlpha) tags.push_back({338, kShort, 1, 2});
  tags[2].Value = uint32_t(out.size() + 2 + tags.size() * 12 + 4);  // the bits of each sample stand behind the table
  AddLittle(out, uint32_t(tags.size()), 2);
  for (const TTag& tag : tags) {
    AddLittle(out, tag.Number, 2);
    AddLittle(out, tag.Type, 2);
    AddLittle(out, tag.Count, 4);
    AddLittle(out, tag.Value, 4);
  }
  AddLittle(out, 0, 4);
  for (uint32_t i = 0; i < samples; ++i) AddLittle(out, 8, 2);
  return out;
}

// ---- PDF: one page of the picture's size, which holds it as a JPEG file ----------------------------------------------------------------

std::string EncodePdf(const TImage& image) {
  const std::string jpeg = EncodeJpeg(image), width = std::to_string(image.Width()), height = std::to_string(image.Height());
  const std::string content = "q " + width + " 0 0 " + height + " 0 0 cm /I Do Q";
  const auto stream = [](const std::string& entries, const std::string& data) {
    return "<<" + entries + "/Length " + std::to_string(data.size()) + ">>\nstream\n" + data + "\nendstream";
  };
  const std::string objects[] = {
      "<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
      "<</Type/Page/Parent 2 0 R/MediaBox[0 0 " + width + " " + height + "]/Contents 4 0 R/Resources<</XObject<</I 5 0 R>>>>>>",
      stream("", content),
      stream(
          "/Type/XObject/Subtype/Image/Width " + width + "/Height " + height + "/ColorSpace/DeviceRGB/BitsPerComponent 8/Filter/DCTDecode",
          jpeg)};
  std::string out = "%PDF-1.4\n%\xE2\xE3\xCF\xD3\n", places;
  for (size_t i = 0; i < std::size(objects); ++i) {
    places += Format("%.10d 00000 n \n", {int64_t(out.size())});
    out += std::to_string(i + 1) + " 0 obj\n" + objects[i] + "\nendobj\n";
  }
  const std::string count = std::to_string(std::size(objects) + 1), table = std::to_string(out.size());
  return out + "xref\n0 " + count + "\n0000000000 65535 f \n" + places + "trailer\n<</Size " + count + "/Root 1 0 R>>\nstartxref\n" +
         table + "\n%%EOF\n";
}

// ---- GIF -------------------------------------------------------------------------------------------------------------------------------

// Codes of growing width, for the longest rows of pixels that came before.
class TGifCodes {
 public:
  std::string Compress(const std::vector<uint8_t>& pixels) {
    Clear();
    int current = pixels[0];
    for (size_t i = 1; i < pixels.size(); ++i) {
      const uint32_t key = uint32_t(current) << 8 | pixels[i];
      auto [known, isNew] = FCodes.try_emplace(key, FNext);
      if (!isNew) {
        current = known->second;
        continue;
      }
      Add(current);
      if (FNext == 4095)
        Clear();
      else if (FNext++ == 1 << FWidth)
        ++FWidth;
      current = pixels[i];
    }
    Add(current);
    if (FNext == 1 << FWidth) ++FWidth;  // the reader counts the code that could follow
    Add(kEnd);
    if (FBits) FOut += char(FBuffer);
    return std::move(FOut);
  }

 private:
  static constexpr int kClear = 256, kEnd = 257;
  void Clear() {
    Add(kClear);
    FCodes.clear();
    FNext = kEnd + 1;
    FWidth = 9;
  }
  void Add(int code) {
    FBuffer |= uint32_t(code) << FBits;
    for (FBits += FWidth; FBits >= 8; FBits -= 8, FBuffer >>= 8) FOut += char(FBuffer);
  }
  std::unordered_map<uint32_t, int> FCodes;
  int FNext = 0, FWidth = 9, FBits = 0;
  uint32_t FBuffer = 0;
  std::string FOut;
};

std::string EncodeGif(const TImage& image) {
  constexpr uint8_t kTransparent = 255;
  TPalettePicture picture = ToPalette(image, kTransparent);
  picture.Colours.resize(256);
  bool hasAlpha = false;
  for (int y = 0; y < image.Height(); ++y) {
    for (int x = 0; x < image.Width(); ++x) {
      if (image.Row(y)[x].Alpha >= 128) continue;
      picture.Pixels[size_t(y) * size_t(image.Width()) + size_t(x)] = kTransparent;
      hasAlpha = true;
    }
  }
  std::string out = "GIF89a";
  AddLittle(out, uint32_t(image.Width()), 2);
  AddLittle(out, uint32_t(image.Height()), 2);
  out.append("\xF7\0\0", 3);
  for (const TPixel& colour : picture.Colours) out.append({char(colour.Red), char(colour.Green), char(colour.Blue)});
  if (hasAlpha) out.append("\x21\xF9\x04\x01\0\0\xFF\0", 8);
  out.append("\x2C\0\0\0\0", 5);
  AddLittle(out, uint32_t(image.Width()), 2);
  AddLittle(out, uint32_t(image.Height()), 2);
  out.append("\0\x08", 2);
  const std::string codes = TGifCodes().Compress(picture.Pixels);
  for (size_t at = 0; at < codes.size(); at += 255) {
    const std::string block = codes.substr(at, 255);
    out += char(block.size());
    out += block;
  }
  return out.append("\0;", 2);
}

}  // namespace

// ---- All -------------------------------------------------------------------------------------------------------------------------------

TFormat FormatOfName(std::string_view fileName) {
  static constexpr std::pair<const char*, TFormat> kExtensions[] = {
      {".gif", TFormat::GIF}, {".jpg", TFormat::JPEG}, {".jpeg", TFormat::JPEG}, {".bmp", TFormat::BMP},
      {".png", TFormat::PNG}, {".pdf", TFormat::PDF},  {".tif", TFormat::TIFF},  {".tiff", TFormat::TIFF}};
  for (const auto& [extension, format] : kExtensions) {
    if (Text::EndsWith(fileName, extension)) return format;
  }
  throw EImageError("No format of pictures is known by the extension of this name");
}

TImage Decode(std::string_view bytes) {
  if (bytes.starts_with("\xFF\xD8")) return DecodeJpeg(bytes);
  if (bytes.starts_with("\x89PNG")) return DecodePng(bytes);
  throw EImageError("This is neither a JPEG nor a PNG file");
}

std::string Encode(const TImage& image, TFormat format) {
  switch (format) {
    case TFormat::GIF: return EncodeGif(image);
    case TFormat::JPEG: return EncodeJpeg(image);
    case TFormat::BMP: return EncodeBmp(image);
    case TFormat::PNG: return EncodePng(image);
    case TFormat::PDF: return EncodePdf(image);
    case TFormat::TIFF: return EncodeTiff(image);
  }
  return {};
}

}  // namespace Brantex::ImageFile
