#pragma once
#include <memory>
#include <span>
#include <stop_token>
#include <string_view>
#include <vector>

#include "Core/Classes/ScriptError.h"
#include "Core/Process/FromWindows.h"
#include "Platform/Variant.h"

namespace Brantex {

// What scripts make by name, as in CreateObject("Scripting.Dictionary").
struct TScriptObjectClass {
  const char *Name, *ClassID;
  const TClass& (*Class)();
  std::shared_ptr<TObject> (*Create)(std::stop_token stop);
};
std::span<const TScriptObjectClass> ScriptObjectClasses();
// One of these, also by its class ID, or of the classes that packages make known. Each is an IDispatch. An unknown name raises EScriptError 429; a stop
// ends the waits of the object with EScriptStopped.
std::shared_ptr<TObject> CreateScriptObject(std::string_view name, std::stop_token stop = {});
bool CanCreateScriptObject(const std::string& name);

// ---- for the objects themselves

[[noreturn]] void FailScript(int number, std::string_view about = {});
// The failure of a system call on a file, as scripts know it: FileNotFound, PermissionDenied, ...
[[noreturn]] void FailFile(int systemError, std::string_view path);
[[noreturn]] void EndScript(const std::string& why, bool isForWindows);  // whatever it does with errors
// For what is about to be written: on a drive or share that isn't there, that ends the script.
void CheckTarget(const std::string& path);
void CheckCommand(const std::vector<FromWindows::TFinding>& foundInIt);  // the same for what a program would write

// The raw arguments of a method, of which the script may leave out the last ones.
class TScriptArguments {
 public:
  TScriptArguments(std::vector<TVariant>& values, size_t least, size_t most);  // raises WrongArgumentCount
  bool Has(size_t i) const;
  std::string Text(size_t i, std::string_view otherwise = {}) const { return Has(i) ? FValues[i].ToText() : std::string(otherwise); }
  int Integer(size_t i, int otherwise = 0) const { return Has(i) ? FValues[i].ToInt() : otherwise; }
  bool Flag(size_t i, bool otherwise = false) const { return Has(i) ? FValues[i].ToBool() : otherwise; }

 private:
  std::vector<TVariant>& FValues;
};

}  // namespace Brantex
