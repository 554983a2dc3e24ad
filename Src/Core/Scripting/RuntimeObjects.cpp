#include "Core/Scripting/RuntimeObjects.h"

#include "Core/Scripting/ScriptError.h"

namespace Brantex {

std::shared_ptr<TObject> CreateScriptObject(std::string_view name, std::stop_token) {
  throw EScriptError(ScriptErrors::CannotCreateObject, ScriptErrorText(ScriptErrors::CannotCreateObject, name), "VBScript runtime error");
}

}  // namespace Brantex
