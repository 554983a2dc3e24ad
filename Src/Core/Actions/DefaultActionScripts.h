#pragma once
#include <string>

#include "Platform/Xml.h"

namespace Brantex {

// The texts with which the scripts of a new custom action begin, from "DefaultActionScripts.xml" beside the program.
class TMwDefaultActionScriptProvider {
 public:
  explicit TMwDefaultActionScriptProvider(const std::string& fileName);  // raises when the file can't be read
  // Empty when the file has none. All three compare exactly.
  std::string GetDefaultScript(const std::string& language, const std::string& actionType, const std::string& scriptName) const;

 private:
  TXmlDocument FXMLDoc;
};

const TMwDefaultActionScriptProvider& MwDefaultActionScriptProvider();  // reads the file at the first call that succeeds

}  // namespace Brantex
