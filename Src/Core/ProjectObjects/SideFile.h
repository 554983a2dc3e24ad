#pragma once
#include <functional>
#include <optional>
#include <string>

#include "Platform/Xml.h"

namespace Brantex {

// An XML file that lies beside the project's, with the same name and another extension. Other processes that use it are kept out meanwhile.
class TSideFile {
 public:
  // The names stand in the messages of a failed load and a failed save.
  TSideFile(std::string extension, std::string loadName, std::string saveName)
      : FExtension(std::move(extension)), FLoadName(std::move(loadName)), FSaveName(std::move(saveName)) {}
  void SetProjectFilename(const std::string& projectFileName);
  const std::string& GetFileName() const { return FFileName; }  // empty without a project file
  std::string GetSibling(const std::string& extension) const;
  std::optional<TXmlDocument> Load() const;       // nothing when there is no file
  void Save(const TXmlDocument& document) const;  // a new file may be read by those who may read the project's
  // The same for a document that is made of the one that stands there now, if any can be read.
  void Update(const std::function<TXmlDocument(const std::optional<TXmlDocument>& now)>& make) const;

 private:
  void Write(const TXmlDocument& document) const;

  std::string FExtension, FLoadName, FSaveName, FProjectFileName, FFileName;
};

}  // namespace Brantex
