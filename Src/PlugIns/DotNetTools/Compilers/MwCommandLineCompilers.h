#pragma once
#include "PlugIns/DotNetTools/Compilers/MwDotNetManagedCompilerAction.h"

namespace Brantex {

enum class TCSharpFileAlign { faDefault, fa512, fa1024, fa2048, fa4096, fa8192 };
CORVANE_ENUM(TCSharpFileAlign, "faDefault", "fa512", "fa1024", "fa2048", "fa4096", "fa8192")

struct TCSharpOptions {
  TCSharpFileAlign FileAlign = TCSharpFileAlign::faDefault;
  TFileName DocFile;
  bool NoSTDLib = false, Checked = false, FullPaths = false, Incremental = false, NoConfig = false, CompileUnsafe = false;
  TDotNetWarningLevels WarningLevel = TDotNetWarningLevels::WarnLevel4;
};

// What the compiler can do: the action that builds project files derives from it, too.
class TMwCustomCSharpCompilerAction : public TMwManagedCompilerAction, public TCSharpOptions {
 public:
  CORVANE_CLASS(TMwCustomCSharpCompilerAction)
  using TMwManagedCompilerAction::TMwManagedCompilerAction;
  void ResetOptions() override;

 protected:
  bool GenerateResponseFile(const std::string& projectDir, TStrings& lines) override;
  bool NeedsFiles() override { return Files.empty() && RecurseFiles.empty(); }
};

// Compiles the files that the action names.
class TMwCSharpCompilerAction : public TMwCustomCSharpCompilerAction {
 public:
  CORVANE_CLASS(TMwCSharpCompilerAction)
  TMwCSharpCompilerAction();

 protected:
  bool GetCommandLine(TCommandLine& builder) override;
};

}  // namespace Brantex
