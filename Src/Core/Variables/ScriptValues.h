#pragma once
#include "Core/Variables/Interfaces.h"

namespace Brantex {

// While one run of a script lasts, on the thread of its action: which texts from outside it has been given, so that one that it copies unchanged
// into a variable is no expression there either. What a script writes itself may be one.
class TScriptTexts {
 public:
  TScriptTexts();
  ~TScriptTexts();
  TScriptTexts(const TScriptTexts&) = delete;
  TScriptTexts& operator=(const TScriptTexts&) = delete;

  static void Keep(const TVariant& value);
  static bool Has(const TVariant& value);

 private:
  std::unordered_set<uint64_t> FTexts;  // by their hash: a loop may read a whole file through a variable
  TScriptTexts* const FOuter;
};

// How scripts read and change a variable.
TVariant GetForScript(IVariableNameSpace& names, const std::string& name);
void SetFromScript(IVariableNameSpace& names, const std::string& name, const TVariant& value);

}  // namespace Brantex
