#include "Core/Scripting/VBScript/Statements.h"

namespace Brantex::VB {
namespace {

// Whether a loop goes on after a pass that ended so; `exit` is the flow that leaves it.
bool GoesOn(TFlow& flow, TFlow exit) {
  if (flow == TFlow::Next) return true;
  if (flow == exit) flow = TFlow::Next;
  return false;
}

// Moves the elements into an array of other bounds. Only the last dimension may change.
void Resize(TVariantArray& array, const std::vector<size_t>& bounds) {
  if (array.Bounds.size() != bounds.size() || !std::equal(bounds.begin(), bounds.end() - 1, array.Bounds.begin()))
    Fail(SubscriptOutOfRange);
  if (bounds.size() == 1) {
    array.Items.resize(bounds[0]);
  } else {
    auto resized = NewArray(bounds).ToArray();
    size_t oldWidth = array.Bounds.back(), width = bounds.back(), kept = std::min(oldWidth, width);
    for (size_t i = 0; i < array.Items.size(); ++i) {
      if (i % oldWidth < kept) resized->Items[i / oldWidth * width + i % oldWidth] = std::move(array.Items[i]);
    }
    array.Items = std::move(resized->Items);
  }
  array.Bounds = bounds;
}

}  // namespace

TFlow RunBlock(const TBlock& block, TFrame& frame) {
  for (const auto& statement : block) {
    frame.Runtime.CheckStop();
    try {
      TFlow flow = statement->Run(frame);
      if (flow != TFlow::Next) return flow;
    } catch (const std::exception&) {
      frame.Runtime.Handle(frame, statement->Position);
    }
  }
  return TFlow::Next;
}

TAssign::TAssign(std::unique_ptr<TAccess> target, TExpressionRef value, bool isSet)
    : Target(std::move(target)), Value(std::move(value)), IsSet(isSet) {
  Target->IsTarget = true;
  auto* name = dynamic_cast<TNameAccess*>(Target.get());
  auto* text = dynamic_cast<TConcat*>(Value.get());
  if (!name || !text || name->HasBrackets) return;
  auto* first = dynamic_cast<TNameAccess*>(text->Parts[0].get());
  if (first && !first->HasBrackets && Text::Same(first->Name(), name->Name())) FAppended = text;
}

bool TAssign::Append(TFrame& frame) const {
  TVariant* variable = static_cast<const TNameAccess&>(*Target).Place(frame);
  if (!variable || !variable->IsText() || !FAppended->IsPlain(frame)) return false;
  std::string more;
  FAppended->Build(frame, more, 1);
  variable->OwnText() += more;
  return true;
}

TFlow TAssign::Run(TFrame& frame) const {
  if (FAppended && Append(frame)) return TFlow::Next;
  TVariant value = Take(*Value, frame);
  if (IsSet && !value.IsObject()) Fail(ObjectRequired, Value->Name());
  if (!IsSet && value.IsObject()) value = ValueOf(value);
  Target->Assign(frame, std::move(value), IsSet);
  return TFlow::Next;
}

TFlow TCall::Run(TFrame& frame) const {
  TVariant ignored;
  Access->Value(frame, ignored);
  return TFlow::Next;
}

TFlow TIf::Run(TFrame& frame) const {
  for (const TBranch& branch : Branches) {
    bool holds = true;
    try {
      TVariant room;
      holds = !branch.Condition || IsTrue(branch.Condition->Value(frame, room));
    } catch (const std::exception&) {
      // The next statement is the first one of the block, also after a failed condition.
      frame.Runtime.Handle(frame, Position);
    }
    if (holds) return RunBlock(branch.Body, frame);
  }
  return TFlow::Next;
}

TFlow TSelect::Run(TFrame& frame) const {
  const TVariant value = Take(*Value, frame);
  for (const TCase& option : Cases) {
    bool matches = option.Values.empty();
    for (size_t i = 0; i < option.Values.size() && !matches; ++i) {
      TVariant room;
      matches = Order(value, option.Values[i]->Value(frame, room), Value->IsLiteral(), option.Values[i]->IsLiteral()) == 0;
    }
    if (matches) return RunBlock(option.Body, frame);
  }
  return TFlow::Next;
}

bool TLoop::GoesOn(TFrame& frame) const {
  if (!Condition) return true;
  TVariant room;
  return IsTrue(Condition->Value(frame, room)) != IsUntil;
}

TFlow TLoop::Run(TFrame& frame) const {
  if (IsTestedFirst && !GoesOn(frame)) return TFlow::Next;
  do {
    frame.Runtime.CheckStop();
    TFlow flow = RunBlock(Body, frame);
    if (!VB::GoesOn(flow, IsWhile ? TFlow::Next : TFlow::ExitDo)) return flow;
  } while (GoesOn(frame));
  return TFlow::Next;
}

TFlow TFor::Run(TFrame& frame) const {
  TVariant from = Take(*From, frame);
  const TVariant to = ValueOf(Take(*To, frame)), step = Step ? ValueOf(Take(*Step, frame)) : Whole(1);
  if (from.IsNull() || to.IsNull() || step.IsNull()) Fail(InvalidUseOfNull);
  // The variable is a number from the start, also where the first value is a text.
  Variable->Assign(frame, Calculate(TOperator::Subtract, from, Whole(0)), false);
  bool isUp = DoubleOf(step) >= 0;
  const TVariant last = Calculate(TOperator::Subtract, to, Whole(0));
  while (true) {
    frame.Runtime.CheckStop();
    TVariant room;
    int order = Order(Variable->Value(frame, room), last).value_or(isUp ? 1 : -1);
    if (isUp ? order > 0 : order < 0) return TFlow::Next;
    TFlow flow = RunBlock(Body, frame);
    if (!GoesOn(flow, TFlow::ExitFor)) return flow;
    Variable->Assign(frame, Calculate(TOperator::Add, Variable->Value(frame, room), step), false);
  }
}

// Of the element that comes at this turn: the first index runs fastest, while the last one does in memory.
static size_t PlaceOf(const TVariantArray& array, size_t turn) {
  size_t place = 0;
  std::vector<size_t> indexes;
  for (const size_t bound : array.Bounds) indexes.push_back(turn % bound), turn /= bound;
  for (size_t i = 0; i < indexes.size(); ++i) place = place * array.Bounds[i] + indexes[i];
  return place;
}

TFlow TForEach::Run(TFrame& frame) const {
  TVariant group = Take(*Group, frame);
  auto array = group.ToArray();  // holds it as it is during the loop
  std::vector<TVariant> items;
  if (group.IsObject()) {
    auto object = ObjectOf(group, Group->Name());
    if (!object->Enumerate(items)) Fail(NotACollection, Group->Name());
  } else if (!array) {
    Fail(NotACollection, Group->Name());
  }
  for (size_t i = 0; i < (array ? array->Items.size() : items.size()); ++i) {
    frame.Runtime.CheckStop();
    Variable->Assign(frame, array ? array->Items[PlaceOf(*array, i)] : std::move(items[i]), true);
    TFlow flow = RunBlock(Body, frame);
    if (!GoesOn(flow, TFlow::ExitFor)) return flow;
  }
  if (!array) Variable->Assign(frame, TVariant(), false);  // so that a search that found nothing shows it
  return TFlow::Next;
}

TFlow TWith::Run(TFrame& frame) const {
  TVariant object = Take(*Object, frame);
  if (!object.IsObject()) Fail(ObjectRequired, Object->Name());
  Store(frame.Slots[Slot].Own, std::move(object));
  TFlow flow = RunBlock(Body, frame);
  Store(frame.Slots[Slot].Own, TVariant());
  return flow;
}

TFlow TReDim::Run(TFrame& frame) const {
  std::vector<size_t> bounds;
  for (const auto& bound : Bounds) {
    int last = LongOf(Take(*bound, frame));
    if (last < -1) Fail(SubscriptOutOfRange, Variable->Name());
    bounds.push_back(size_t(last + 1));
  }
  if (Variable->IsFixedArray()) Fail(ArrayLocked, Variable->Name());
  TVariant* place = Variable->Place(frame);
  TVariant& variable = place ? *place : Variable->Declare(frame);
  auto array = variable.ToArray();
  if (array.use_count() > 2) Fail(ArrayLocked, Variable->Name());
  if (Preserve && array && !array->Bounds.empty()) Resize(*array, bounds);
  else Store(variable, NewArray(bounds));
  return TFlow::Next;
}

TFlow TErase::Run(TFrame& frame) const {
  TVariant* variable = Variable->Place(frame);
  if (!variable || !variable->IsArray()) Fail(TypeMismatch, Variable->Name());
  Store(*variable, NewArray(Variable->IsFixedArray() ? variable->ToArray()->Bounds : std::vector<size_t>()));
  return TFlow::Next;
}

TFlow TOnError::Run(TFrame& frame) const {
  frame.ResumeNext = ResumeNext;
  frame.Runtime.Err->Clear();
  return TFlow::Next;
}

TFlow TExit::Run(TFrame& frame) const {
  if (Flow == TFlow::ExitProcedure) frame.Runtime.Err->Clear();
  return Flow;
}

}  // namespace Brantex::VB
