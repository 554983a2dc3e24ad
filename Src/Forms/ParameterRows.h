#pragma once
#include "Core/Project/Target.h"
#include "Forms/Page.h"

// What a caller gives to the parameters of an action list, as rows of a grid.
namespace Brantex {

inline const std::vector<TColumn> kParameterColumns = {
    {.Caption = "Parameter", .IsName = true}, {"Value"}, {.Caption = "Result goes into", .Variable = "OutVariableName"}};

TRows RowsOfValues(const TTargetParamValueList& values);
std::vector<std::shared_ptr<TTargetParameter>> InOrder(TTargetParametersCollection& parameters);  // as editors show them
void OfferParameters(TRows& rows, const TTarget& list);                                           // a row for each that has no value yet
// Without the rows that were only offered. What somebody has typed stays, also in half a row, and so does what was stored empty: that is a value.
std::shared_ptr<TTargetParamValueList> ValuesOfRows(const TRows& rows, const TTarget* list, const TRows& stored);
// What counts where the cell is empty: the parameter's default, but 0 or False where that was stored empty.
std::string ValueOfEmpty(const std::vector<std::string>& row, const TTarget* list, const TRows& stored);
inline constexpr const char* kEmptyHint = "Where no value is written, the faint one counts.";

}  // namespace Brantex
