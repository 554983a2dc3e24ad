#include "Core/Stepping/TargetDependencyResolver.h"

namespace Brantex::TTargetDependencyResolver {
namespace {

// Goes through each list once; a list met again on the way down to it closes a circle.
struct TResolver {
  const ITargetCollection& Targets;
  std::vector<std::shared_ptr<ITargetDependency>> Result;
  std::set<std::string, Text::LessNoCase> Path, Done;  // target IDs

  void Resolve(const ITarget& target) {
    if (Done.count(target.GetTargetID())) return;
    Path.insert(target.GetTargetID());
    for (const auto& dependency : target.GetDependencies()->GetItems()) {
      PTarget next = Targets.GetListByTargetID(dependency->GetTargetID());
      if (!next) throw EDependencyNotFound("Action List [" + dependency->GetTargetID() + "] not found in Action List Collection provided");
      if (Path.count(next->GetTargetID())) {
        throw EDependencyCircularReference("Item [" + target.GetListName() + "] and [" + next->GetListName() + "] reference each other.");
      }
      Resolve(*next);
      Result.push_back(dependency);
    }
    Path.erase(target.GetTargetID());
    Done.insert(target.GetTargetID());
  }
};

}  // namespace

std::vector<std::shared_ptr<ITargetDependency>> ResolveDependenciesFor(const ITarget& target, const ITargetCollection& targets) {
  TResolver resolver{targets, {}, {}, {}};
  resolver.Resolve(target);
  return std::move(resolver.Result);
}

bool TargetHasCircularDependencies(const ITarget& target, const ITargetCollection& targets) {
  try {
    ResolveDependenciesFor(target, targets);
    return false;
  } catch (const EDependencyCircularReference&) {
    return true;
  }
}

bool TargetIsDependentOf(const ITarget& target, const ITarget& dependentOf, const ITargetCollection& targets) {
  auto isTarget = [&](const std::string& id) { return Text::Same(id, target.GetTargetID()); };
  auto needed = ResolveDependenciesFor(dependentOf, targets);
  return isTarget(dependentOf.GetTargetID()) ||
         std::any_of(needed.begin(), needed.end(), [&](const auto& d) { return isTarget(d->GetTargetID()); });
}

}  // namespace Brantex::TTargetDependencyResolver
