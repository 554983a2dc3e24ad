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
  std::string GetActionName() const override { return "JPEG Lossless Transform"; }
  std::string GetActionKeywords() const override { return "JPG Rotate EXIF"; }
  std::string GetFormattedDescription() override { return GetActionName() + " [ " + InputFilename + " ]"; }
  std::string GetQuickHelpFilename() override { return "Plugins\\JPEGLosslessTransform.html"; }
  int GetHelpTopicID() override { return 6760; }

  TJpegTransform Transform = jptExifAuto;

 protected:
  bool ProcessImage(const std::string& file, const std::string& baseDir) override;
};

}  // namespace Brantex
