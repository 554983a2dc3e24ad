#pragma once
#include <condition_variable>
#include <memory>
#include <mutex>
#include <thread>

#include "Core/Utils/OpenFolder.h"

namespace Brantex::FileOps {

// Copies files from folder to folder, most of them new and small. What comes next is written ahead, by threads that help, under names that
// no list shows; each file appears in its turn.
class TManyCopies {
 public:
  TManyCopies();
  ~TManyCopies();

  // Says what comes next: files with these names. The copies belong to whom the files do when they are to.
  void Expect(std::shared_ptr<const TCopyFolders> folders, std::vector<std::string> names, bool keepsOwner = false);
  bool IsBetween(const std::string& source, const std::string& target) const;  // whether these two folders are meant
  bool IsWritten(const std::string& source) const;                             // the next one: then it was there a moment ago
  // False for a file that was not expected, when something has its name in the target, and when it takes more than to copy a small content:
  // Copy knows what to do then.
  bool CopyNew(const std::string& source, const std::string& target, const TTransfer& transfer);
  bool IsReadOnly() const { return FIsReadOnly; }  // the last copy

 private:
  struct TFile;
  struct TWay;
  void Help(const std::stop_token& stop);

  bool FIsReadOnly = false;
  std::mutex FLock;
  std::condition_variable_any FChanged;
  std::shared_ptr<TWay> FWay;          // changed under the lock, by the user's thread only
  std::vector<std::jthread> FHelpers;  // last, since they use the others
};

}  // namespace Brantex::FileOps
