#pragma once
#include "PlugIns/DotNetTools/Compilers/MwDotNetManagedCompilerAction.h"

namespace Brantex {

// ---- VB.NET ----------------------------------------------------------------------------------------------------------------------------

enum class TVBDotNetOptionCompare { OptCompareBinary, OptCompareText };
CORVANE_ENUM(TVBDotNetOptionCompare, "OptCompareBinary", "OptCompareText")

struct TVBDotNetOptions {
  bool Verbose = false, TargetCF = false, RemoveIntChecks = false, Quiet = false, OptionExplicit = false, OptionStrict = false,
       DelaySign = false;
  std::string Imports, KeyContainer;
  TFileName KeyFile;
  TVBDotNetOptionCompare OptionCompare = TVBDotNetOptionCompare::OptCompareBinary;
};

class TMwCustomVBDotNetCompilerAction : public TMwManagedCompilerAction, public TVBDotNetOptions {
 public:
  CORVANE_CLASS(TMwCustomVBDotNetCompilerAction)
  using TMwManagedCompilerAction::TMwManagedCompilerAction;
  void ResetOptions() override;

 protected:
  bool GenerateResponseFile(const std::string& projectDir, TStrings& lines) override;
};

class TMwVBDotNetCompilerAction : public TMwCustomVBDotNetCompilerAction {
 public:
  CORVANE_CLASS(TMwVBDotNetCompilerAction)
  TMwVBDotNetCompilerAction();
};

// ---- J# --------------------------------------------------------------------------------------------------------------------------------

struct TJSharpOptions {
  TDotNetWarningLevels WarningLevel = TDotNetWarningLevels::WarnLevel4;
  bool SecureScoping = false, DisableLangExt = false;
};

class TMwCustomJSharpCompilerAction : public TMwManagedCompilerAction, public TJSharpOptions {
 public:
  CORVANE_CLASS(TMwCustomJSharpCompilerAction)
  using TMwManagedCompilerAction::TMwManagedCompilerAction;
  void ResetOptions() override;

  std::shared_ptr<TStrings> JCPA = New<TStrings>();  // lines PACKAGE=NAMESPACE

 protected:
  bool GenerateResponseFile(const std::string& projectDir, TStrings& lines) override;
};

class TMwJSharpCompilerAction : public TMwCustomJSharpCompilerAction {
 public:
  CORVANE_CLASS(TMwJSharpCompilerAction)
  TMwJSharpCompilerAction();
};

}  // namespace Brantex
