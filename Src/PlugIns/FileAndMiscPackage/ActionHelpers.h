#pragma once
#include <initializer_list>
#include <optional>
#include <string>
#include <vector>

#include "Core/Actions/Base.h"

// What many actions of the package do alike.
namespace Brantex {

void AddLines(TStrings& list, std::initializer_list<std::string> lines);
std::string Quoted(const std::string& text);  // in double quotes, whatever it holds

// For Validate: adds the message when the value is empty, and answers whether it has one.
bool Require(TMwActionValidationError& error, const std::string& value, const std::string& propertyCaption, const std::string& message);

// As TMwAction::TryExpandExpression, for a text that names a file: either separator parts its folders.
bool TryExpandPath(TMwAction& action, const std::string& propertyName, const std::string& value, std::string& path, bool failIfBlank = true);

// The files of a file set, which is held only while they are read. Nothing when there is no such set.
std::optional<std::vector<std::string>> FilesOfFileSet(TMwAction& action, const std::string& name);

}  // namespace Brantex
