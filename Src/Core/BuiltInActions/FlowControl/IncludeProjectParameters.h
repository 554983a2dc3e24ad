#pragma once
#include "Core/Serialization/Common.h"
#include "Platform/Strings.h"

namespace Brantex {

// What Include Project gives to a parameter of the list that it runs or to a variable of the included project.
class TProjectParameter : public TSerializableObject {
 public:
  CORVANE_CLASS(TProjectParameter)
  std::string GetValue();
  void SetValue(const std::string& value) { StrValue = value; }

  std::string Name, StrValue;
  std::string OutVariableName;                           // of the including project: takes the value of the list's parameter after the run
  std::shared_ptr<TStrings> OldValue = New<TStrings>();  // where older files keep the value
};
using PProjectParameter = std::shared_ptr<TProjectParameter>;

class TProjectParameterCollection : public TSerializableObject {
 public:
  CORVANE_CLASS(TProjectParameterCollection)
  void GetChildren(const TSerializeChildProc& proc) override;
  void AddChildObject(const TSerializable& child) override;
  void Add(const PProjectParameter& parameter) { FItems.push_back(parameter); }
  void Add(const std::string& name, const std::string& value);
  int Count() const { return int(FItems.size()); }
  void Clear() { FItems.clear(); }
  PProjectParameter GetParamByIndex(int index) const { return index >= 0 && index < Count() ? FItems[size_t(index)] : nullptr; }
  auto begin() const { return FItems.begin(); }
  auto end() const { return FItems.end(); }

 private:
  std::vector<PProjectParameter> FItems;
};

}  // namespace Brantex
