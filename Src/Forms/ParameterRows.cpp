#include "Forms/ParameterRows.h"

#include <algorithm>

#include "Core/Variables/Variable.h"

namespace Brantex {

TRows RowsOfValues(const TTargetParamValueList& values) {
  TRows rows;
  for (const PTargetParamValue& value : values.ToList()) rows.push_back({value->VariableName, value->Value, value->OutVariableName});
  return rows;
}

std::shared_ptr<TTargetParamValueList> ValuesOfRows(const TRows& rows, const TTarget* list, const TRows& stored) {
  auto values = New<TTargetParamValueList>();
  for (std::vector<std::string> row : rows) {
    row.resize(kParameterColumns.size());
    const bool isOffered = row[0].empty() || (list && list->GetParameters()->GetParamByName(row[0]));
    if (isOffered && row[1].empty() && row[2].empty() && std::ranges::find(stored, row) == stored.end()) continue;
    values->AddParamValue(row[0], row[1]);
    values->GetParameterValueItem(values->GetCount() - 1)->OutVariableName = row[2];
  }
  return values;
}

std::string ValueOfEmpty(const std::vector<std::string>& row, const TTarget* list, const TRows& stored) {
  const auto parameter = list ? list->GetParameters()->GetParamByName(row[0]) : nullptr;
  const bool isStored = std::ranges::any_of(stored, [&](const auto& other) { return Text::Same(other[0], row[0]); });
  if (!parameter || !isStored || parameter->GetParamType() == TTargetParamType::paString)
    return parameter ? parameter->GetDefaultValue() : "";
  const auto empty = New<TVariable>();
  empty->SetVariableType(parameter->GetVariableType());
  return empty->GetAsString();
}

std::vector<std::shared_ptr<TTargetParameter>> InOrder(TTargetParametersCollection& parameters) {
  std::vector<std::shared_ptr<TTargetParameter>> ordered = parameters.ToList();
  std::ranges::stable_sort(ordered, {}, [](const auto& parameter) { return parameter->GetDisplayOrder(); });
  return ordered;
}

void OfferParameters(TRows& rows, const TTarget& list) {
  auto next = rows.begin();
  for (const auto& parameter : InOrder(*list.GetParameters())) {
    const std::string name = parameter->GetName();
    const auto there = std::ranges::find_if(rows, [&](const auto& row) { return !row.empty() && Text::Same(row[0], name); });
    next = (there == rows.end() ? rows.insert(next, {name, "", ""}) : there) + 1;
  }
}

}  // namespace Brantex
