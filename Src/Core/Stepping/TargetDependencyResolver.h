#pragma once
#include <set>

#include "Core/Interfaces.h"

namespace Brantex {

struct EDependencyCircularReference : Exception {
  EDependencyCircularReference(const std::string& message, std::set<std::string> lists) : Exception(message), Lists(std::move(lists)) {}
  const std::set<std::string> Lists;  // the names of those in the circle
};
struct EDependencyNotFound : Exception {
  using Exception::Exception;
};

namespace TTargetDependencyResolver {
// Every dependency of the list and of the lists that it depends on, in the order in which they run: those of a list before the list itself,
// else as the user put them. Disabled ones are among them, but close no circle. A list that several depend on comes once for each of them.
std::vector<std::shared_ptr<ITargetDependency>> ResolveDependenciesFor(const ITarget& target, const ITargetCollection& targets);
bool TargetHasCircularDependencies(const ITarget& target, const ITargetCollection& targets);
// Whether `dependentOf` needs the target to run, directly or not. Each list needs itself.
bool TargetIsDependentOf(const ITarget& target, const ITarget& dependentOf, const ITargetCollection& targets);
}  // namespace TTargetDependencyResolver

}  // namespace Brantex
