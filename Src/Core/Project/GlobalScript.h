#pragma once
#include "Core/Serialization/Common.h"

namespace Brantex {

// The script of one language that every script of the project sees.
class TMwProjectGlobalScript : public TSerializableObject {
 public:
  CORVANE_CLASS(TMwProjectGlobalScript)
  const std::string& GetScriptLanguage() const { return FScriptLanguage; }
  void SetScriptLanguage(const std::string& value) { FScriptLanguage = value; }
  const std::string& GetScript() const { return FScript; }
  void SetScript(const std::string& value) { FScript = value; }

 private:
  std::string FScriptLanguage, FScript;
};

}  // namespace Brantex
