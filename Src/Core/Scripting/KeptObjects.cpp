#include "Core/Scripting/KeptObjects.h"

#include <cmath>

namespace Brantex {

int TKeptObjects::Keep(std::shared_ptr<TObject> object) {
  FObjects.emplace(++FLastNumber, std::move(object));
  return FLastNumber;
}

std::shared_ptr<TObject> TKeptObjects::Find(int number) const {
  const auto object = FObjects.find(number);
  if (object == FObjects.end()) throw HasEnded();
  return object->second;
}

std::shared_ptr<TObject> TKeptObjects::Drop(int number) {
  const auto object = FObjects.extract(number);
  return object ? object.mapped() : nullptr;
}

Exception HasEnded() { return Exception("The object belongs to a script that has ended"); }

int FindMember(IDispatch& object, const std::string& name) {
  const int id = object.GetIDOfName(name);
  if (id == -1) throw EDispatchError(EDispatchError::UnknownName, "The object has no member '" + name + "'");
  return id;
}

bool IsLongNumber(const TVariant& value) {
  if (!value.IsFloat()) return false;
  const double number = value.ToDouble();
  return std::abs(number) > INT32_MAX && std::abs(number) < double(1ll << 53) && number == std::trunc(number);
}

}  // namespace Brantex
