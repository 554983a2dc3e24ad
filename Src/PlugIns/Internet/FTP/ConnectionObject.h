#pragma once
#include <functional>

#include "PlugIns/Internet/FTP/FtpClient.h"
#include "PlugIns/Internet/NamedConnection.h"
#include "Platform/DateTime.h"
#include "Platform/Threads.h"

namespace Brantex {

// A named FTP connection of a project: one login, with its folder, that the steps of a run share. One thread uses it at a time, by the lock
// that the project has for its objects. Failures are exceptions with the server's words.
class TFTPConnectObject : public INamedConnection {
 public:
  static constexpr const char* kCategory = "FTPConnection";

  std::string GetCategory() const override { return kCategory; }
  std::string GetName() const override;
  void SetName(const std::string& name) override;
  void Reset() override { Disconnect(); }
  void SetStopRequested(bool value) override { value ? FStop.Set() : FStop.Reset(); }

  TFtpSettings Settings;  // of the next Connect
  bool LogTls = false;
  bool WasEnded = false;                                   // by the project: it isn't lost
  std::function<void(const std::string& text)> OnMessage;  // what is sent and received

  void Connect(int timeoutSeconds = 0);    // into the login's own folder
  void Reconnect(int timeoutSeconds = 0);  // into the folder of before: the other one may hold other files of the same names
  void Disconnect();
  bool IsConnected() override { return FClient && FClient->IsConnected(); }
  TFtpClient& Client();

  std::string GetRemoteDir() { return Client().CurrentFolder(); }
  void ChangeDir(const std::string& path, const std::string& lost = {});
  void ChangeUpDir();
  void RememberFolder(const std::string& lost = {}) { FFolder = GetRemoteDir(), FLostInFolder = lost; }  // the steps to come work in it
  const std::string& LostInFolder() const { return FLostInFolder; }  // the empty variable that has led there instead of below (LostNameOf)
  // After work in other folders: the next step would hit the wrong files. Raises nothing.
  void ReturnTo(const std::string& path);
  // With all that is in it; links in it are deleted and never entered.
  void DeleteDir(const std::string& path, bool recursive);

  struct TProgress {
    std::function<void(int64_t size)> Begin;  // -1: unknown
    std::function<void(int64_t done)> Work;
    std::function<void()> End;
  };
  TProgress Progress;

  void UploadFile(const std::string& source, const std::string& name, int64_t from = 0, TFtpTransferState* state = nullptr);
  struct TDownload {
    bool Overwrite = false, Resume = false;
    int64_t Size = -1;  // when it is known already
  };
  bool IsFirstPart(const std::string& source, const std::string& target);                         // of the file as it is on the server now
  int64_t DownloadFile(const std::string& source, const std::string& target, TDownload allowed);  // the number of bytes that came

 private:
  void Open(int timeoutSeconds);
  void DeleteContents(const std::string& path, bool isFolder);
  void Log(const std::string& kind, const std::string& text) const;
  int64_t Receive(const std::string& source, const TFtpClient::TTarget& target, int64_t from, int64_t size);

  mutable std::mutex FNameLock;  // of the name, which other threads look for
  std::string FName, FFolder, FLostInFolder;
  TEvent FStop{TEvent::ManualReset};
  std::optional<TFtpClient> FClient;
};

// Both as a server understands them: "/" parts the folders.
std::string JoinRemotePath(const std::string& folder, const std::string& name);

// A file of the current folder, as a command names it: servers take "~" for somebody's home and pass over blanks.
std::string InCurrentFolder(const std::string& name);

}  // namespace Brantex
