#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "Core/Actions/DoubtfulName.h"
#include "Core/Scripting/VBScript/Lexer.h"
#include "Platform/Text.h"

// What a compiled script consists of. The parser makes it, the runtime runs it.
namespace Brantex::VB {

class TInstance;
class TRuntime;
struct TClassInfo;
struct TProcedure;

template <class T>
using TNameMap = std::unordered_map<std::string, T, Text::HashNoCase, Text::EqualNoCase>;

// The place of a variable.
struct TSlot {
  TVariant Own;
  TVariant* Where = nullptr;  // Own, or the caller's variable; null for a name that nobody declared and no script has written yet
  void Declare() { Where = &Own; }
};

// One call that is under way.
struct TFrame {
  TFrame(TRuntime& runtime, const TProcedure& procedure, std::shared_ptr<TInstance> me = nullptr);
  TRuntime& Runtime;
  const TProcedure& Procedure;
  const std::shared_ptr<TInstance> Me;
  std::unique_ptr<TSlot[]> Slots;
  const uint64_t Id;  // no other call of the thread has it
  bool ResumeNext = false;
};

class TExpression {
 public:
  virtual ~TExpression() = default;
  // The value, either in `room` or in a variable of the script.
  virtual const TVariant& Value(TFrame& frame, TVariant& room) const = 0;
  // The variable that a ByRef parameter may write; null when there is none. `lock` receives what must stay until the call returns.
  virtual TVariant* Variable(TFrame& frame, std::shared_ptr<void>& lock) const { return nullptr; }
  virtual bool IsLiteral() const { return false; }
  // True when no code of a script runs to get the value, so that all variables keep theirs.
  virtual bool IsPlain(const TFrame& frame) const { return false; }
  virtual std::string_view Name() const { return {}; }
};
using TExpressionRef = std::unique_ptr<TExpression>;
using TArguments = std::vector<TExpressionRef>;

enum class TFlow { Next, ExitFor, ExitDo, ExitProcedure };

class TStatement {
 public:
  virtual ~TStatement() = default;
  virtual TFlow Run(TFrame& frame) const = 0;
  TPosition Position;
};
using TBlock = std::vector<std::unique_ptr<TStatement>>;

// An array that exists from the start: Dim a(5), or without bounds Dim a().
struct TArrayInfo {
  size_t Index;  // of its slot or field
  std::vector<size_t> Bounds;
};

struct TProcedure {
  std::string Name;
  std::string Unit;
  std::vector<bool> ByValue;    // one entry for each parameter; the first slots hold them
  TNameMap<size_t> Slots;       // all declared names
  TNameMap<size_t> Undeclared;  // names that are used only; their slots follow the declared ones
  TNameMap<TVariant> Constants;
  std::vector<TArrayInfo> Arrays;
  size_t DeclaredCount = 0;
  size_t SlotCount = 0;
  bool IsModule = false;                         // the code outside of procedures: its names are global
  bool IsWhole = false;                          // an event's script that holds procedures of its own, as a file does: they see its names
  std::vector<std::pair<TSlot*, size_t>> Shown;  // where they find those that it declares
  int ResultSlot = -1;                           // of a Function or Property Get
  TClassInfo* Class = nullptr;
  TBlock Body;
  std::vector<TDoubtfulName> Doubts;  // the host judges them before it runs

  size_t AddSlot() { return SlotCount = ++DeclaredCount, DeclaredCount - 1; }
};

struct TMember {
  std::string Name;
  bool IsPublic = true;
  int Field = -1;
  const TProcedure *Call = nullptr, *Get = nullptr, *Let = nullptr, *Set = nullptr;
};

struct TClassInfo {
  std::string Name;
  std::vector<TMember> Members;
  TNameMap<size_t> Index;
  size_t FieldCount = 0;
  std::vector<TArrayInfo> Arrays;
  int Default = -1;
  const TMember* Find(std::string_view name) const {
    auto it = Index.find(name);
    return it == Index.end() ? nullptr : &Members[it->second];
  }
};

}  // namespace Brantex::VB
