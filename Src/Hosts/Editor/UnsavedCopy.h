#pragma once
#include <QLockFile>
#include <memory>
#include <optional>
#include <string>
#include <thread>

namespace Brantex {

// What an editor has not saved yet, beside its settings: when it is killed, the next one finds it there.
class TUnsavedCopy {
 public:
  ~TUnsavedCopy() { Forget(); }
  void Keep(const std::string& fileName, int64_t fileTime, const std::string& text);  // a new project has no file name
  void Finish() {                                                   // until it is written
    if (FWriter.joinable()) FWriter.join();
  }
  void Forget();

  struct TLeft {
    QString Path;
    std::string FileName, Text;
    int64_t FileTime = 0;  // when it was opened; 0: not known
  };
  static std::optional<TLeft> Find(const std::string& fileName);  // of an editor that is gone; an empty name: any project
  static void Remove(const TLeft& left);

 private:
  QString FPath;
  std::unique_ptr<QLockFile> FLock;  // says that its editor is still there
  std::thread FWriter;               // nobody waits for the disc while he types
};

}  // namespace Brantex
