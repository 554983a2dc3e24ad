#pragma once
#include <string>

#include "Core/Interfaces.h"
#include "Core/Serialization/Common.h"
#include "Core/Variables/Namespace.h"
#include "Platform/Strings.h"

namespace Brantex {

struct EPropertySetException : Exception {
  using Exception::Exception;
};

// A named group of typed values that actions, expressions and scripts read and write by the name of the property, without case.
class IPropertySet : public IProjectObject {
 public:
  virtual std::string TypeName() const = 0;
  virtual bool HasProperty(const std::string& name) = 0;
  virtual std::string GetPropertyAsString(const std::string& name, bool raiseExceptions) = 0;
  virtual void SetPropertyAsString(const std::string& name, const std::string& value, bool raiseExceptions) = 0;
  // Whether the text fits the property; tells the name of its type.
  virtual bool CanAcceptValue(const std::string& name, const std::string& value, std::string& typeName) = 0;
  // The names that are not excluded or hidden; without the options when asked to.
  virtual std::vector<std::string> GetMemberNames(bool excludeOptions = false) = 0;
  virtual std::string GetPropertyAlias(const std::string& name) = 0;
  virtual TStrings& GetExcludedProperties() = 0;  // names that are treated as absent
  virtual std::string ToString() = 0;             // raises for a set without a text of its own
};

}  // namespace Brantex
