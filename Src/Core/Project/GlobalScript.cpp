#include "Core/Project/GlobalScript.h"

namespace Brantex {

// clang-format off
const TClass& TMwProjectGlobalScript::Class() {
  static const TClass& info = Describe<TMwProjectGlobalScript, TSerializableObject>("TMwProjectGlobalScript")
      .StoredAs("project.globalscript")
      .Published<&TMwProjectGlobalScript::GetScript, &TMwProjectGlobalScript::SetScript>("Script").Script()
      .Published<&TMwProjectGlobalScript::GetScriptLanguage, &TMwProjectGlobalScript::SetScriptLanguage>("ScriptLanguage");
  return info;
}

}  // namespace Brantex
