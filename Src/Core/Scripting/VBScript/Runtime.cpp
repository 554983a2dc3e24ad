/*
 * Runs compiled procedures and looks after the variables, objects and errors of a running script.
 * A call makes a TFrame, fills its first slots with the arguments and goes through Run, which
 * checks the stack and the doubtful names before the body is executed. Enter must come first on
 * the thread that runs the script, because Run compares against the limit it leaves in FStackEnd.
 * RememberStart takes the picture of the global variables that Reset returns to. Objects of script
 * classes register in Instances, so that Clear can detach those that outlive the script.
 */
#include "Core/Scripting/VBScript/Runtime.h"

#include <pthread.h>

#include "Core/Scripting/VBScript/Statements.h"
#include "Platform/Threads.h"

namespace Brantex::VB {
namespace {

// Of the calling thread. Slow on the main one.
char* FindStackEnd() {
  // The stack grows down towards the address that pthread_attr_getstack gives. If the query fails,
  // the result is null and the check in Run never strikes.
  pthread_attr_t attributes;
  void* end = nullptr;
  size_t size = 0;
  if (pthread_getattr_np(pthread_self(), &attributes) == 0) {
    pthread_attr_getstack(&attributes, &end, &size);
    pthread_attr_destroy(&attributes);
  }
  constexpr size_t kForHost = 512 << 10;  // for what the script calls at its deepest
  // A stack of 8 MB keeps 512 KB in reserve, one of 1 MB a quarter of it, 256 KB.
  return static_cast<char*>(end) + std::min(kForHost, size / 4);
}

// Lets go of an object only when the variable is whole again.
void Forget(TVariant& variable) { TVariant old = std::exchange(variable, TVariant()); }

}  // namespace

// Slots from DeclaredCount on keep a null Where, as their names are used but not declared. Ids
// count up from 1 in each thread separately.
TFrame::TFrame(TRuntime& runtime, const TProcedure& procedure, std::shared_ptr<TInstance> me)
    : Runtime(runtime), Procedure(procedure), Me(std::move(me)), Slots(new TSlot[procedure.SlotCount]), Id([] {
        static thread_local uint64_t last = 0;
        return ++last;
      }()) {
  for (size_t i = 0; i < procedure.DeclaredCount; ++i) Slots[i].Declare();
  for (const TArrayInfo& array : procedure.Arrays) Slots[array.Index].Own = NewArray(array.Bounds);
}

TRuntime::TRuntime(std::stop_token stop) : Err(New<TErrObject>()), FStop(std::move(stop)) {}

TRuntime::~TRuntime() { Clear(); }

// What the globals hold now is what each later Reset restores, so this must run before the
// script's code changes them.
void TRuntime::RememberStart() {
  FStart.clear();
  for (const TSlot& slot : FSlots) FStart.push_back({slot.Where != nullptr, CopyOf(slot.Own)});
}

// Clear comes first because a Class_Terminate may still run in it and use the globals or Err.
// Slots added after RememberStart stay in FSlots but lose their Where, so they count as undeclared
// again.
void TRuntime::Reset(std::stop_token stop) {
  Clear();
  ForgetExecuted();
  for (size_t i = 0; i < FSlots.size(); ++i) {
    FSlots[i].Where = nullptr;
    if (i >= FStart.size() || !FStart[i].IsDeclared) continue;
    FSlots[i].Declare();
    // Copied and not moved, since the next Reset needs FStart too.
    FSlots[i].Own = CopyOf(FStart[i].Value);
  }
  FItems.clear();
  OnDoubt = nullptr;
  FJudged.clear();
  Err->Clear();
  RandomSeed = kFirstSeed;
  FStop = std::move(stop);
}

void TRuntime::Clear() {
  for (TSlot& slot : FSlots) Forget(slot.Own);
  // What is left holds on to itself in a circle, or the host keeps it.
  std::vector<TVariant> fields;
  // Leave just moves the fields out. If they were freed inside the loop, an instance further on in
  // the set could be deleted before its turn. They go when Clear returns, and by then these
  // instances have no runtime to run Class_Terminate with.
  for (TInstance* instance : std::exchange(Instances, {})) instance->Leave(fields);
  const auto leftBehind = std::exchange(LeftBehind, std::make_shared<TLeftBehind>());
  std::unique_lock guard(leftBehind->Guard);
  leftBehind->HasScriptEnded = true;
  guard.unlock();
  // Once the flag is set, Free deletes at once on whatever thread it runs, so nobody adds to the
  // list any more and it can be read without the lock.
  for (TInstance* instance : leftBehind->Objects) delete instance;
}

TSlot* TRuntime::FindUndeclaredSlot(const std::string& name) {
  auto it = FUndeclared.find(name);
  return it == FUndeclared.end() ? nullptr : it->second;
}

// The map keeps the slot's address, so slots must stay in place while others are added.
TSlot& TRuntime::UndeclaredSlot(const std::string& name) {
  TSlot*& slot = FUndeclared[name];
  if (!slot) slot = &AddSlot();
  return *slot;
}

// The limit is worked out once per thread, but FStackEnd belongs to the runtime and must be set
// again when another thread takes over.
void TRuntime::Enter() {
  static thread_local char* const stackEnd = FindStackEnd();
  FStackEnd = stackEnd;
}

TVariant TRuntime::Run(TFrame& frame) {
  // Endless recursion ends here as a script error while there is still stack left to handle it.
  if (static_cast<char*>(__builtin_frame_address(0)) < FStackEnd) Fail(OutOfStackSpace);
  if (!frame.Procedure.Doubts.empty()) Judge(frame.Procedure);
  RunBlock(frame.Procedure.Body, frame);
  int result = frame.Procedure.ResultSlot;
  // -1 marks a procedure without a result, which yields an empty value.
  return result < 0 ? TVariant() : std::move(frame.Slots[size_t(result)].Own);
}

void TRuntime::Judge(const TProcedure& procedure) {
  if (!OnDoubt || FJudged.contains(&procedure)) return;
  for (const TDoubtfulName& name : procedure.Doubts) {
    try {
      OnDoubt(name);
    } catch (const std::exception& e) {
      EScriptError error(SyntaxError, e.what(), "VBScript compilation error");
      error.Unit = procedure.Unit;
      error.Line = name.Line;
      error.Column = name.Column;
      throw error;
    }
  }
  // Reached only when every name has passed, so a procedure that failed is judged again at its
  // next call.
  FJudged.insert(&procedure);
}

// For calls from script code: the arguments are expressions, evaluated in the caller's frame.
// `last` is the value of a property assignment and follows the indexes: x.P(2) = 7 brings one
// argument and `last`, so P must have two parameters.
TVariant TRuntime::Call(const TProcedure& procedure, std::shared_ptr<TInstance> me, const TArguments& arguments, TFrame& caller,
                        const TVariant* last) {
  size_t count = arguments.size();
  if (count + (last != nullptr) != procedure.ByValue.size()) Fail(WrongArgumentCount, procedure.Name);
  TFrame frame(*this, procedure, std::move(me));
  std::vector<std::shared_ptr<void>> locks;
  for (size_t i = 0; i < count; ++i) {
    std::shared_ptr<void> lock;
    // Null also comes back when a ByRef argument is no variable. The parameter then gets a value
    // of its own, and what the procedure writes to it is lost.
    TVariant* variable = procedure.ByValue[i] ? nullptr : arguments[i]->Variable(caller, lock);
    if (variable) frame.Slots[i].Where = variable;
    else Store(frame.Slots[i].Own, Take(*arguments[i], caller));
    if (lock) locks.push_back(std::move(lock));
  }
  if (last) Store(frame.Slots[count].Own, *last);
  return Run(frame);
}

// For calls with finished values. A ByRef parameter points into `arguments`, so the caller finds
// there what the procedure wrote, and the vector must not be resized during the call.
TVariant TRuntime::Call(const TProcedure& procedure, std::shared_ptr<TInstance> me, std::vector<TVariant>& arguments) {
  if (arguments.size() != procedure.ByValue.size()) Fail(WrongArgumentCount, procedure.Name);
  TFrame frame(*this, procedure, std::move(me));
  for (size_t i = 0; i < arguments.size(); ++i) {
    TVariant value = std::exchange(arguments[i], TVariant());
    // The argument was emptied above. A ByVal one gets its value back and the slot keeps its Own,
    // while for a ByRef one Store fills the argument itself through Where.
    if (procedure.ByValue[i]) arguments[i] = value;
    else frame.Slots[i].Where = &arguments[i];
    Store(*frame.Slots[i].Where, std::move(value));
  }
  // Lends the frame's variables to the global slots through which the script's own procedures look
  // them up. They are unhooked even after an exception, before the frame goes, or they would point
  // to freed memory.
  for (const auto& [slot, index] : procedure.Shown) slot->Where = frame.Slots[index].Where;
  TFinally hide([&] {
    for (const auto& [slot, index] : procedure.Shown) slot->Where = nullptr;
  });
  return Run(frame);
}

TVariant TRuntime::NewObject(const TClassInfo& info) {
  auto instance = TInstance::Make(*this, info);
  if (const TMember* start = info.Find("Class_Initialize"); start && start->Call) {
    std::vector<TVariant> none;
    Call(*start->Call, instance, none);
  }
  return instance;
}

// A name that is already there keeps its position, which decides whose global members Invoke tries
// first.
void TRuntime::AddItem(std::string_view name, const TVariant& object, bool globalMembers) {
  for (TItem& item : FItems) {
    if (!Text::Same(item.Name, name)) continue;
    item = {std::string(name), object, globalMembers};
    return;
  }
  FItems.push_back({std::string(name), object, globalMembers});
}

bool TRuntime::Invoke(std::string_view name, TInvokeKind kind, std::vector<TVariant>& arguments, TVariant& result) {
  for (const TItem& item : FItems) {
    if (!Text::Same(item.Name, name)) continue;
    // With one argument, the new value, the script tries to replace the item itself. With more, as
    // in Item(3) = 5, the call goes to the default member, id 0.
    if (kind == TInvokeKind::Put && arguments.size() == 1) Fail(IllegalAssignment, name);
    result = item.Object;
    if (!arguments.empty()) result = ObjectOf(TVariant(result), name)->Invoke(0, kind, arguments);
    return true;
  }
  // An index stays usable if the called object adds items, an iterator might not. An object that
  // answers UnknownName is passed over and the next one is tried; other errors go to the caller.
  for (size_t i = 0; i < FItems.size(); ++i) {
    if (!FItems[i].GlobalMembers) continue;
    auto object = FItems[i].Object.ToObject<IDispatch>();
    int id = object ? object->GetIDOfName(name) : -1;
    if (id == -1) continue;
    try {
      result = InvokeMember(*object, name, id, kind, arguments);
      return true;
    } catch (const EDispatchError& e) {
      if (e.Code != EDispatchError::UnknownName) throw;
    }
  }
  return false;
}

// Must be called from a catch block, since it rethrows the current exception. A position is set
// only if there is none yet, so the innermost statement wins over the calls around it.
void TRuntime::Locate(const TFrame& frame, TPosition position) {
  CheckStop();  // a stop also ends the program that a call waits for: that is no failure of the script
  auto place = [&](EScriptError& error) {
    if (error.Line != 0) return;
    error.Unit = frame.Procedure.Unit;
    error.Line = position.Line;
    error.Column = position.Column;
  };
  try {
    throw;
  } catch (const EScriptStopped&) {
    throw;
  } catch (EScriptError& error) {
    place(error);
    throw;
  } catch (const std::exception& e) {
    EScriptError error = AsScriptError(e, "VBScript runtime error");
    place(error);
    throw error;
  }
}

// Also needs a current exception. It returns only when the error went into Err under ResumeNext,
// and the caller can then go on; otherwise the exception travels on with its position.
void TRuntime::Handle(TFrame& frame, TPosition position) {
  try {
    Locate(frame, position);
  } catch (const EScriptError& error) {
    if (!frame.ResumeNext || error.EndsScript || (error.IsForWindows && !LooksAtErrors)) throw;
    Err->Set(error);
  }
}

// Frees long chains of objects without recursion. If A holds B and B holds C, freeing A's fields
// destroys B, whose destructor calls Bury again; that call just queues B's fields and returns, and
// the outer loop frees them next. Without this a long linked list would use up the stack.
void TRuntime::Bury(std::vector<TVariant> fields) {
  FGraves.push_back(std::move(fields));
  if (FIsBurying) return;
  FIsBurying = true;
  while (!FGraves.empty()) {
    std::vector<TVariant> next = std::move(FGraves.back());
    FGraves.pop_back();
  }
  FIsBurying = false;
}

std::shared_ptr<TInstance> TInstance::Make(TRuntime& runtime, const TClassInfo& info) { return {new TInstance(runtime, info), Free}; }

void TInstance::Free(TInstance* gone) {
  if (std::this_thread::get_id() != gone->FThread) {
    // This copy keeps the mutex alive: once the object is in the list and the lock is released,
    // Clear may delete it on the script's thread.
    const auto leftBehind = gone->FLeftBehind;
    std::lock_guard guard(leftBehind->Guard);
    if (!leftBehind->HasScriptEnded) return leftBehind->Objects.push_back(gone);
  }
  delete gone;
}

// Afterwards the destructor returns at once: no Class_Terminate, and no access to a runtime that
// may be gone.
void TInstance::Leave(std::vector<TVariant>& fields) {
  FRuntime = nullptr;
  std::move(Fields.begin(), Fields.end(), std::back_inserter(fields));
  Fields.clear();
}

TInstance::TInstance(TRuntime& runtime, const TClassInfo& info)
    : Info(&info), Fields(info.FieldCount), FRuntime(&runtime), FLeftBehind(runtime.LeftBehind) {
  // Comes before the registration, because NewArray can throw and Instances would then keep a
  // pointer to an object that was never finished.
  for (const TArrayInfo& array : info.Arrays) Fields[array.Index] = NewArray(array.Bounds);
  runtime.Instances.insert(this);
}

// Takes over the fields of a dying object, so that Class_Terminate has a living Me although the
// last reference is gone. FIsTerminated keeps it from running a second time.
TInstance::TInstance(TInstance& gone)
    : Info(gone.Info), Fields(std::move(gone.Fields)), FRuntime(gone.FRuntime), FLeftBehind(gone.FLeftBehind), FIsTerminated(true) {
  FRuntime->Instances.insert(this);
}

TInstance::~TInstance() {
  if (!FRuntime) return;
  FRuntime->Instances.erase(this);
  const TMember* end = FIsTerminated ? nullptr : Info->Find("Class_Terminate");
  if (end && end->Call) {
    try {
      // If the script stores Me somewhere, this successor lives on with the fields. Otherwise it
      // goes at the end of the block and buries them itself, and the Bury below gets an empty
      // list.
      std::shared_ptr<TInstance> last(new TInstance(*this), Free);
      std::vector<TVariant> none;
      FRuntime->Call(*end->Call, last, none);
    } catch (const std::exception&) {
      // Nobody waits for the end of an object.
    }
  }
  FRuntime->Bury(std::move(Fields));
}

int TInstance::GetIDOfName(std::string_view name) {
  const TMember* member = Runtime() ? Info->Find(name) : nullptr;
  // Ids are positions plus one, because 0 stands for the default member: the first member has id
  // 1. Private members look unknown from outside.
  return member && member->IsPublic ? int(member - Info->Members.data()) + 1 : -1;
}

TVariant TInstance::Invoke(int id, TInvokeKind kind, std::vector<TVariant>& arguments) {
  TRuntime* const runtime = Runtime();
  // Default 2 becomes id 3 and so Members[2]. Without a default member, -1 becomes 0 and the next
  // line rejects it.
  if (id == 0 && runtime) id = Info->Default + 1;
  if (id <= 0 || !runtime) throw EDispatchError(EDispatchError::MemberNotFound);
  const TMember& member = Info->Members.at(size_t(id - 1));
  bool isPut = kind == TInvokeKind::Put;
  if (member.Field >= 0) {
    TVariant& field = Fields[size_t(member.Field)];
    if (arguments.size() != size_t(isPut)) throw EDispatchError(EDispatchError::BadParamCount);
    if (isPut) Store(field, arguments[0]);
    return isPut ? TVariant() : CopyOf(field);
  }
  // The last argument of a Put is the new value. An object goes to Set if there is one and
  // otherwise to Let.
  const TProcedure* procedure = !isPut                                      ? (member.Get ? member.Get : member.Call)
                                : arguments.back().IsObject() && member.Set ? member.Set
                                                                            : member.Let;
  if (!procedure) throw EDispatchError(EDispatchError::MemberNotFound);
  return runtime->Call(*procedure, Self<TInstance>(), arguments);
}

TVariant TInstance::Get(const TMember& member, const TArguments& arguments, TFrame& caller) {
  const TProcedure* procedure = member.Get ? member.Get : member.Call;
  if (!procedure) Fail(NoSuchMember, member.Name);
  return FRuntime->Call(*procedure, Self<TInstance>(), arguments, caller);
}

// Unlike Invoke, this goes by the kind of statement and not by the value: with isSet there is no
// way back to Let.
void TInstance::Put(const TMember& member, const TArguments& arguments, TFrame& caller, const TVariant& value, bool isSet) {
  const TProcedure* procedure = isSet ? member.Set : member.Let;
  if (!procedure) Fail(NoSuchMember, member.Name);
  FRuntime->Call(*procedure, Self<TInstance>(), arguments, caller, &value);
}

// Tells three failures apart: no object at all, an object variable that holds nothing, and an
// object without IDispatch.
std::shared_ptr<IDispatch> ObjectOf(const TVariant& value, std::string_view name) {
  if (!value.IsObject()) Fail(ObjectRequired, name);
  auto object = value.ToObject();
  if (!object) Fail(ObjectNotSet, name);
  auto dispatch = Supports<IDispatch>(object);
  if (!dispatch) Fail(NoSuchMember, name);
  return dispatch;
}

// The bounds are element counts: {6, 3} makes 18 items, and an empty list an array without items.
// Dividing the limit of 2^40 before multiplying keeps the product from overflowing.
TVariant NewArray(const std::vector<size_t>& bounds) {
  size_t count = bounds.empty() ? 0 : 1;
  for (size_t bound : bounds) {
    if (bound && count > (size_t(1) << 40) / bound) Fail(OutOfMemory);
    count *= bound;
  }
  auto array = std::make_shared<TVariantArray>();
  array->Bounds = bounds;
  array->Items.resize(count);
  return array;
}

void TErrObject::Set(const EScriptError& error) {
  Clear();
  Number = error.Number;
  Description = error.Message();
  Source = error.Source;
  HelpFile = error.HelpFile;
  HelpContext = error.HelpContext;
}

void TErrObject::Clear() {
  Number = HelpContext = 0;
  Description = Source = HelpFile = {};
}

// The language's own number for what a system call or another object would answer.
static int OwnNumber(int number) {
  const uint32_t code = uint32_t(number);
  // 0x800A01B6 becomes 0x1B6, which is 438. Numbers that match none of the cases stay as they are.
  if (code >> 16 == 0x800A) return int(code & 0xFFFF);
  return code == 0x8007000E ? int(OutOfMemory) : code == 0x80070057 ? int(InvalidCall) : number;
}

// The order is number, source, description, help file, help context. Omitted ones get defaults,
// the description that of the number.
void TErrObject::Raise(std::vector<TVariant>& arguments) {
  if (arguments.empty() || arguments.size() > 5) Fail(WrongArgumentCount, "Raise");
  auto text = [&](size_t i, std::string otherwise) {
    return i < arguments.size() && !IsMissing(arguments[i]) ? TextOf(arguments[i]) : otherwise;
  };
  const int number = OwnNumber(LongOf(arguments[0]));
  // Tested after the conversion, so 0x800A0000 is refused like a plain 0.
  if (number == 0) Fail(InvalidCall, "Raise");
  EScriptError error(number, text(2, ScriptErrorText(number)), text(1, "VBScript runtime error"));
  error.HelpFile = text(3, "");
  if (arguments.size() > 4 && !IsMissing(arguments[4])) error.HelpContext = LongOf(arguments[4]);
  throw error;
}

// clang-format off
const TClass& TErrObject::Class() {
  static const TClass& info = Describe<TErrObject>("Err")
      .Published<&TErrObject::Number>("Number").StandsForObject()
      .Published<&TErrObject::Description>("Description")
      .Published<&TErrObject::Source>("Source")
      .Published<&TErrObject::HelpFile>("HelpFile")
      .Published<&TErrObject::HelpContext>("HelpContext")
      .Method<&TErrObject::Clear>("Clear")
      .ScriptMethod<&TErrObject::Raise>("Raise");
  return info;
}

}  // namespace Brantex::VB
