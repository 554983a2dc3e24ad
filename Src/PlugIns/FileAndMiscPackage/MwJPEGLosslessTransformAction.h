#pragma once
#include "PlugIns/FileAndMiscPackage/MwImageAction.h"

namespace Brantex {

enum TJpegTransform { jptExifAuto, jptHorizFlip, jptVertFlip, jptTranspose, jptTransverse, jptRotate90, jptRotate180, jptRotate270 };
CORVANE_ENUM(TJpegTransform, "jptExifAuto", "jptHorizFlip", "jptVertFlip", "jptTranspose", "jptTransverse", "jptRotate90", "jptRotate180",
             "jptRotate270")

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
