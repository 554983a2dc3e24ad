#include "Core/Scripting/Python/Interpreter.h"

#include <dlfcn.h>

#include "Core/Scripting/Python/Objects.h"
#include "Core/Scripting/Python/Prelude.h"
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

void Initialize() {
  PyPreConfig early;
  PyPreConfig_InitIsolatedConfig(&early);
  early.utf8_mode = 1;
  Check(Py_PreInitialize(&early));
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

PyObject* gPrelude = nullptr;  // for the life of the process, as the interpreter itself

}  // namespace

void Start() {
  // Python can't be started twice, not even after a failure.
  static const std::string failure = [] {
    try {
      ShareNames();
      Initialize();
      TFinally unlock([] { PyEval_SaveThread(); });
      gPrelude = RunPrelude();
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
