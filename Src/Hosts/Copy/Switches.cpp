#include "Hosts/Copy/Switches.h"

#include "Core/Utils/Path.h"

namespace Brantex {

bool TSwitches::AddSwitch(const std::string& argument, std::vector<std::string>*& list) {
  for (const std::string& name : FKnown.Plain) {
    if (Text::Same(argument, name)) return FFound[name], list = &Names, true;
  }
  for (const std::string& name : FKnown.Valued) {
    if (Text::StartsWith(argument, name)) return FFound[name].push_back(argument.substr(name.size())), list = &Names, true;
  }
  for (const std::string& name : FKnown.Lists) {
    if (Text::Same(argument, name)) return list = &FFound[name], true;
  }
  return false;
}

void TSwitches::Add(const std::vector<std::string>& arguments) {
  std::vector<std::string>* list = &Names;
  for (const std::string& argument : arguments) {
    if (argument.starts_with('/') && AddSwitch(argument, list)) continue;
    const bool isFileName = list == &Names && Names.size() >= 2;
    if (isFileName && argument.starts_with('/')) throw EBadSwitch("Invalid parameter: " + argument);
    const bool isPlace = list == &Names && !isFileName;  // as the file system knows it
    list->push_back(isPlace ? argument : TPathUtils::Native(argument));
  }
}

const std::vector<std::string>& TSwitches::Values(std::string_view name) const {
  static const std::vector<std::string> none;
  auto found = FFound.find(name);
  return found == FFound.end() ? none : found->second;
}

std::string TSwitches::Value(std::string_view name) const { return Values(name).empty() ? std::string() : Values(name).back(); }

}  // namespace Brantex
