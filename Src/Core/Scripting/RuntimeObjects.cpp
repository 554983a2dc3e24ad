#include "Core/Scripting/RuntimeObjects.h"

#include "Core/Scripting/Dictionary.h"
#include "Core/Scripting/FileSystemObject.h"
#include "Core/Scripting/ScriptRegExp.h"
#include "Core/Scripting/ScriptShell.h"
#include "Core/Scripting/Service.h"

namespace Brantex {

using namespace ScriptErrors;

std::span<const TScriptObjectClass> ScriptObjectClasses() {
  static constexpr TScriptObjectClass classes[] = {
      {"Scripting.Dictionary", TDictionary::Class, [](std::stop_token) -> std::shared_ptr<TObject> { return New<TDictionary>(); }},
      {"Scripting.FileSystemObject", TFileSystemObject::Class,
       [](std::stop_token) -> std::shared_ptr<TObject> { return New<TFileSystemObject>(); }},
      {"WScript.Shell", TScriptShell::Class,
       [](std::stop_token stop) -> std::shared_ptr<TObject> { return New<TScriptShell>(std::move(stop)); }},
      {"VBScript.RegExp", TScriptRegExp::Class, [](std::stop_token) -> std::shared_ptr<TObject> { return New<TScriptRegExp>(); }}};
  return classes;
}

std::shared_ptr<TObject> CreateScriptObject(std::string_view name, std::stop_token stop) {
  for (const TScriptObjectClass& one : ScriptObjectClasses()) {
    if (Text::Same(name, one.Name)) return one.Create(std::move(stop));
  }
  const auto& classes = CoreScriptingService().Classes();
  if (auto it = classes.find(std::string(name)); it != classes.end()) return WrapForScript(it->second->Create()).ToObject();
  FailScript(CannotCreateObject, name);
}

void FailScript(int number, std::string_view about) { throw EScriptError(number, ScriptErrorText(number, about), "Script runtime error"); }

void FailFile(int systemError, std::string_view path) {
  switch (systemError) {
    case ENOENT: FailScript(FileNotFound, path);
    case ENOTDIR: FailScript(PathNotFound, path);
    case EEXIST:
    case ENOTEMPTY: FailScript(FileExists, path);
    case ENOSPC:
    case EDQUOT: FailScript(DiskFull, path);
    default: FailScript(PermissionDenied, path);
  }
}

TScriptArguments::TScriptArguments(std::vector<TVariant>& values, size_t least, size_t most) : FValues(values) {
  if (values.size() < least || values.size() > most) FailScript(WrongArgumentCount);
}

bool TScriptArguments::Has(size_t i) const { return i < FValues.size() && FValues[i].Type() != TVarType::Error; }

}  // namespace Brantex
