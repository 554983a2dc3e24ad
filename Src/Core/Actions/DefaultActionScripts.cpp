#include "Core/Actions/DefaultActionScripts.h"

#include "Core/Utils/Path.h"

namespace Brantex {

TMwDefaultActionScriptProvider::TMwDefaultActionScriptProvider(const std::string& fileName) {
  try {
    FXMLDoc = TXmlDocument::FromFile(fileName);
  } catch (const std::exception& e) {
    throw Exception(std::string("Error loading DefaultActionScripts.xml : ") + e.what());
  }
}

std::string TMwDefaultActionScriptProvider::GetDefaultScript(const std::string& language, const std::string& actionType,
                                                             const std::string& scriptName) const {
  if (FXMLDoc.Root().Name() != "defaultscripts") return {};
  for (const TXmlNode& scripts : FXMLDoc.Root().Elements("scripts")) {
    if (scripts.Attribute("language") != language) continue;
    for (const TXmlNode& action : scripts.Elements("action")) {
      if (action.Attribute("type") != actionType) continue;
      for (const TXmlNode& script : action.Elements("script")) {
        if (script.Attribute("name") != scriptName) continue;
        for (const TXmlNode& child : script.Children()) {
          if (child.Kind() == TXmlKind::CData) return child.Value();
        }
        return {};
      }
    }
  }
  return {};
}

const TMwDefaultActionScriptProvider& MwDefaultActionScriptProvider() {
  static const TMwDefaultActionScriptProvider provider(TPathUtils::GetAppPath() + "DefaultActionScripts.xml");
  return provider;
}

}  // namespace Brantex
