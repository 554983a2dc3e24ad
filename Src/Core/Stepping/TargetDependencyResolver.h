#pragma once
#include <set>

#include "Core/Interfaces.h"
#include "Core/Project/Target.h"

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
std::vector<std::shared_ptr<TTargetDependency>> ResolveDependenciesFor(const TTarget& target, const TTargetCollection& targets);
bool TargetHasCircularDependencies(const TTarget& target, const TTargetCollection& targets);
// Whether `dependentOf` needs the target to run, directly or not. Each list needs itself.
bool TargetIsDependentOf(const TTarget& target, const TTarget& dependentOf, const TTargetCollection& targets);
}  // namespace TTargetDependencyResolver

}  // namespace Brantex
