#pragma once
#include <span>

#include "Core/Scripting/VBScript/Runtime.h"

namespace Brantex::VB {

class TLiteral : public TExpression {
 public:
  explicit TLiteral(TVariant value) : FValue(std::move(value)) {}
  const TVariant& Get() const { return FValue; }
  const TVariant& Value(TFrame&, TVariant&) const override { return FValue; }
  bool IsLiteral() const override { return true; }
  bool IsPlain(const TFrame&) const override { return true; }

 private:
  TVariant FValue;
};

// In brackets, so that a ByRef parameter gets a copy.
class TBracketed : public TExpression {
 public:
  explicit TBracketed(TExpressionRef inner) : Inner(std::move(inner)) {}
  const TVariant& Value(TFrame& frame, TVariant& room) const override { return Inner->Value(frame, room); }
  bool IsLiteral() const override { return Inner->IsLiteral(); }
  bool IsPlain(const TFrame& frame) const override { return Inner->IsPlain(frame); }
  TExpressionRef Inner;
};

// Stands on another line than the beginning of its statement: the condition of an ElseIf, of a Loop, a Case.
class TOnOwnLine : public TExpression {
 public:
  TOnOwnLine(TPosition position, TExpressionRef inner) : FPosition(position), FInner(std::move(inner)) {}
  const TVariant& Value(TFrame& frame, TVariant& room) const override;
  bool IsLiteral() const override { return FInner->IsLiteral(); }
  bool IsPlain(const TFrame& frame) const override { return FInner->IsPlain(frame); }

 private:
  TPosition FPosition;
  TExpressionRef FInner;
};

class TUnary : public TExpression {
 public:
  TUnary(TVariant (*operation)(const TVariant&), TExpressionRef inner) : FOperation(operation), FInner(std::move(inner)) {}
  const TVariant& Value(TFrame& frame, TVariant& room) const override;
  bool IsPlain(const TFrame& frame) const override { return FInner->IsPlain(frame); }

 private:
  TVariant (*FOperation)(const TVariant&);
  TExpressionRef FInner;
};

class TBinary : public TExpression {
 public:
  TBinary(TOperator op, TExpressionRef left, TExpressionRef right) : FOperator(op), FLeft(std::move(left)), FRight(std::move(right)) {}
  const TVariant& Value(TFrame& frame, TVariant& room) const override;
  bool IsPlain(const TFrame& frame) const override { return FLeft->IsPlain(frame) && FRight->IsPlain(frame); }

 private:
  TVariant Compare(const TVariant& left, const TVariant& right) const;
  TOperator FOperator;
  TExpressionRef FLeft, FRight;
};

// a & b & c ...
class TConcat : public TExpression {
 public:
  TConcat(TExpressionRef left, TExpressionRef right);
  const TVariant& Value(TFrame& frame, TVariant& room) const override;
  bool IsPlain(const TFrame& frame) const override;
  // The text of all parts from the given one on. False when all of them are Null.
  bool Build(TFrame& frame, std::string& out, size_t from = 0) const;
  TArguments Parts;
};

class TMe : public TExpression {
 public:
  const TVariant& Value(TFrame& frame, TVariant& room) const override {
    return room = frame.Me ? TVariant(frame.Me) : frame.Runtime.GetScope();
  }
  bool IsPlain(const TFrame&) const override { return true; }
};

class TNewObject : public TExpression {
 public:
  explicit TNewObject(std::string name) : FName(std::move(name)) {}
  const TVariant& Value(TFrame& frame, TVariant& room) const override;

 private:
  std::string FName;
};

// The object of the With block around it.
class TWithObject : public TExpression {
 public:
  explicit TWithObject(size_t slot) : FSlot(slot) {}
  const TVariant& Value(TFrame& frame, TVariant&) const override { return frame.Slots[FSlot].Own; }
  bool IsPlain(const TFrame&) const override { return true; }

 private:
  size_t FSlot;
};

// What can be read, called and assigned to; each perhaps with arguments.
class TAccess : public TExpression {
 public:
  virtual void Assign(TFrame& frame, TVariant value, bool isSet) const = 0;
  TArguments Arguments;
  bool HasBrackets = false;  // also without arguments: Foo()
  bool IsCall = false;       // stands alone as a statement
  bool IsTarget = false;     // stands left of an assignment

