#pragma once
#include <atomic>

#include "PlugIns/DotNetFrameWork/ToolOptionsAction.h"

namespace Brantex {

// Base of the actions that run the strong name tool.
class TSNBaseAction : public TMwDotNetAction {
 public:
  CORVANE_CLASS(TSNBaseAction)
  TMwDotNetToolType GetDotNetToolType() override { return TMwDotNetToolType::ttSDK; }
  std::string GetDotNetTool() override { return "sn.exe"; }

 protected:
  std::string GetStartingDir(const std::string& exe) override { return FFolder = TMwDotNetAction::GetStartingDir(exe); }
  std::string WholePath(const std::string& file);  // of a file as the tool sees it

 private:
  std::string FFolder;  // in which the tool runs
};

class TSNGenerateKeyPair : public TSNBaseAction {
 public:
  CORVANE_CLASS(TSNGenerateKeyPair)
  bool Validate(TMwActionValidationError& error) override;
  void AfterExecute(bool result) override;

  TFileName OutputFile;

 protected:
  bool GetCommandLine(TCommandLine& builder) override;
  void BeforeExecute(TCommandLine& builder) override;

 private:
  std::string FNewFile;  // that this run has made
};

class TSNVerifyAssembly : public TSNBaseAction {
 public:
  CORVANE_CLASS(TSNVerifyAssembly)
  bool Validate(TMwActionValidationError& error) override;

  TFileName Assembly;
  bool Force = false;
  bool FailIfValid = false;

 protected:
  bool GetCommandLine(TCommandLine& builder) override;
  void OnStdOutData(TMwProcess& process, const std::string& text) override;
  void OnStdErrData(TMwProcess& process, const std::string& text) override;
  bool InterpretResult(int exitCode) override;

 private:
  void LookAt(const std::string& output);
  std::string FAssembly;  // as the tool gets it
  std::atomic<bool> FHasAnswer = false;
};

class TSNInstallKeyPair : public TSNBaseAction {
 public:
  CORVANE_CLASS(TSNInstallKeyPair)
  bool Validate(TMwActionValidationError& error) override;

  TFileName KeyFile;
  std::string ContainerFile;  // the container's name

 protected:
  bool GetCommandLine(TCommandLine& builder) override;
};

enum class TSNExtractFromType { extractFromKeyFile, extractFromAssembly, extractFromContainer };
CORVANE_ENUM(TSNExtractFromType, "extractFromKeyFile", "extractFromAssembly", "extractFromContainer")
enum class TSNExtractToType { extractToKeyFile, extractToCSV, extractToClipboard };
CORVANE_ENUM(TSNExtractToType, "extractToKeyFile", "extractToCSV", "extractToClipboard")

class TSNExtractPublicKey : public TSNBaseAction {
 public:
  CORVANE_CLASS(TSNExtractPublicKey)
  bool Validate(TMwActionValidationError& error) override;

  TFileName FromKeyFile, FromAssembly;
  std::string FromContainer;
  TFileName ToKeyFile, ToCSV;
  TSNExtractFromType ExtractFromType = TSNExtractFromType::extractFromKeyFile;
  TSNExtractToType ExtractToType = TSNExtractToType::extractToKeyFile;

 protected:
  bool GetCommandLine(TCommandLine& builder) override;
};

class TSNResignAssembly : public TSNBaseAction {
 public:
  CORVANE_CLASS(TSNResignAssembly)
  bool Validate(TMwActionValidationError& error) override;

  TFileName Assembly, KeyFile;
  std::string Container;
  bool UseKeyFile = true;

 protected:
  bool GetCommandLine(TCommandLine& builder) override;
};

class TSNGenericSN : public TToolOptionsAction {
 public:
  CORVANE_CLASS(TSNGenericSN)
  bool Validate(TMwActionValidationError& error) override;
  TMwDotNetToolType GetDotNetToolType() override { return TMwDotNetToolType::ttSDK; }
  std::string GetDotNetTool() override { return "sn.exe"; }
};

// Runs the assembly linker.
class TALGenericAL : public TToolOptionsAction {
 public:
  CORVANE_CLASS(TALGenericAL)
  bool Validate(TMwActionValidationError& error) override;
  TMwDotNetToolType GetDotNetToolType() override { return TMwDotNetToolType::ttBoth; }
  std::string GetDotNetTool() override { return "al.exe"; }
};

}  // namespace Brantex
