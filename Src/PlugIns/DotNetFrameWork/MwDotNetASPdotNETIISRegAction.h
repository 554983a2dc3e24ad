#pragma once
#include <atomic>

#include "PlugIns/DotNetFrameWork/ToolOptionsAction.h"

namespace Brantex {

// Registers ASP.NET with the web server. The tool says in its output alone that it did not understand.
class TASPIISRegGeneric : public TToolOptionsAction {
 public:
  CORVANE_CLASS(TASPIISRegGeneric)
  bool Validate(TMwActionValidationError& error) override;
  TMwDotNetToolType GetDotNetToolType() override { return TMwDotNetToolType::ttFramework; }
  std::string GetDotNetTool() override { return "Aspnet_regiis.exe"; }

 protected:
  bool GetCommandLine(TCommandLine& builder) override;
  void OnStdOutData(TMwProcess& process, const std::string& text) override;
  void OnStdErrData(TMwProcess& process, const std::string& text) override;
  bool InterpretResult(int exitCode) override { return exitCode == 0 && FIsOutputGood; }

 private:
  std::atomic<bool> FIsOutputGood = true;
};

}  // namespace Brantex
