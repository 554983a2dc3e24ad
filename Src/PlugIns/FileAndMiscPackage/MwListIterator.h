#pragma once
#include "Core/Actions/BaseIterator.h"
#include "Core/Actions/Helpers.h"

namespace Brantex {

enum class TMwListSeparator { lsCRLF, lsTab, lsCharacter };
CORVANE_ENUM(TMwListSeparator, "lsCRLF: Line breaks", "lsTab: Tabs", "lsCharacter: The text in separatorchar")

// Runs its child actions once for each item of a text list.
class TMwListIterator : public TMwBaseIterator {
 public:
  CORVANE_CLASS(TMwListIterator)
  std::string GetFormattedDescription() override { return GetActionName() + " [Iterator variable: " + GetMwVariable() + "]"; }

  int GetItemCount() const { return int(FItems.size()); }

  std::shared_ptr<TStrings> ListOfItems = New<TStrings>();  // expanded as one text
  bool SkipBlankLines = true;
  TMwListSeparator ListSeparator = TMwListSeparator::lsCRLF;
  TContentText SeparatorChar = ",";

 protected:
  bool BeforeFirstIteration() override;
  TVariant GetCurrentValue() override { return FItems.at(size_t(GetCurrentIteration() - 1)); }
  TOrigin GetValueOrigin() override { return FOrigin; }
  void AfterLastIteration() override { FItems.clear(); }

 private:
  bool ReadItems();

  std::vector<std::string> FItems;
  TOrigin FOrigin = TOrigin::Text;
};

}  // namespace Brantex
