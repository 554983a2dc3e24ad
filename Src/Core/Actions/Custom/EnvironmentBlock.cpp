/*
 * Lets scripts change an environment block by the names of its members: GetIDOfName turns a name
 * into a number, and Invoke uses that number to find the row in the same table, check the count of
 * arguments and run the member.
 */
#include "Core/Actions/Custom/EnvironmentBlock.h"

namespace Brantex {
namespace {

constexpr int kFirstID = 200;
struct TMember {
  std::string_view Name;
  size_t Arguments;
};
// The order matters: Invoke picks its cases and its two early returns by the index, so "AddOrSet"
// at index 2 has the ID 202.
constexpr TMember kMembers[] = {{"Clear", 0},          {"LoadCurrentEnvironmentBlock", 0}, {"AddOrSet", 2},
                                {"RemoveVariable", 1}, {"PrivateGetEnvironmentVars", 0},   {"PrivateGetIsAltered", 0}};

}  // namespace

int TCustomEnvironmentBlock::GetIDOfName(std::string_view name) {
  auto member = std::ranges::find(kMembers, name, &TMember::Name);
  return member == std::end(kMembers) ? -1 : kFirstID + int(member - kMembers);
}

std::vector<std::string> TCustomEnvironmentBlock::MemberNames() {
  return {"Clear", "LoadCurrentEnvironmentBlock", "AddOrSet", "RemoveVariable"};
}

TVariant TCustomEnvironmentBlock::Invoke(int id, TInvokeKind kind, std::vector<TVariant>& arguments) {
  // An ID below 200 wraps round to a huge number, so the one upper bound below refuses it as well.
  const size_t member = size_t(id - kFirstID);
  if (kind == TInvokeKind::Put || member >= std::size(kMembers)) throw EDispatchError(EDispatchError::MemberNotFound);
  if (arguments.size() != kMembers[member].Arguments) throw EDispatchError(EDispatchError::BadParamCount);
  if (member == 4) return New<TStrings>(FEnvironmentBlock.GetEnvironmentBlock());
  if (member == 5) return FIsAltered;
  switch (member) {
    case 0: FEnvironmentBlock.Clear(); break;
    case 1: FEnvironmentBlock.LoadCurrentEnvironmentBlock(); break;
    case 2: FEnvironmentBlock.AddOrSet(arguments[0].ToText(), arguments[1].ToText()); break;
    case 3: FEnvironmentBlock.RemoveVariable(arguments[0].ToText()); break;
  }
  // Members 4 and 5 have returned above, so that reading doesn't count as a change.
  FIsAltered = true;
  return {};
}

}  // namespace Brantex
