#pragma once
#include <span>

#include "Core/Scripting/VBScript/Runtime.h"

// The functions and constants of the language.
namespace Brantex::VB {

// The arguments of a call; those that the script left out count as absent.
class TValues {
 public:
  // `rooms`: where those lie that are no variables.
  TValues(const TVariant* const* items, size_t count, const TVariant* rooms) : FItems(items), FCount(count), FRooms(rooms) {}
  size_t Count() const { return FCount; }
  bool IsVariable(size_t i) const { return FItems[i] != FRooms + i; }
  bool Has(size_t i) const { return i < FCount && !IsMissing(*FItems[i]); }
  const TVariant& operator[](size_t i) const { return *FItems[i]; }
  int Long(size_t i, int otherwise) const { return Has(i) ? LongOf(*FItems[i]) : otherwise; }
  bool Flag(size_t i, bool otherwise) const { return Has(i) ? BoolOf(*FItems[i]) : otherwise; }
  std::string Text(size_t i, std::string_view otherwise = {}) const { return Has(i) ? TextOf(*FItems[i]) : std::string(otherwise); }

 private:
  const TVariant* const* FItems;
  size_t FCount;
  const TVariant* FRooms;
};

struct TFunction {
  std::string_view Name;
  int Least, Most;  // arguments; Most -1: any number
  TVariant (*Call)(TFrame& frame, const TValues& arguments);
  bool RunsScript = false;  // may change variables
};

const TFunction* FindFunction(std::string_view name);
const TVariant* FindConstant(std::string_view name);

std::span<const TFunction> TextFunctions();
std::span<const TFunction> DateFunctions();

}  // namespace Brantex::VB
