#pragma once
#include "PlugIns/CDBurner2/DiscTexts.h"
#include "PlugIns/CDBurner2/ImageContent.h"
#include "PlugIns/CDBurner2/Xorriso.h"

namespace Brantex {

class TDisc;
class TMwCDBurnerBaseAction;

// The file system of an image: what is in it, in which forms. It is made anew each time that it is written, so it needs no room before
// that.
//
// The program xorriso makes ISO 9660 with Joliet. UDF comes from genisoimage, which always adds ISO 9660.
class TMediaFileSystem {
 public:
  struct TOptions {
    std::string VolumeName, BootImageFile;
    bool Joliet = true, UDF = false, PreserveFileDateTime = false;
  };
  TMediaFileSystem(TMwCDBurnerBaseAction& action, TImageContent content, TOptions options)
      : FAction(action), FContent(std::move(content)), FOptions(std::move(options)) {}

  static constexpr int64_t kBlockSize = 2048;
  const TImageContent& GetContent() const { return FContent; }
  // 0 when it can't be made; the log says why. With a disc the image is counted as a session behind those that are on it.
  int64_t CountBlocks(const TDisc* disc = nullptr);
  // Writes the image to an open file and nothing else. False when it isn't whole; the log says why.
  bool Write(int file);
  // The commands that add it to what was chosen to write on. On a disc further sessions may follow.
  void AddTo(TXorriso& xorriso, bool isDisc, bool keepsSessions = false) const;

 private:
  int64_t RunUDFWriter(const std::vector<std::string>& target);
  void ChooseNamesForUDF();
  std::string PlaceInUDF(const std::string& place) const;
  void CheckFolders(const TXorriso& xorriso) const;
  void AddBootImage(TXorriso& xorriso) const;

  TMwCDBurnerBaseAction& FAction;
  const TImageContent FContent;
  const TOptions FOptions;
  std::map<std::string, std::string> FChangedNames;  // of UDF, by the place
};

// The percentage in a line of the burning program; -1 when it has none.
int PercentIn(const std::string& progress);

}  // namespace Brantex
