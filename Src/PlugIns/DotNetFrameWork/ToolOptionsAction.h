#pragma once
#include "PlugIns/DotNetFrameWork/MwDotNetAction.h"

namespace Brantex {

// Base of the actions that hand a text of the user's to their tool as it is.
class TToolOptionsAction : public TMwDotNetAction {
 public:
  CORVANE_CLASS(TToolOptionsAction)
  std::string Options;  // the whole command line; line breaks part arguments as blanks do
  TFolderName StartDir;

 protected:
  bool GetCommandLine(TCommandLine& builder) override;
  std::string GetStartingDir(const std::string& exe) override;
};

}  // namespace Brantex