 protected:
  // The element or default member of a value that is followed by arguments.
  const TVariant& Indexed(const TVariant& value, TFrame& frame, TVariant& room) const;
  void AssignIndexed(TVariant& variable, TFrame& frame, const TVariant& value) const;
  // `lock` keeps the array as it is while a call uses the element.
  TVariant* ElementOf(const TVariant& variable, TFrame& frame, std::shared_ptr<void>& lock) const;
};

struct TFunction;

// A name, bound to what it means once all of the program is known.
class TNameAccess : public TAccess {
 public:
  TNameAccess(std::string name, bool isExplicit) : FName(std::move(name)), FIsExplicit(isExplicit) {}
  bool Bind(TRuntime& runtime, TProcedure& procedure);  // false: nothing declares it
  // The same for an expression that is compiled while the procedure runs.
  void BindLate(TRuntime& runtime, const TProcedure& procedure);

  const TVariant& Value(TFrame& frame, TVariant& room) const override;
  TVariant* Variable(TFrame& frame, std::shared_ptr<void>& lock) const override;
  void Assign(TFrame& frame, TVariant value, bool isSet) const override;
  bool IsLiteral() const override { return FKind == Constant; }
  bool IsPlain(const TFrame& frame) const override;
  std::string_view Name() const override { return FName; }

  // Of the language, where the name stands alone as a variable's does; else empty.
  std::string_view FunctionAlone() const;

  // The variable itself, whatever it holds; null when the name is no variable of the script.
  TVariant* Place(const TFrame& frame) const;
  // Makes the variable that nobody declared.
  TVariant& Declare(const TFrame& frame) const;
  bool IsFixedArray() const { return FIsFixedArray; }

 private:
  enum TKind { Unbound, Local, Global, Field, Member, Procedure, Function, Constant, ErrObject };
  bool BindDeclared(TRuntime& runtime, const TProcedure& procedure);
  bool BindGlobal(const TGlobal& global);
  void BindSlot(TSlot& slot) { FKind = Global, FSlot = &slot; }
  TSlot& Slot(const TFrame& frame) const { return FKind == Local ? frame.Slots[FIndex] : *FSlot; }
  const TVariant& AskHost(TFrame& frame, TVariant& room) const;
  const TVariant& CallFunction(TFrame& frame, TVariant& room) const;

  std::string FName;
  bool FIsExplicit;
  bool FIsFixedArray = false;
  TKind FKind = Unbound;
  size_t FIndex = 0;       // of the slot, field or member
  TSlot* FSlot = nullptr;  // Global; for an undeclared name in a procedure: the global one of the same name
  const TProcedure* FProcedure = nullptr;
  const TFunction* FFunction = nullptr;
  TVariant FConstant;
};

class TMemberAccess : public TAccess {
 public:
  TMemberAccess(TExpressionRef object, std::string name) : FObject(std::move(object)), FName(std::move(name)) {}
  const TVariant& Value(TFrame& frame, TVariant& room) const override;
  void Assign(TFrame& frame, TVariant value, bool isSet) const override;
  std::string_view Name() const override { return FName; }

 private:
  // The member of an object of the script's own classes; null for other objects.
  const TMember* OwnMember(const TFrame& frame, IDispatch& object, TInstance*& instance) const;
  TExpressionRef FObject;
  std::string FName;
};

// Arguments behind something that has arguments already: Split(s)(0).
class TIndexAccess : public TAccess {
 public:
  explicit TIndexAccess(TExpressionRef inner) : FInner(std::move(inner)) {}
  const TVariant& Value(TFrame& frame, TVariant& room) const override;
  TVariant* Variable(TFrame& frame, std::shared_ptr<void>& lock) const override;
  void Assign(TFrame& frame, TVariant value, bool isSet) const override;

 private:
  TExpressionRef FInner;
};

TVariant Take(const TExpression& expression, TFrame& frame);
std::vector<TVariant> TakeAll(const TArguments& arguments, TFrame& frame);

}  // namespace Brantex::VB
