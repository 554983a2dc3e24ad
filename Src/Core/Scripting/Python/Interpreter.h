#pragma once
#include <Python.h>

#include <atomic>
#include <string>
#include <string_view>
#include <utility>

#include "Platform/Exception.h"

namespace Brantex::Python {

// Brings the interpreter of this process to life; later calls do nothing. Raises where it can't be had.
void Start();
extern std::atomic<int> ScriptsAtWork;  // also those that a stop has left behind
PyObject* Prelude(const char* name);    // borrowed; something that the prelude defines

// Python's global lock, which everything below and in Objects.h needs.
class TLock {
 public:
  ~TLock() { PyGILState_Release(FState); }
  TLock() = default;
  TLock(const TLock&) = delete;

 private:
  const PyGILState_STATE FState = PyGILState_Ensure();
};

// Lets other threads have the lock while this one does no Python.
class TUnlocked {
 public:
  ~TUnlocked() { PyEval_RestoreThread(FState); }
  TUnlocked() = default;
  TUnlocked(const TUnlocked&) = delete;

 private:
  PyThreadState* const FState = PyEval_SaveThread();
};

// A call of the interpreter has failed; the interpreter knows why.
struct EPythonFailure : Exception {
  EPythonFailure() : Exception("Python has failed") {}
};

// Owns a reference. Made from the result of a call, it raises EPythonFailure when that is none.
class TRef {
 public:
  explicit TRef(PyObject* object) : FObject(object) {
    if (!object) throw EPythonFailure();
  }
  TRef(TRef&& other) noexcept : FObject(std::exchange(other.FObject, nullptr)) {}
  TRef& operator=(TRef&& other) noexcept {
    std::swap(FObject, other.FObject);
    return *this;
  }
  ~TRef() { Py_XDECREF(FObject); }
  operator PyObject*() const { return FObject; }
  PyObject* Release() { return std::exchange(FObject, nullptr); }

 private:
  PyObject* FObject;
};

TRef ToPython(std::string_view text);
std::string TextOf(PyObject* text);

}  // namespace Brantex::Python
