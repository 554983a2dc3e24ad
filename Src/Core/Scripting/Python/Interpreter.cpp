#include "Core/Scripting/Python/Interpreter.h"

#include <dlfcn.h>
#include <fcntl.h>
#include <pthread.h>
#include <signal.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <future>
#include <thread>

#include "Core/Process/FromWindows.h"
#include "Core/Scripting/Python/Objects.h"
#include "Core/Scripting/Python/Prelude.h"
#include "Core/Scripting/Python/Script.h"
#include "Platform/Text.h"
#include "Platform/Threads.h"

namespace Brantex::Python {
namespace {

// The program that belongs to the library. It tells where the modules lie; another one may come first on the PATH.
constexpr const wchar_t* kProgram = L"/usr/bin/python3";

void Check(const PyStatus& status) {
  if (PyStatus_Exception(status)) throw Exception(status.err_msg ? status.err_msg : "The interpreter could not be started");
}

// Modules written in C expect the interpreter's names among those of the program.
void ShareNames() {
  Dl_info library{};
  dladdr(reinterpret_cast<void*>(&Py_IsInitialized), &library);
  dlopen(library.dli_fname, RTLD_NOW | RTLD_GLOBAL | RTLD_NOLOAD);
}

// With each thread that enters it, the interpreter takes a few pages from the system, and gives them back when that thread leaves. Both are slow
// while other threads run.
void KeepSmallBlocks() {
  constexpr size_t kSmall = 64 << 10;
  static PyObjectArenaAllocator system;
  PyObject_GetArenaAllocator(&system);
  PyObjectArenaAllocator own{
      nullptr, [](void*, size_t size) { return size <= kSmall ? std::malloc(size) : system.alloc(system.ctx, size); },
      [](void*, void* block, size_t size) { size <= kSmall ? std::free(block) : system.free(system.ctx, block, size); }};
  PyObject_SetArenaAllocator(&own);
}

struct TFault {
  std::string Text;
  bool EndsScript = false;  // it would write to a drive or share that isn't there, or to a\b where a/b is meant
};

// Where the path that is opened, looked into or made stands among the arguments of one of Python's events; -1 for all others.
int PlaceOfPath(std::string_view event) {
  for (const char* first :
       {"open", "glob.glob", "os.listdir", "os.mkdir", "os.scandir", "pathlib.Path.glob", "pathlib.Path.rglob", "sqlite3.connect"}) {
    if (event == first) return 0;
  }
  return event == "os.rename" || event == "os.link" || event == "os.symlink" ? 1 : -1;
}

bool IsWritten(std::string_view event, PyObject* arguments) {
  if (event != "open") return event == "sqlite3.connect" || event == "os.mkdir" || PlaceOfPath(event) == 1;
  PyObject* const flags = PyTuple_GET_SIZE(arguments) > 2 ? PyTuple_GET_ITEM(arguments, 2) : Py_None;
  return PyLong_Check(flags) && (PyLong_AsLong(flags) & (O_ACCMODE | O_CREAT)) != O_RDONLY;
}

std::string TextOfPath(PyObject* path) {
  PyObject* const name = PyOS_FSPath(path);  // of a Path, too
  if (!name) PyErr_Clear();
  const std::string text = name && PyUnicode_Check(name) ? TextOf(name) : std::string();
  Py_XDECREF(name);
  return text;
}

// What deletes a folder has asked for that itself: the names in it come with the folder's number.
bool TakesAway(std::string_view event, PyObject* arguments) {
  if (event == "shutil.rmtree" || event == "shutil.move") return true;
  if (event != "os.remove" && event != "os.rmdir" && event != "os.rename") return false;
  PyObject* const folder = PyTuple_GET_ITEM(arguments, event == "os.rename" ? 2 : 1);
  return !PyLong_Check(folder) || PyLong_AsLong(folder) == -1;
}

TFault FaultOfTaken(PyObject* path, TScript& script) { return {script.WrittenNames().WhyNot(TextOfPath(path)), true}; }

TFault FaultOfPath(PyObject* path, bool isWritten) {
  const std::string text = TextOfPath(path);
  const bool isDrive = isWritten && text.size() > 1 && std::isalpha(uint8_t(text[0])) && text[1] == ':';
  if (!isDrive && (text.find('\\') == text.npos || access(text.c_str(), F_OK) == 0))
    return {};                                                  // an earlier run may have made a folder "D:"
  const std::string why = FromWindows::WhyNoPlace(text + "/");  // of "D:", too
  return why.empty() ? TFault{FromWindows::WhyOtherName(text, {}), isWritten} : TFault{text + " " + why, isWritten};
}

// It only looks into the interpreter, as the end of a script does.
bool IsOfInterpreter(std::string_view event) { return event.starts_with("object.") || event.starts_with("sys."); }

TFault FaultOfProgram(PyObject* words) {
  std::vector<std::string> command;
  for (Py_ssize_t i = 0; PyList_Check(words) && i < PyList_GET_SIZE(words); ++i) {
    PyObject* const word = PyList_GET_ITEM(words, i);
    command.push_back(PyUnicode_Check(word) ? TextOf(word) : std::string());
  }
  if (command.empty()) return {};
  const bool isOfShell = command.size() > 2 && command[0] == "/bin/sh" && command[1] == "-c";
  const auto found = isOfShell ? FromWindows::FindIn(TShellText(command[2]), {})
                               : FromWindows::FindIn(command[0], std::vector<std::string>(command.begin() + 1, command.end()), {});
  const auto target = std::ranges::find_if(found, &FromWindows::TFinding::IsTarget);
  if (target != found.end()) return {target->Text, true};
  const auto fault = std::ranges::find_if(found, &FromWindows::TFinding::IsFault);
  if (fault != found.end()) return {fault->Text};
  const bool isOpen = isOfShell && TShellText(command[2]).IsQuoted();  // cp "a" "b\"
  return {isOpen ? "A quote isn't closed, and no shell would run this: behind \"\\\" it is a letter" : ""};
}

// To Python D:\x is the name of a file in the present folder, and a shell that can't find "copy" is no error: what follows mostly deletes the source.
int RefuseWhatIsForWindows(const char* event, PyObject* arguments, void*) {
  const std::string_view name = event;
  const auto script = TScript::OfThread();
  const int place = PlaceOfPath(name);
  TFault fault;
  if (script && script->Ending()) fault.Text = IsOfInterpreter(name) ? "" : script->Ending()->Message();
  else if (name == "subprocess.Popen") fault = FaultOfProgram(PyTuple_GET_ITEM(arguments, 1));
  else if (place >= 0) fault = FaultOfPath(PyTuple_GET_ITEM(arguments, place), IsWritten(name, arguments));
  if (fault.Text.empty() && script && TakesAway(name, arguments)) fault = FaultOfTaken(PyTuple_GET_ITEM(arguments, 0), *script);
  if (fault.Text.empty()) return 0;
  if (fault.EndsScript && script) script->End(fault.Text);
  if (name == "os.scandir") PyErr_SetString(PyExc_RuntimeError, fault.Text.c_str());  // os.walk passes over each OSError, and finds nothing
  else PyErr_SetObject(PyExc_FileNotFoundError, TRef(Py_BuildValue("(is)", ENOENT, fault.Text.c_str())));
  return -1;
}

void Initialize() {
  PySys_AddAuditHook(RefuseWhatIsForWindows, nullptr);
  PyPreConfig early;
  PyPreConfig_InitIsolatedConfig(&early);
  early.utf8_mode = 1;
  Check(Py_PreInitialize(&early));
  KeepSmallBlocks();
  PyConfig config;
  PyConfig_InitIsolatedConfig(&config);
  config.user_site_directory = 1;
  PyStatus status = PyConfig_SetString(&config, &config.executable, kProgram);
  if (!PyStatus_Exception(status)) status = Py_InitializeFromConfig(&config);
  PyConfig_Clear(&config);
  Check(status);
}

PyObject* RunPrelude() {
  TRef names(PyDict_New());
  PyDict_SetItemString(names, "__builtins__", PyEval_GetBuiltins());
  PyDict_SetItemString(names, "__name__", TRef(PyUnicode_FromString("corvane")));
  PyDict_SetItemString(names, "engine", TRef(NewEngineModule()));
  TRef(PyRun_String(kPrelude, Py_file_input, names, names));
  return names.Release();
}

// A copy of this process, made by fork, must not act for the run on a signal that was sent to it alone.
void KeepSignalsApart() {
  static thread_local sigset_t before;
  const auto prepare = [] {
    sigset_t all;
    sigfillset(&all);
    pthread_sigmask(SIG_SETMASK, &all, &before);
  };
  const auto restore = [] { pthread_sigmask(SIG_SETMASK, &before, nullptr); };
  const auto forget = [] {
    for (int number = 1; number < 32; ++number) {
      struct sigaction action {};
      if (sigaction(number, nullptr, &action) == 0 && action.sa_handler != SIG_DFL && action.sa_handler != SIG_IGN) signal(number, SIG_DFL);
    }
    pthread_sigmask(SIG_SETMASK, &before, nullptr);
  };
  pthread_atfork(prepare, restore, forget);
}

// What scripts have given to "atexit". Code that a stop has left behind may hold the lock for ever.
void RunExitFunctions() {
  if (ScriptsAtWork > 0) return;
  auto isDone = std::make_shared<std::promise<void>>();
  std::future<void> end = isDone->get_future();
  std::thread([isDone] {
    {
      TLock lock;
      try {
        TRef module(PyImport_ImportModule("atexit"));
        TRef(PyObject_CallMethod(module, "_run_exitfuncs", nullptr));
      } catch (const EPythonFailure&) {
        PyErr_Clear();
      }
    }
    isDone->set_value();
  }).detach();
  end.wait_for(std::chrono::seconds(10));
}

PyObject* gPrelude = nullptr;  // for the life of the process, as the interpreter itself

}  // namespace

std::atomic<int> ScriptsAtWork = 0;

void Start() {
  // Python can't be started twice, not even after a failure.
  static const std::string failure = [] {
    try {
      struct sigaction onInterrupt {};
      sigaction(SIGINT, nullptr, &onInterrupt);
      TFinally keep([&] { sigaction(SIGINT, &onInterrupt, nullptr); });  // the host's, which Python would only note
      ShareNames();
      Initialize();
      TFinally unlock([] { PyEval_SaveThread(); });
      gPrelude = RunPrelude();
      KeepSignalsApart();
      std::atexit(RunExitFunctions);
      return std::string();
    } catch (const std::exception& e) {
      return std::string(e.what());
    }
  }();
  if (!failure.empty()) throw Exception(failure);
}

PyObject* Prelude(const char* name) { return PyDict_GetItemString(gPrelude, name); }

TRef ToPython(std::string_view text) { return TRef(PyUnicode_DecodeUTF8(text.data(), Py_ssize_t(text.size()), "replace")); }

std::string TextOf(PyObject* text) {
  TRef bytes(PyUnicode_AsEncodedString(text, "utf-8", "replace"));
  return {PyBytes_AS_STRING(static_cast<PyObject*>(bytes)), size_t(PyBytes_GET_SIZE(static_cast<PyObject*>(bytes)))};
}

}  // namespace Brantex::Python
