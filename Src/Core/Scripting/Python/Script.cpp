#include "Core/Scripting/Python/Script.h"

#include <unistd.h>

#include "Core/Variables/ScriptValues.h"
#include "Platform/Process.h"
#include "Platform/Text.h"

namespace Brantex::Python {
namespace {

// The statics here are never freed: threads may outlive the program's end.
constexpr int kPatience = 2000;  // milliseconds that a stopped script has for its own end

// Both under Python's lock.
thread_local std::weak_ptr<TScript> tCurrent;
std::vector<TScript*>& Running() {
  static auto* running = new std::vector<TScript*>;
  return *running;
}

// A thread that runs one script after another: on a busy machine a new one would have to wait for its first turn.
// It belongs to the thread of a run that has made it, since the two have one current folder: that of their branch.
class TWorker : public std::enable_shared_from_this<TWorker> {
 public:
  // `tell` comes last: who hears of the end finds the thread free for the next script.
  static void Do(std::function<void()> work, std::function<void()> tell) {
    static thread_local TOwner owner;
    std::shared_ptr<TWorker> worker = owner.Idle->Take();
    if (!worker) {
      worker = std::make_shared<TWorker>();
      worker->FIdle = owner.Idle;
      std::thread([worker] { worker->Work(); }).detach();
    }
    worker->FJobs.Push({std::move(work), std::move(tell)});
  }

 private:
  struct TIdle {
    std::mutex Lock;
    std::vector<std::shared_ptr<TWorker>> Workers;
    bool HasOwner = true;

    std::shared_ptr<TWorker> Take() {
      std::lock_guard lock(Lock);
      if (Workers.empty()) return nullptr;
      auto worker = Workers.back();
      Workers.pop_back();
      return worker;
    }
  };
  struct TOwner {
    const std::shared_ptr<TIdle> Idle = std::make_shared<TIdle>();
    ~TOwner() {
      std::lock_guard lock(Idle->Lock);
      Idle->HasOwner = false;
      for (auto& worker : std::exchange(Idle->Workers, {})) worker->FJobs.Close();
    }
  };

  void Work() {
    SetThreadName("Python scripts");
    while (auto job = FJobs.Pop()) {
      std::exchange(job->Work, nullptr)();
      const bool isFree = !HasPrograms() && BecomeIdle();  // a stop of the next script would end what this one has left running
      job->Tell();
      if (!isFree) return;
    }
  }
  bool BecomeIdle() {
    std::lock_guard lock(FIdle->Lock);
    if (FIdle->HasOwner) FIdle->Workers.push_back(shared_from_this());
    return FIdle->HasOwner;
  }

