#pragma once
#include "PlugIns/FileAndMiscPackage/JpegFile.h"

namespace Brantex::ImageFile {

// What calls libpng and libjpeg.
struct TPicturesModule {
  static constexpr const char* kName = "Pictures";
  TImage (*DecodePng)(std::string_view bytes);
  std::string (*EncodePng)(const TImage& image);
  decltype(&ImageFile::DecodeJpeg) DecodeJpeg;
  decltype(&ImageFile::EncodeJpeg) EncodeJpeg;
  decltype(&ImageFile::ExifOf) ExifOf;
  decltype(&ImageFile::TurnJpeg) TurnJpeg;
  decltype(&ImageFile::ToPalette) ToPalette;
};

}  // namespace Brantex::ImageFile
