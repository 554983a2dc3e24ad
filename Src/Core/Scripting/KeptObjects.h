#pragma once
#include <unordered_map>

#include "Platform/Variant.h"

namespace Brantex {

// Objects of the engine in the hands of code that works apart from it, and knows them by numbers. Not for several threads at once.
class TKeptObjects {
 public:
  int Keep(std::shared_ptr<TObject> object);
  std::shared_ptr<TObject> Find(int number) const;  // raises when it is no longer kept
  std::shared_ptr<TObject> Drop(int number);        // lets go of it once the caller does; null when it is no longer kept
  void Swap(TKeptObjects& other) { FObjects.swap(other.FObjects); }
  void Clear() { FObjects.clear(); }

 private:
  int FLastNumber = 0;
  std::unordered_map<int, std::shared_ptr<TObject>> FObjects;
};

Exception HasEnded();                                        // for who uses an object that is no longer kept
int FindMember(IDispatch& object, const std::string& name);  // raises when there is none
// Elsewhere whole numbers beyond 32 bits are floats, such as the time stamp 20260131123456. There they are whole numbers, too: no name may end in ".0".
bool IsLongNumber(const TVariant& value);

}  // namespace Brantex
