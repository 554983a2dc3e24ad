#include "PlugIns/FileAndMiscPackage/MwRandomNumberAction.h"

#include <random>

namespace Brantex {

bool TMwRandomNumberAction::Execute() {
  if (Variable.empty()) return FailWith(*this, {"Variable has not been set"});
  if (RandInt && Range < LowerRange) return FailWith(*this, {"Lower range cannot be greater than Upper range"});
  thread_local std::mt19937_64 generator(std::random_device{}());
  const TVariant value =
      RandInt ? TVariant(std::uniform_int_distribution(LowerRange, std::max(LowerRange, Range - (Range > LowerRange)))(generator))
              : TVariant(std::uniform_real_distribution()(generator));
  SetResult(*this, Variable, value);
  LogSuccess(Variable + " set to " + ValueForLog(Variable, value));
  return true;
}

bool TMwRandomNumberAction::Validate(TMwActionValidationError& error) {
  return Require(error, Variable, "Variable", "Variable has not been specified");
}

std::string TMwRandomNumberAction::GetFormattedDescription() {
  const std::string range = RandInt ? std::to_string(LowerRange) + " to " + std::to_string(Range) : "0.0 to 1.0";
  return GetActionName() + " [ " + range + " -> " + Variable + " ]";
}

// clang-format off
const TClass& TMwRandomNumberAction::Class() {
  using T = TMwRandomNumberAction;
  static const TClass& info = Describe<T, TMwAction>("TMwRandomNumberAction")
      .Title("Generate Random Number").HelpPage(9000, "Plugins\\GenerateRandomNumber.html")
      .StoredAs("tmwrandomnumberaction")
      .Summary("Puts a random number into a variable.")
      .Published<&T::Variable>("Variable").Help("Gets the number")
      .Published<&T::RandInt>("RandInt").Help("Whether it is a whole number; otherwise it lies between 0 and 1")
      .Published<&T::LowerRange>("LowerRange").Help("The smallest number")
      .Published<&T::Range>("Range").Help("The number stays below this one: 1 and 7 give 1 to 6");
  return info;
}

}  // namespace Brantex
