#pragma once
#include "PlugIns/FileAndMiscPackage/MwImageAction.h"

namespace Brantex {

enum TJpegTransform { jptExifAuto, jptHorizFlip, jptVertFlip, jptTranspose, jptTransverse, jptRotate90, jptRotate180, jptRotate270 };
CORVANE_ENUM(TJpegTransform, "jptExifAuto: Auto rotation based on EXIF information", "jptHorizFlip: Mirror image",
             "jptVertFlip: Flip image", "jptTranspose: Transpose image (across UL-to-LR axis)",
             "jptTransverse: Transverse transpose (across UR-to-LL axis)", "jptRotate90: Rotate 90 deg clockwise",
             "jptRotate180: Rotate 180 deg clockwise", "jptRotate270: Rotate 270 deg clockwise")

// Turns JPEG files without compressing them anew.
class TMwJPEGLosslessTransformAction : public TImageFilesAction {
 public:
  CORVANE_CLASS(TMwJPEGLosslessTransformAction)
  std::string GetFormattedDescription() override { return GetActionName() + " [ " + InputFilename + " ]"; }

  TJpegTransform Transform = jptExifAuto;

 protected:
  bool ProcessImage(const std::string& file, const std::string& baseDir) override;
};

}  // namespace Brantex