  struct TJob {
    std::function<void()> Work, Tell;
  };
  std::shared_ptr<TIdle> FIdle;
  TMessageQueue<TJob> FJobs;
};

// What Python keeps for a project, as long as there is one. Under Python's lock.
TRef ModulesOf(const std::shared_ptr<TObject>& project) {
  struct TKnown {
    std::weak_ptr<TObject> Project;
    TRef Modules;
  };
  static auto* known = new std::vector<TKnown>;
  if (!project) return TRef(Py_NewRef(Py_None));
  std::vector<TKnown> gone;  // freed last: that may run Python code
  for (size_t i = known->size(); i-- > 0;) {
    if (!(*known)[i].Project.expired()) continue;
    gone.push_back(std::move((*known)[i]));
    known->erase(known->begin() + ptrdiff_t(i));
  }
  for (const TKnown& k : *known) {
    if (k.Project.lock() == project) return TRef(Py_NewRef(k.Modules));
  }
  TRef modules(PyObject_CallNoArgs(Prelude("Project")));
  known->push_back({project, TRef(Py_NewRef(modules))});
  return modules;
}

// A line that is written over and over, which programs do on the error output to keep their results apart from it.
bool IsProgressBar(std::string_view line) { return line.substr(0, line.find_last_not_of('\r') + 1).find('\r') != line.npos; }

std::string LastState(std::string_view line) {
  std::string last;
  for (std::string& state : Text::Split(line, '\r')) {
    if (!Text::IsBlank(state)) last = std::move(state);
  }
  return last;
}

}  // namespace

void TScript::Run(const std::shared_ptr<TObject>& names, const std::stop_token& stop) {
  if (stop.stop_requested()) throw EScriptStopped();
  TFinally leave([&] { FRun->Leave(); });
  FNames = names;
  TWorker::Do([self = shared_from_this()] { self->Work(); },
              [self = shared_from_this()] {
                self->FEnd.set_value();
                self->FRun->EndServing();
              });
  FRun->Serve(stop);
  if (!HasEnded(stop.stop_requested() ? 0 : kPatience)) {  // a script that does nothing more mostly ends by itself
    FRun->Leave();
    const std::future<void> areThreadsEnded = Interrupt();
    if (HasEnded(kPatience)) areThreadsEnded.wait_for(std::chrono::milliseconds(kPatience));
    else if (stop.stop_requested()) throw EScriptStopped();
  }
  if (FFailure && stop.stop_requested()) throw EScriptStopped();
  if (FFailure) throw *FFailure;
}

std::future<void> TScript::Interrupt() {
  std::promise<void> end;
  std::future<void> isEnded = end.get_future();
  std::thread([self = shared_from_this(), end = std::move(end)]() mutable {
    for (int pause = 50; !self->HasEnded(0); pause = std::min(pause * 2, 1000)) {
      self->InterruptThreads();
      self->HasEnded(pause);
    }
    for (int i = 0; i < 30 && self->InterruptThreads(); ++i) std::this_thread::sleep_for(std::chrono::milliseconds(10));
    end.set_value();
  }).detach();
  return isEnded;
}

// An exception ends Python code, but no call of the system that it waits for; where that is a program, it is ended. Code that handles every
// exception, as pools of threads do, gets another one. False where no thread is left.
bool TScript::InterruptThreads() {
  std::vector<int> programs;
  bool hasThreads;
  {
    TLock lock;
    hasThreads = !FThreads.empty();
    for (const auto& [id, thread] : FThreads) {
      PyThreadState_SetAsyncExc(thread, Prelude("Stopped"));
      std::ranges::copy(ProgramsOfThread(id), std::back_inserter(programs));
    }
  }
  for (int program : programs) KillTree(program);
  return hasThreads;
}

// ---- The script's thread ---------------------------------------------------------------------------------------------------------------

void TScript::Work() {
  ++ScriptsAtWork;
  {
    TLock lock;
    Follow(shared_from_this());
    Running().push_back(this);
    try {
      Execute();
    } catch (const EPythonFailure&) {  // of a value that the engine can't take, or a late interrupt
      PyObject *kind, *value, *trace;
      PyErr_Fetch(&kind, &value, &trace);
      PyErr_NormalizeException(&kind, &value, &trace);
      FFailure.emplace(ScriptErrors::TypeMismatch, TextOf(TRef(PyObject_Str(value))), "Python runtime error");
      for (PyObject* object : {kind, value, trace}) Py_XDECREF(object);
    } catch (const std::exception& e) {
      FFailure = AsScriptError(e, "Python runtime error");
    }
    Follow(nullptr);
    std::erase(Running(), this);
  }
  --ScriptsAtWork;
}

void TScript::Execute() {
  TRef units(PyList_New(0)), variables(PyDict_New());
  for (const TScriptUnit& unit : Units)
    PyList_Append(units, TRef(PyTuple_Pack(2, static_cast<PyObject*>(ToPython(unit.Name)), static_cast<PyObject*>(ToPython(unit.Text)))));
  for (TVariable& v : Variables) PyDict_SetItem(variables, ToPython(v.Name), ToPython(FRun, std::exchange(v.Value, {})));
  TRef site = ToPython(FRun, std::exchange(FNames, nullptr), false);
  TRef answer(PyObject_CallFunction(Prelude("run"), "OOOOOi", static_cast<PyObject*>(ModulesOf(Project)), static_cast<PyObject*>(site),
                                    static_cast<PyObject*>(ToPython(LibraryFolder)), static_cast<PyObject*>(units),
                                    static_cast<PyObject*>(variables), int(IsCondition)));
  EndLines();
  PyObject *values, *failure, *text, *unit;
  if (!PyArg_ParseTuple(answer, "OO", &values, &failure)) throw EPythonFailure();
  if (failure == Py_None) {
    for (size_t i = 0; i < Variables.size(); ++i) {
      if (Variables[i].IsReadBack) Variables[i].Value = FromPython(PyList_GetItem(values, Py_ssize_t(i)));
    }
    return;
  }
  int isSyntax, line, column;
  if (!PyArg_ParseTuple(failure, "UpUii", &text, &isSyntax, &unit, &line, &column)) throw EPythonFailure();
  FFailure.emplace(isSyntax ? ScriptErrors::SyntaxError : ScriptErrors::EngineFailure, TextOf(text),
                   isSyntax ? "Python compilation error" : "Python runtime error");
  FFailure->Unit = TextOf(unit);
  FFailure->Line = line;
  FFailure->Column = column;
}

void TScript::EndLines() {
  for (int i = 0; i < 2; ++i) {
    if (!FLines[i].empty()) Write(TStream(i), FLines[i].ends_with('\r') ? " \n" : "\n");  // what was to be written over
  }
}

std::string FindSyntaxError(const std::string& text, int& line, int& column, bool isCondition) {
  TLock lock;
  TRef answer(PyObject_CallFunction(Prelude("find_syntax_error"), "Oi", static_cast<PyObject*>(ToPython(text)), int(isCondition)));
  PyObject* message;
  if (!PyArg_ParseTuple(answer, "Uii", &message, &line, &column)) throw EPythonFailure();
  return TextOf(message);
}

std::shared_ptr<TScript> TScript::OfThread() { return tCurrent.lock(); }

std::shared_ptr<TScript> TScript::Current() {
  if (auto script = OfThread()) return script;
  return Running().size() == 1 ? Running().front()->shared_from_this() : nullptr;
}

void TScript::Follow(const std::shared_ptr<TScript>& script) {
  if (const auto before = OfThread()) before->FThreads.erase(gettid());
  if (script) script->FThreads[gettid()] = PyThread_get_thread_ident();
  tCurrent = script;
}

void TScript::OnRunThread(const std::function<void()>& call) {
  const PRunThread run = FRun;  // for a thread that the script has started and that outlives it
  TUnlocked unlocked;
  run->Call(call);
}

void TScript::Write(TStream stream, const std::string& text) {
  std::string& rest = FLines[size_t(stream)];
  rest += text;
  const size_t end = rest.rfind('\n');
  if (end == rest.npos) return;
  std::vector<std::pair<TStream, std::string>> lines;
  for (const std::string& line : Text::Split(std::string_view(rest).substr(0, end), '\n')) {
    if (stream == TStream::Warnings && IsProgressBar(line)) {
      if (std::string last = LastState(line); !last.empty()) lines.emplace_back(TStream::Warnings, std::move(last));
    } else {
      for (std::string& part : Text::SplitLines(line + "\n")) lines.emplace_back(stream, std::move(part));
    }
  }
  rest.erase(0, end + 1);
  OnRunThread([&] {
    for (const auto& [kind, line] : lines) OnLine(kind, line);
  });
}

void TScript::WriteLine(TStream stream, const std::string& line) {
  OnRunThread([&] { OnLine(stream, line); });
}

}  // namespace Brantex::Python
