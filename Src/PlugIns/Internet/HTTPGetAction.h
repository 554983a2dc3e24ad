#pragma once
#include "Core/Actions/FileSpec.h"
#include "Platform/Http.h"
#include "PlugIns/Internet/ServerAction.h"

namespace Brantex {

enum TDownloadTo { dCheckExists, dSaveToFile, dSaveToMwVariable };
CORVANE_ENUM(TDownloadTo, "dCheckExists: Just check that file exists", "dSaveToFile: Save to File", "dSaveToMwVariable: Save to variable")

enum TAllowedTlsVersion { tlsV1, tlsV1_1, tlsV1_2 };
CORVANE_ENUM(TAllowedTlsVersion, "tlsV1", "tlsV1_1", "tlsV1_2")

// Fetches what stands at an address: to see whether it is there, into a file or into a variable. Only a whole download replaces a file.
class TMwInetHTTPGetAction : public TServerAction, public IMwTimeoutAction {
 public:
  CORVANE_CLASS(TMwInetHTTPGetAction)
  bool Execute() override;
  bool Validate(TMwActionValidationError& error) override;
  std::vector<std::string> GetDoubts() const override;
  std::string GetFormattedDescription() override;
  std::string GetLogTitleExpression(const std::string& title) override;
  bool GetCanTimeout() override { return true; }
  bool GetEnableTimeout() override { return EnableTimeout; }
  void SetEnableTimeout(bool value) override { EnableTimeout = value; }
  uint32_t GetTimeoutLength() override { return TimeoutLength; }
  void SetTimeoutLength(uint32_t value) override { TimeoutLength = value; }
  int GetResponseCode() const { return FResponseCode; }

  std::string URL;
  int Port = 80;  // in place of one in the URL
  std::string Username;
  TSecretText Cookie;
  TSaid<TDownloadTo> DownloadTo = dCheckExists;
  TFileName DownloadToFile;  // the folder with UseServerFileName
  TVariableName DownloadToVar, SaveFileNameToVariable;
  bool OverwriteFile = false, UseServerFileName = false;
  bool UnblockDownloadedFile = false;  // of a mark that only other file systems have
  bool AcceptRedirects = false;
  TSet<TAllowedTlsVersion> AllowedTLSVersions{tlsV1, tlsV1_1, tlsV1_2};
  bool UseProxy = false;
  std::string ProxyServer;
  int ProxyPort = 80;
  std::string ProxyUsername;
  TSecretText ProxyCookie;
  bool EnableTimeout = false;
  uint32_t TimeoutLength = 2;  // minutes
  bool VerboseLogging = false;
  std::string UserAgent = kUserAgent;

 private:
  static constexpr const char* kUserAgent =
      "Mozilla/5.0 (Windows NT 10.0; Win64; x64) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/102.0.0.0 Safari/537.36";

  bool IsExpression(const std::string& text);
  std::string GetExpression();
  bool ReadAddress(THttpCall& call);
  bool ReadLogin(THttpCall& call);
  std::string WhyUnsaved() const;
  bool ReadTarget();
  bool ReadProxy(THttpCall& call);
  void SetConnection(THttpCall& call);
  void CheckVariable(const std::string& name);
  void CheckOverwriting(const std::string& file);
  void ResolveFileName(THttpSession& session, THttpCall call);
  void Download(THttpSession& session, const THttpCall& call);
  void DownloadFile(THttpSession& session, const THttpCall& call);
  THttpAnswer Send(THttpSession& session, THttpCall call, const THttpSession::TReceiver& receive);

  TFileSpec FFile;
  std::string FShownAddress;           // who only hears of a failure needs it
  std::string FTarget, FNameVariable;  // of this run: a file or a variable, and the variable that is told the file's name
  int FResponseCode = 0;
  std::chrono::steady_clock::time_point FStarted;
};

}  // namespace Brantex
