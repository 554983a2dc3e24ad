#pragma once
#include <deque>
#include <mutex>
#include <stop_token>
#include <thread>
#include <unordered_set>

#include "Core/Classes/ScriptObject.h"
#include "Core/Scripting/VBScript/Program.h"

namespace Brantex::VB {

// A name of the global scope.
struct TGlobal {
  TSlot* Slot = nullptr;
  bool IsFixedArray = false;
  const TProcedure* Procedure = nullptr;
  const TClassInfo* Class = nullptr;
  TVariant Constant;
};

class TErrObject;

// Objects of a script that another thread was the last to hold. They go with the script, on its own thread.
struct TLeftBehind {
  std::mutex Guard;
  std::vector<TInstance*> Objects;
  bool HasScriptEnded = false;
};

// The global scope of one script and the calls in it.
class TRuntime {
 public:
  explicit TRuntime(std::stop_token stop);
  ~TRuntime();

  // ---- the program
  TNameMap<TGlobal> Globals;
  std::deque<std::unique_ptr<TProcedure>> Procedures;
  std::deque<std::unique_ptr<TClassInfo>> Classes;
  TSlot& AddSlot() { return FSlots.emplace_back(); }
  // The place of a name that module-level code uses without declaring it.
  TSlot& UndeclaredSlot(const std::string& name);
  TSlot* FindUndeclaredSlot(const std::string& name);

  // What the global variables are now is what Reset brings back.
  void RememberStart();
  void Reset(std::stop_token stop);

  // ---- running
  // Marks where the stack ends for the thread that enters the script.
  void Enter();
  void CheckStop() const {
    if (FStop.stop_requested()) throw EScriptStopped();
  }
  const std::stop_token& Stop() const { return FStop; }
  TVariant Run(TFrame& frame);
  TVariant Call(const TProcedure& procedure, std::shared_ptr<TInstance> me, const TArguments& arguments, TFrame& caller,
                const TVariant* last = nullptr);
  // The arguments are the variables that ByRef parameters write.
  TVariant Call(const TProcedure& procedure, std::shared_ptr<TInstance> me, std::vector<TVariant>& arguments);
  TVariant NewObject(const TClassInfo& info);

  // ---- code that comes while the script runs
  // Runs it with the variables of the procedure that executes it, or in the global scope, which keeps what it declares until the script ends.
  void Execute(std::string_view text, TFrame& caller, bool isGlobal);
  // A global name that the code at hand could not know when it was compiled.
  const TGlobal* FindExecuted(std::string_view name) const {
    const auto it = FCompiled ? Globals.find(name) : Globals.end();
    return it == Globals.end() || it->second.Class ? nullptr : &it->second;
  }
  TVariant GetReference(const std::string& name);  // a procedure as a value
  TVariant GetScope();                             // an object with the global names as members

  // ---- names of the host
  void AddItem(std::string_view name, const TVariant& object, bool globalMembers);
  // False when nobody knows the name. For Put the value is the last argument.
  bool Invoke(std::string_view name, TInvokeKind kind, std::vector<TVariant>& arguments, TVariant& result);

  // Asked about each name before the procedure runs in which it stands. What it raises keeps that from running.
  std::function<void(const TDoubtfulName&)> OnDoubt;
  void Judge(const TProcedure& procedure);

  // ---- errors
  std::shared_ptr<TErrObject> Err;
  // Raises the exception that is under way again, as an error at this place unless it has one.
  [[noreturn]] void Locate(const TFrame& frame, TPosition position);
  // The same, but under On Error Resume Next the error goes into Err. That passes over nothing that only Windows has, unless the script looks at errors: what
  // follows would delete what was never packed.
  void Handle(TFrame& frame, TPosition position);
  bool LooksAtErrors = false;  // its text has Err, or asks whether an object is there

  std::unordered_set<TInstance*> Instances;
  std::shared_ptr<TLeftBehind> LeftBehind = std::make_shared<TLeftBehind>();
  void Bury(std::vector<TVariant> fields);  // frees the fields of an object that has gone, one object at a time
  static constexpr uint32_t kFirstSeed = 0x50000;
  uint32_t RandomSeed = kFirstSeed;

 private:
  struct TItem {
    std::string Name;
    TVariant Object;
    bool GlobalMembers;
  };
  struct TStart {
    bool IsDeclared;
    TVariant Value;
  };
  struct TCompiled {
    TNameMap<TGlobal> Globals;
    size_t Procedures, Classes;
  };
  void Clear();
  void ForgetExecuted();
  std::stop_token FStop;
  std::unordered_set<const TProcedure*> FJudged;
  std::optional<TCompiled> FCompiled;  // the program without what it has executed; none while it has executed nothing
  std::deque<TSlot> FSlots;
  std::vector<TStart> FStart;  // of the first slots
  TNameMap<TSlot*> FUndeclared;
  std::vector<TItem> FItems;
  char* FStackEnd = nullptr;
  std::vector<std::vector<TVariant>> FGraves;
  bool FIsBurying = false;
};

// An object of a Class of the script. It has no members once the script has ended, and none for scripts of parallel branches, which may come
// to it through a variable.
class TInstance : public TObject, public IDispatch {
 public:
  static std::shared_ptr<TInstance> Make(TRuntime& runtime, const TClassInfo& info);
  ~TInstance() override;
  int GetIDOfName(std::string_view name) override;
  TVariant Invoke(int id, TInvokeKind kind, std::vector<TVariant>& arguments) override;

  // As the script itself calls them, with parameters by reference.
  TVariant Get(const TMember& member, const TArguments& arguments, TFrame& caller);
  void Put(const TMember& member, const TArguments& arguments, TFrame& caller, const TVariant& value, bool isSet);

  TRuntime* Runtime() const { return std::this_thread::get_id() == FThread ? FRuntime : nullptr; }
  void Leave(std::vector<TVariant>& fields);  // the script has ended
  const TClassInfo* const Info;
  std::vector<TVariant> Fields;

 private:
  TInstance(TRuntime& runtime, const TClassInfo& info);
  TInstance(TInstance& gone);  // takes over the fields for Class_Terminate
  static void Free(TInstance* gone);
  TRuntime* FRuntime;
  const std::shared_ptr<TLeftBehind> FLeftBehind;
  const std::thread::id FThread = std::this_thread::get_id();
  bool FIsTerminated = false;
};

// The script's Err.
class TErrObject : public TScriptObject {
 public:
  CORVANE_CLASS(TErrObject)
  void Set(const EScriptError& error);
  void Clear();
  void Raise(std::vector<TVariant>& arguments);
  int Number = 0;
  std::string Description, Source, HelpFile;
  int HelpContext = 0;
};

// The object behind a value, for a call of its member. Raises ObjectRequired or ObjectNotSet.
std::shared_ptr<IDispatch> ObjectOf(const TVariant& value, std::string_view name);
TVariant NewArray(const std::vector<size_t>& bounds);

}  // namespace Brantex::VB
