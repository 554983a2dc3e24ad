#include <algorithm>

#include "Core/BuiltInActions/System/ExportLogAction.h"
#include "Core/Project/Target.h"
#include "Core/Utils/TextParts.h"
#include "Forms/PropertyPage.h"

namespace Brantex {
namespace {

class TExportLogPage : public TPropertyPage {
 public:
  TExportLogPage() : TPropertyPage("Log") {
    Edit("OutputFile", "Output file", "OutputFile")
        .SaveFile("Select Output File", "Pages (*.html;*.htm)|*.html;*.htm|XML files (*.xml)|*.xml|Text files (*.txt)|*.txt");
    AddProperty("ExportFormat");
    Heading("What it has");
    DropDown("ExportFragment", "Part of the log", "ExportFragment").WithItems({"The whole log", "One action list", "One action"});
    DropDown("ActionListID", "Action list", "");
    DropDown("FragmentActionID", "Action", "");
    for (const char* name : {"RecursiveActions", "IncludeOutput", "ErrorActionsOnly", "IncludeHiddenActions"}) AddProperty(name);
    Heading("What a page shows");
    for (const char* name : {"IncludeActionType", "IncludeActionStartTime", "IncludeActionEndTime", "IncludeActionRunTime",
                             "IncludeSummary", "IncludeHeading", "IncludeLineNumbers", "IncludeSearch", "HTMLStyle", "HTMLTheme"})
      AddProperty(name);
    ShowsAlso("FragmentActionID");
  }
  void ReadActionData(TMwAction& action) override {
    const auto& log = dynamic_cast<TExportLogAction&>(action);
    const PAction part = action.GetProject() ? action.GetProject()->FindActionByOriginalID(log.FragmentActionID) : nullptr;
    const bool isAction = log.ExportFragment == TExportFragment::expAction;
    FLists = OfferLists(Find("ActionListID"), action, isAction && part ? ListOf(*part) : log.ActionListID);
    FAction = &action;
    OfferActions(log.FragmentActionID);
    TPropertyPage::ReadActionData(action);
  }
  void WriteActionData(TMwAction& action) override {
    auto& log = dynamic_cast<TExportLogAction&>(action);
    const bool isList = Find("ActionListID").IsChanged() || Find("ExportFragment").IsChanged();
    const bool isAction = Find("FragmentActionID").IsChanged();
    TPropertyPage::WriteActionData(action);
    if (isList && log.ExportFragment == TExportFragment::expActionList) log.ActionListID = ChosenID(Find("ActionListID"), FLists);
    if (isAction) log.FragmentActionID = ChosenID(Find("FragmentActionID"), FActions);
  }

 protected:
  void Rules(const TControl* changed) override {
    const auto part = TExportFragment(Find("ExportFragment").Index());
    Find("ActionListID").Visible = part != TExportFragment::expFull;
    for (const char* name : {"FragmentActionID", "RecursiveActions"}) Find(name).Visible = part == TExportFragment::expAction;
    const bool isFirst = changed && part == TExportFragment::expAction && Find("ActionListID").Index() <= 0;
    if (isFirst) OfferLists(Find("ActionListID"), *FAction, ListOf(*FAction));  // that in which this action stands
    if (isFirst || (changed && changed->Name == "ActionListID")) OfferActions({});
  }

 private:
  using TPropertyPage::AddProperty;
  TControl& AddProperty(const char* name) { return AddProperty(*TExportLogAction::Class().FindProperty(name)); }
  static std::string ListOf(const TMwAction& action) {
    auto lists = action.GetProject()->GetActionLists();
    for (int i = 0; i < lists->GetCount(); ++i) {
      if (lists->GetListByIndex(i)->FindActionByID(action.GetObjectID())) return lists->GetListByIndex(i)->GetTargetID();
    }
    return {};
  }
  // The actions of the chosen list, as far to the right as they lie deep.
  void OfferActions(const std::string& chosen) {
    TControl& control = Find("FragmentActionID");
    control.Items = {""};
    FActions = {""};
    auto lists = FAction->GetProject() ? FAction->GetProject()->GetActionLists() : nullptr;
    const PTarget list = lists ? lists->GetListByTargetID(ChosenID(Find("ActionListID"), FLists)) : nullptr;
    if (list) AddActions(*list->GetRootAction(), {});
    if (std::ranges::find(FActions, chosen) == FActions.end()) {
      control.Items.push_back(chosen);
      FActions.push_back(chosen);
    }
    control.Value = int(std::ranges::find(FActions, chosen) - FActions.begin());
  }
  void AddActions(TMwAction& parent, const std::string& indent) {
    for (const PAction& action : parent.ChildActions()) {
      if (action->IsComment()) continue;
      const std::string title = TitleInOneLine(action->GetDescription());
      Find("FragmentActionID").Items.push_back(indent + (Text::Length(title) > 60 ? Text::SubString(title, 1, 60) + "…" : title));
      FActions.push_back(action->GetObjectID());
      AddActions(*action, indent + "    ");
    }
  }
  std::vector<std::string> FLists, FActions;  // their IDs, as the drop-down lists have them
};

const TPageClasses kExportLogPages = {Page<TExportLogPage>()};

}  // namespace
}  // namespace Brantex
