#include "Core/Scripting/Python/Script.h"

#include <unistd.h>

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
class TWorker : public std::enable_shared_from_this<TWorker> {
 public:
  static void Do(std::function<void()> job) {
    std::shared_ptr<TWorker> worker = TakeIdle();
    if (!worker) {
      worker = std::make_shared<TWorker>();
      std::thread([worker] { worker->Work(); }).detach();
    }
    worker->FJobs.Push(std::move(job));
  }

 private:
  struct TIdle {
    std::mutex Lock;
    std::vector<std::shared_ptr<TWorker>> Workers;
  };
  static TIdle& Idle() {
    static auto* idle = new TIdle;
    return *idle;
  }
  static std::shared_ptr<TWorker> TakeIdle() {
    std::lock_guard lock(Idle().Lock);
    if (Idle().Workers.empty()) return nullptr;
    auto worker = Idle().Workers.back();
    Idle().Workers.pop_back();
    return worker;
  }

  void Work() {
    SetThreadName("Python scripts");
    while (auto job = FJobs.Pop()) {
      (*job)();
      job.reset();
      if (!ProgramsOfThread(gettid()).empty()) return;  // a stop of the next script would end what this one has left running
      std::lock_guard lock(Idle().Lock);
      Idle().Workers.push_back(shared_from_this());
    }
  }

  TMessageQueue<std::function<void()>> FJobs;
};

}  // namespace

void TScript::Run(const std::shared_ptr<TObject>& names, const std::stop_token& stop) {
  if (stop.stop_requested()) throw EScriptStopped();
  TFinally leave([&] { FRun->Leave(); });
  FNames = names;
  TWorker::Do([self = shared_from_this()] { self->Work(); });
  FRun->Serve(stop);
  if (!HasEnded(0)) {
    FRun->Leave();
    Interrupt();
    if (!HasEnded(kPatience)) throw EScriptStopped();
  }
  if (FFailure && stop.stop_requested()) throw EScriptStopped();
  if (FFailure) throw *FFailure;
}

// An exception ends Python code, but no call of the system that it waits for; where that is a program, it is ended. Code that handles every
// exception gets another one.
void TScript::Interrupt() {
  std::thread([self = shared_from_this()] {
    for (int pause = 50; !self->HasEnded(0); pause = std::min(pause * 2, 1000)) {
      int thread;
      {
        TLock lock;
        thread = self->FThreadId;
        if (self->FThread) PyThreadState_SetAsyncExc(self->FThread, Prelude("Stopped"));
      }
      for (int program : ProgramsOfThread(thread)) KillTree(program);
      self->HasEnded(pause);
    }
  }).detach();
}

// ---- The script's thread ---------------------------------------------------------------------------------------------------------------

void TScript::Work() {
  {
    TLock lock;
    tCurrent = weak_from_this();
    Running().push_back(this);
    FThread = PyThread_get_thread_ident();
    FThreadId = gettid();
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
    FThread = 0;
    FThreadId = 0;
    std::erase(Running(), this);
  }
  FEnd.set_value();
  FRun->EndServing();
}

void TScript::Execute() {
  TRef units(PyList_New(0)), variables(PyDict_New());
  for (const TScriptUnit& unit : Units)
    PyList_Append(units, TRef(PyTuple_Pack(2, static_cast<PyObject*>(ToPython(unit.Name)), static_cast<PyObject*>(ToPython(unit.Text)))));
  for (TVariable& v : Variables) PyDict_SetItem(variables, ToPython(v.Name), ToPython(FRun, std::exchange(v.Value, {})));
  TRef site = ToPython(FRun, std::exchange(FNames, nullptr), false);
  TRef answer(PyObject_CallFunction(Prelude("run"), "OOOO", static_cast<PyObject*>(site), static_cast<PyObject*>(ToPython(LibraryFolder)),
                                    static_cast<PyObject*>(units), static_cast<PyObject*>(variables)));
  for (int i = 0; i < 3; ++i) {
    if (!FLines[i].empty()) Write(TStream(i), "\n");
  }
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

std::shared_ptr<TScript> TScript::Current() {
  if (auto script = tCurrent.lock()) return script;
  return Running().size() == 1 ? Running().front()->shared_from_this() : nullptr;
}

void TScript::Follow(const std::shared_ptr<TScript>& script) { tCurrent = script; }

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
  const std::vector<std::string> lines = Text::SplitLines(std::string_view(rest).substr(0, end + 1));
  rest.erase(0, end + 1);
  OnRunThread([&] {
    for (const std::string& line : lines) OnLine(stream, line);
  });
}

void TScript::WriteLine(TStream stream, const std::string& line) {
  OnRunThread([&] { OnLine(stream, line); });
}

}  // namespace Brantex::Python
