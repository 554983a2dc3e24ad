#include "Core/Actions/FlowControl/ForLoopAction.h"

namespace Brantex {
namespace {

TVariant AsNumber(int64_t value) { return value == int(value) ? TVariant(int(value)) : TVariant(value); }

}  // namespace

int64_t TMwForLoop::ReadVariable(const TVariableName& name) {
  if (!IsVariableDefined(name)) throw Exception("Variable not defined : " + name);
  return GetVariableValue(name).ToInt();
}

void TMwForLoop::ReadRange() {
  FTo = UseToVariable ? ReadVariable(ToVariable) - SubtractOneFromVar : ToValue;
  FFrom = UseFromVariable ? ReadVariable(FromVariable) : FromValue;
  FStep = UseStepVariable ? ReadVariable(StepVariable) : StepValue;
}

int64_t TMwForLoop::GetLoopValue() {
  if (GetMwVariable().empty()) return FLoopValue;
  return TryStrToInt(GetVariableValue(GetMwVariable()).ToText()).value_or(FLoopValue);
}

void TMwForLoop::SetLoopValue(int64_t value) {
  FLoopValue = value;
  if (!GetMwVariable().empty()) SetVariable(GetMwVariable(), AsNumber(value));
}

bool TMwForLoop::BeforeFirstIteration() {
  ReadRange();
  if (FStep != 0) {
    const double count = std::floor(double(FTo - FFrom) / double(FStep)) + 1;
    SetIterationCount(int(std::clamp<double>(count, INT32_MIN, INT32_MAX)));
  }
  SetLoopValue(FFrom);
  return true;
}

bool TMwForLoop::NoMoreIterations() {
  if (GetExitLoopCalled()) return true;
  const int64_t value = GetLoopValue();
  return FStep < 0 ? value < FTo : value > FTo;
}

void TMwForLoop::AfterEachIteration() {
  ReadRange();
  SetLoopValue(GetLoopValue() + FStep);
}

TVariant TMwForLoop::GetCurrentValue() {
  const TVariant value = AsNumber(GetLoopValue());
  LogSuccess("Looping with " + GetMwVariable() + " set to " + value.ToText());
  if (LoopValueInLogTitle) {
    GetActionContext()->SendSetActionLogTitleMessage(*this, GetActionLogTitle() + "  [ " + GetMwVariable() + " = " + value.ToText() + " ]");
  }
  return value;
}

std::string TMwForLoop::GetFormattedDescription() {
  const std::string from = UseFromVariable ? FromVariable : std::to_string(FromValue), to = UseToVariable ? ToVariable : std::to_string(ToValue);
  const std::string text = "For [ " + GetMwVariable() + " ] = [ " + from + " ] To [ " + to + " ]";
  if (!UseStepVariable && StepValue == 1) return text;
  return text + " Step [ " + (UseStepVariable ? StepVariable : std::to_string(StepValue)) + " ]";
}

void TMwForLoop::GetPropertyAlias(TStrings& list) {
  TMwBaseIterator::GetPropertyAlias(list);
  for (const char* line : {"[For Loop]", "FromValue=From Value", "ToValue=To Value", "StepValue=Step Value", "UseFromVariable=Use From Variable",
                           "UseToVariable=Use To Variable", "UseStepVariable=Use Step Variable", "FromVariable=From Variable", "ToVariable=To Variable",
                           "StepVariable=Step Variable", "SubtractOneFromVar=Subtract One From To Variable"}) {
    list.Add(line);
  }
}

void TMwForLoop::GetPropertyHelp(TStrings& list) {
  TMwBaseIterator::GetPropertyHelp(list);
  for (const char* line :
       {"FromValue=From Value (integer)", "ToValue=To Value (integer)", "StepValue=Step Value (integer)",
        "UseFromVariable=Use From Variable (instead of the From value)", "UseToVariable=Use To Variable (instead of the To value)",
        "UseStepVariable=Use Step Variable (instead of the Step value)", "FromVariable=Variable representing the From value",
        "ToVariable=Variable representing the To value", "StepVariable=Variable respresenting the Step value",
        "SubtractOneFromVar=Subtracts 1 From the value of the To variable"}) {
    list.Add(line);
  }
}

const TClass& TMwForLoop::Class() {
  static const TClass& info = Describe<TMwForLoop, TMwBaseIterator>("TMwForLoop")
      .StoredAs("action.forloop")
      .Published<&TMwForLoop::FromValue>("FromValue")
      .Published<&TMwForLoop::ToValue>("ToValue")
      .Published<&TMwForLoop::StepValue>("StepValue")
      .Published<&TMwForLoop::UseFromVariable>("UseFromVariable")
      .Published<&TMwForLoop::UseToVariable>("UseToVariable")
      .Published<&TMwForLoop::UseStepVariable>("UseStepVariable")
      .Published<&TMwForLoop::FromVariable>("FromVariable")
      .Published<&TMwForLoop::ToVariable>("ToVariable")
      .Published<&TMwForLoop::StepVariable>("StepVariable")
      .Published<&TMwForLoop::SubtractOneFromVar>("SubtractOneFromVar")
      .Published<&TMwForLoop::LoopValueInLogTitle>("LoopValueInLogTitle");
  return info;
}

}  // namespace Brantex
