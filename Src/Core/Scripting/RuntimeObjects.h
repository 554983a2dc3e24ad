#pragma once
#include <memory>
#include <stop_token>
#include <string_view>

#include "Platform/Object.h"

namespace Brantex {

// The objects that scripts of every language make by name: "Scripting.FileSystemObject", "Scripting.Dictionary", "WScript.Shell" and
// "VBScript.RegExp". Each is an IDispatch. An unknown name raises EScriptError 429; a stop ends the waits of the object.
std::shared_ptr<TObject> CreateScriptObject(std::string_view name, std::stop_token stop = {});

}  // namespace Brantex
