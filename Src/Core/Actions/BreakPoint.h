#pragma once
#include <memory>
#include <stop_token>
#include <string>
#include <vector>

#include "Core/Actions/ActionScript.h"

namespace Brantex {

class TMwAction;

// Makes a stepping run pause before its action.
class TActionBreakPoint {
 public:
  static constexpr const char* kScriptName = "breakpoint";
  TActionBreakPoint() { FScript->SetName(kScriptName); }
  std::string ActionID;
  bool Enabled = true;
  uint32_t PassCount = 0;  // not 0: breaks from this evaluation on, whatever the condition gives
  const std::string& GetCondition() const { return FScript->GetScript(); }
  void SetCondition(const std::string& value) { FScript->SetScript(value); }
  const std::string& GetConditionLang() const { return FScript->GetScriptLanguage(); }
  void SetConditionLang(const std::string& value) { FScript->SetScriptLanguage(value); }
  bool IsPlain() const { return PassCount == 0 && GetCondition().empty(); }  // it breaks each time
  bool IsLike(const TActionBreakPoint& other) const;                         // it breaks as the other one does
  std::string Error;                                                         // why the condition could not be evaluated last
  void Reset() { FHitCount = 0; }
  std::shared_ptr<TActionBreakPoint> Clone() const;                    // for another action: without the action ID
  bool Evaluate(TMwAction& action, const std::stop_token& stop = {});  // whether to break now; failures of the condition are exceptions

 private:
  std::shared_ptr<TBuildScript> FScript = New<TBuildScript>();
  uint32_t FHitCount = 0;
};

class TActionBreakPointList {
 public:
  int GetCount() const { return int(FItems.size()); }
  std::shared_ptr<TActionBreakPoint> AddNewBreakPoint() { return FItems.emplace_back(std::make_shared<TActionBreakPoint>()); }
  int Add(const std::shared_ptr<TActionBreakPoint>& value) { return FItems.push_back(value), GetCount() - 1; }
  void AddList(const TActionBreakPointList& list) { FItems.insert(FItems.end(), list.FItems.begin(), list.FItems.end()); }
  void Insert(const std::shared_ptr<TActionBreakPoint>& value, int index) { FItems.insert(FItems.begin() + index, value); }
  void Remove(const std::shared_ptr<TActionBreakPoint>& value) { std::erase(FItems, value); }
  std::shared_ptr<TActionBreakPoint> GetByAction(const TMwAction& action) const;  // null when there is none
  std::shared_ptr<TActionBreakPoint> GetByIndex(int index) const { return FItems.at(size_t(index)); }
  int IndexOf(const std::shared_ptr<TActionBreakPoint>& value) const;
  void Clear() { FItems.clear(); }

 private:
  std::vector<std::shared_ptr<TActionBreakPoint>> FItems;
};

}  // namespace Brantex
