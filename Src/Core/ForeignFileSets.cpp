#include "Core/ForeignFileSets.h"

#include "Core/Actions/FileSets/FileSetDefineAction.h"
#include "Core/Actions/FlowControl/RunActionListAction.h"
#include "Core/ProjectCheck.h"

namespace Brantex {
namespace {

using TNames = std::set<std::string, Text::LessNoCase>;

class TSearch {
 public:
  explicit TSearch(const TTargetCollection& lists) : FLists(lists) {
    for (int i = 0; i < FLists.GetCount(); ++i) {
      TList& list = FSteps[FLists.GetListByIndex(i)];
      AddSteps(*FLists.GetListByIndex(i)->GetRootAction(), list);
    }
    for (const auto& [caller, its] : FSteps) {
      std::set<PTarget> called;
      AddCalled(caller->GetTargetID(), called);
      called.erase(caller);
      for (const PTarget& list : called) NoteOwnSets(FSteps.at(list), its);
    }
  }

  std::vector<TForeignFileSet> Run() {
    for (int i = 0; i < FLists.GetCount(); ++i) SearchIn(FLists.GetListByIndex(i));
    return std::move(FFound);
  }

 private:
  struct TList {
    std::vector<PAction> Steps;
    TNames Defined, Used;
    TNames ForItself;  // of these, the sets of which a list that calls it has handed on another one of that name
  };

  static void NoteOwnSets(TList& list, const TList& caller) {
    for (const std::string& name : list.Defined) {
      if (list.Used.contains(name) && caller.Defined.contains(name)) list.ForItself.insert(name);
    }
  }

  static std::string DefinedBy(const PAction& action) {
    const auto define = std::dynamic_pointer_cast<TMwFileSetDefineAction>(action);
    return define ? define->GetObjectName() : std::string();
  }

  // The properties that name a file set, with their values.
  static std::vector<std::pair<std::string, std::string>> UsedBy(const PAction& action) {
    std::vector<std::pair<std::string, std::string>> used;
    for (const TProperty* property : action->ClassType().Properties()) {
      if (property->Type.Text != TTextKind::FileSet || !property->IsPublished || !WhyUnused(*action, *property).empty()) continue;
      if (const std::string name = GetPropAsString(*action, *property); !name.empty()) used.emplace_back(Text::Lower(property->Name), name);
    }
    return used;
  }

  static void AddSteps(TMwAction& parent, TList& list) {
    for (const PAction& action : parent.ChildActions()) {
      if (!action->GetEnabled()) continue;
      list.Steps.push_back(action);
      if (const std::string name = DefinedBy(action); !name.empty()) list.Defined.insert(name);
      for (const auto& [property, name] : UsedBy(action)) list.Used.insert(name);
      AddSteps(*action, list);
    }
  }

  // The list and all that run before or within it.
  void AddCalled(const std::string& id, std::set<PTarget>& called) const {
    const PTarget list = FLists.GetListByTargetID(id);
    if (!list || !called.insert(list).second) return;
    AddNeeded(*list, called);
    for (const PAction& step : FSteps.at(list).Steps) AddCalledBy(step, called);
  }

  void AddCalledBy(const PAction& step, std::set<PTarget>& called) const {
    if (const auto call = std::dynamic_pointer_cast<TRunActionListAction>(step)) AddCalled(call->ActionListID, called);
  }

  void AddNeeded(const TTarget& list, std::set<PTarget>& called) const {
    for (const auto& dependency : list.GetDependencies()->GetItems()) {
      if (dependency->GetEnabled()) AddCalled(dependency->GetTargetID(), called);
    }
  }

  void SearchIn(const PTarget& list) {
    std::set<PTarget> before;
    TNames own;
    AddNeeded(*list, before);
    for (const PAction& step : FSteps.at(list).Steps) {
      AddCalledBy(step, before);
      if (const std::string name = DefinedBy(step); !name.empty()) own.insert(name);
      for (const auto& [property, name] : UsedBy(step)) {
        if (own.contains(name)) continue;
        for (const PTarget& other : before) {
          if (other != list && FSteps.at(other).ForItself.contains(name)) FFound.push_back({step, property, name, other->GetListName()});
        }
      }
    }
  }

  const TTargetCollection& FLists;
  std::map<PTarget, TList> FSteps;
  std::vector<TForeignFileSet> FFound;
};

}  // namespace

std::vector<TForeignFileSet> FindForeignFileSets(const TTargetCollection& lists) { return TSearch(lists).Run(); }

}  // namespace Brantex
