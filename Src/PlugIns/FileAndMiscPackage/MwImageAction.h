#pragma once
#include "Core/Actions/FileSpec.h"
#include "Core/BuiltInActions/FileSets/FileSetBaseAction.h"
#include "PlugIns/FileAndMiscPackage/Image.h"

namespace Brantex {

enum TInputImage { SingleImage, UseFileSet };
CORVANE_ENUM(TInputImage, "SingleImage: The image in inputfilename", "UseFileSet: The file set in inputfileset")
enum TOutputLocation { EditInputImages, ToNewDir, ToNewFilename };
CORVANE_ENUM(TOutputLocation, "EditInputImages: Edit input files", "ToNewDir: Into the folder in outputdir",
             "ToNewFilename: Into the file in outputfilename")
enum TOutputFormat { ofNoChange, ofGIF, ofJPG, ofBMP, ofPNG, ofPDF, ofTIF };
CORVANE_ENUM(TOutputFormat, "ofNoChange: Same as input image file", "ofGIF: Graphics Interchange Format (GIF)", "ofJPG: Jpeg (JPG)",
             "ofBMP: Bitmap (BMP)", "ofPNG: Portable Network Graphics (PNG)", "ofPDF: Portable Document Format (PDF)",
             "ofTIF: Tagged Image File Format (TIFF)")
enum TImageResize { NoResize, PixelResize, PercentageResize };
CORVANE_ENUM(TImageResize, "NoResize: No resize", "PixelResize: To resizepixelwidth and resizepixelheight",
             "PercentageResize: To resizepercent")
enum TResizeWhen { ResizeAlways, ResizeWhenTooBig, ResizeWhenTooSmall };
CORVANE_ENUM(TResizeWhen, "ResizeAlways: always", "ResizeWhenTooBig: image is too big", "ResizeWhenTooSmall: image is too small")
enum TRotateType { NoRotate, Rotate90, Rotate180, Rotate270, FreeRotate, AutoRotate };
CORVANE_ENUM(TRotateType, "NoRotate: No rotation", "Rotate90: Rotate 90 deg clockwise", "Rotate180: Rotate 180 deg clockwise",
             "Rotate270: Rotate 270 deg clockwise", "FreeRotate: By the angle in customrotate",
             "AutoRotate: Auto rotate JPG based on EXIF orientation")

// Base of what makes new pictures of one file or of each file of a file set, in their places or elsewhere. The first that fails ends the
// action.
class TImageFilesAction : public TMwAction, public ITakesFileSets {
 public:
  CORVANE_CLASS(TImageFilesAction)
  std::vector<std::string> GetTakenSets() override;
  bool Execute() override;
  bool Validate(TMwActionValidationError& error) override;

  TInputImage InputImage = SingleImage;
  TFileName InputFilename;
  TFileSetName InputFileset;
  TOutputLocation OutputLocation = EditInputImages;
  TFolderName OutputDir;
  TFileName OutputFilename;
  bool OutputPreserveDirs = false;  // keeps the folders below the base directory of the file set
  bool FailIfFileExistsInDir = false;

 protected:
  virtual bool ProcessImage(const std::string& file, const std::string& baseDir) = 0;
  virtual bool LogsFileSet() const { return true; }
  // Where the new picture goes; its folder is there. Raises EFailAction when it can't be made.
  std::string TargetOf(const std::string& file, const std::string& baseDir) const;
  // Raises when this run has written another image there: two files of one name.
  TChangedEntry TakeTarget(const std::string& target, const std::string& file);
  bool FailsOnExisting() const { return FailIfFileExistsInDir && OutputLocation == ToNewDir; }

 private:
  bool ProcessFileSet();
  // By all tries of this run: what it has made of which file, and the files of the set that are finished.
  std::map<std::string, std::string> FWritten;
  std::set<std::string> FDone;
  TFileSpec FOutput;  // the expanded folder or file name of this run
};

class TMwImagesAction : public TImageFilesAction {
 public:
  CORVANE_CLASS(TMwImagesAction)
  TMwImagesAction();
  std::string GetFormattedDescription() override { return MakeDescription("%"); }
  std::string GetLogTitleExpression(const std::string& title) override;

  TOutputFormat OutputFormat = ofNoChange;
  TImageResize ResizeImage = NoResize;
  TResizeWhen ResizeWhen = ResizeAlways;  // for a size in pixels
  int ResizePixelWidth = 640, ResizePixelHeight = 480, ResizePercent = 100;
  TResampleFilter ResizeAlgorithm = rfBilinear;
  bool MaintainAspectRatio = true;  // the height follows from the width
  TRotateType RotateImage = NoRotate;
  int CustomRotate = 0;  // degrees clockwise
  bool MirrorImage = false, FlipImage = false;
  bool DetailedOutput = false;

 protected:
  bool ProcessImage(const std::string& file, const std::string& baseDir) override;
  bool LogsFileSet() const override { return DetailedOutput; }

 private:
  std::string MakeDescription(const char* percentSign) const;
  void Detail(const std::string& text);
  bool Rotate(TImage& image, bool isUpright);  // whether it had to be turned
  bool RotateByExif(TImage& image);
  void Resize(TImage& image);
  bool IsResized(const TImage& image);
  std::string WithExtension(const std::string& file, const std::string& extension) const;
  void Save(const TImage& image, const std::string& file, const std::string& target, bool isChanged);
};

}  // namespace Brantex
