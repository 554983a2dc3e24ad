#pragma once
#include "Core/Actions/Base.h"

namespace Brantex {

// Records metrics of the run. Each line is one: category, name, value and type, separated by "|"; the names are as the registry shows them.
class TMwSetMetricsAction : public TMwAction {
 public:
  CORVANE_CLASS(TMwSetMetricsAction)
  bool Execute() override;
  std::string GetFormattedDescription() override;

  std::shared_ptr<TStrings> MetricsList = New<TStrings>();

 private:
  bool Send(const std::string& line);
};

// Offers the action; hosts that record metrics call it.
void RegisterMetricsActions();

}  // namespace Brantex
