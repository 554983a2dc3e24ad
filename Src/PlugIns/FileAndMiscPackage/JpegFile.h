#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "PlugIns/FileAndMiscPackage/Image.h"

// What libjpeg does for us. All raise EImageError with its message.
namespace Brantex::ImageFile {

TImage DecodeJpeg(std::string_view bytes);
std::string EncodeJpeg(const TImage& image);

// What the camera wrote beside the picture; empty when there is nothing. Raises for a file that is no JPEG.
std::string ExifOf(std::string_view jpeg);
int GetOrientation(std::string_view exif);          // 1 to 8 as TOrientation; 0 when it doesn't say
void SetOrientation(std::string& exif, int value);  // nothing where there was none
void DropPreview(std::string& exif);                // which shows the picture as it was before a turn

// A JPEG file turned without a loss: the picture is not compressed anew, and all that the file says beside it stays but for the given EXIF
// part. A strip at the right or lower edge that is no whole block can't become the left or upper one and is cut off.
std::string TurnJpeg(std::string_view jpeg, TOrientation orientation, std::string_view exif);

// The picture in a few colours, for formats that have no more.
struct TPalettePicture {
  std::vector<TPixel> Colours;
  std::vector<uint8_t> Pixels;  // by rows
};
TPalettePicture ToPalette(const TImage& image, int colours);

}  // namespace Brantex::ImageFile
