#pragma once
#include "PlugIns/DotNetTools/Compilers/MwDotNetManagedCompilerAction.h"

// The compilers for C#, VB.NET and J#. Each has a class for what the compiler can do, from which the one that builds its project files
// derives too, and one that compiles the files that an action names.
namespace Brantex {

// ---- C# --------------------------------------------------------------------------------------------------------------------------------

enum class TCSharpFileAlign { faDefault, fa512, fa1024, fa2048, fa4096, fa8192 };
CORVANE_ENUM(TCSharpFileAlign, "faDefault", "fa512", "fa1024", "fa2048", "fa4096", "fa8192")

struct TCSharpOptions {
  TCSharpFileAlign FileAlign = TCSharpFileAlign::faDefault;
  TFileName DocFile;
  bool NoSTDLib = false, Checked = false, FullPaths = false, Incremental = false, NoConfig = false, CompileUnsafe = false;
  TDotNetWarningLevels WarningLevel = TDotNetWarningLevels::WarnLevel4;
};

class TMwCustomCSharpCompilerAction : public TMwManagedCompilerAction, public TCSharpOptions {
 public:
  CORVANE_CLASS(TMwCustomCSharpCompilerAction)
  using TMwManagedCompilerAction::TMwManagedCompilerAction;
  void ResetOptions() override;

 protected:
  bool GenerateResponseFile(const std::string& projectDir, TStrings& lines) override;
  bool NeedsFiles() override { return Files.empty() && RecurseFiles.empty(); }
};

class TMwCSharpCompilerAction : public TMwCustomCSharpCompilerAction {
 public:
  CORVANE_CLASS(TMwCSharpCompilerAction)
  TMwCSharpCompilerAction();

 protected:
  bool GetCommandLine(TCommandLine& builder) override;
};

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
