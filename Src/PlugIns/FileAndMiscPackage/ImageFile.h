#pragma once
#include <string_view>

#include "PlugIns/FileAndMiscPackage/Image.h"

// Pictures as the bytes of files. All but PDF files are read, told by their content; of TIFF files those with one byte for each colour.
namespace Brantex::ImageFile {

enum class TFormat { GIF, JPEG, BMP, PNG, PDF, TIFF };
TFormat FormatOfName(std::string_view fileName);  // by its extension; raises EImageError

// All raise EImageError, with the library's own words where it has some.
TImage Decode(std::string_view bytes);
std::string Encode(const TImage& image, TFormat format);  // where a format knows no transparency, the ground is white

}  // namespace Brantex::ImageFile
