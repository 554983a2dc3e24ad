#include "Core/Scripting/Python/Objects.h"

#include <datetime.h>

#include "Core/Scripting/DispatchWrapper.h"
#include "Core/Scripting/Python/Script.h"
#include "Platform/Environment.h"

namespace Brantex::Python {
namespace {

// An object that the run's thread keeps for the script.
struct THandle {
  PRunThread Run;
  int Number;
};
constexpr const char* kHandle = "Corvane.Handle";

THandle& HandleOf(PyObject* capsule) {
  auto* handle = static_cast<THandle*>(PyCapsule_GetPointer(capsule, kHandle));
  if (!handle) throw EPythonFailure();
  return *handle;
}

TRef NewHandle(const PRunThread& run, const std::shared_ptr<TObject>& object) {
  auto handle = std::make_unique<THandle>(THandle{run, run->Keep(object)});
  TRef capsule(PyCapsule_New(handle.get(), kHandle, [](PyObject* self) {
    std::unique_ptr<THandle> own(static_cast<THandle*>(PyCapsule_GetPointer(self, kHandle)));
    own->Run->Drop(own->Number);
  }));
  handle.release();
  return capsule;
}

void LoadDates() {
  if (!PyDateTimeAPI) PyDateTime_IMPORT;
}

TVariant NumberOf(PyObject* value) {
  int isTooLarge = 0;
  const int64_t number = PyLong_AsLongLongAndOverflow(value, &isTooLarge);
  if (isTooLarge) return TextOf(TRef(PyObject_Str(value)));  // a fraction would lose its last digits
  return number >= INT32_MIN && number <= INT32_MAX ? TVariant(int(number)) : TVariant(number);
}

TVariant DateOf(PyObject* value) {
  if (!PyDateTime_Check(value)) return EncodeDateTime(PyDateTime_GET_YEAR(value), PyDateTime_GET_MONTH(value), PyDateTime_GET_DAY(value));
  // The engine knows local time only.
  TRef local(PyDateTime_DATE_GET_TZINFO(value) == Py_None ? Py_NewRef(value) : PyObject_CallMethod(value, "astimezone", nullptr));
  PyObject* date = local;
  return EncodeDateTime(PyDateTime_GET_YEAR(date), PyDateTime_GET_MONTH(date), PyDateTime_GET_DAY(date), PyDateTime_DATE_GET_HOUR(date),
                        PyDateTime_DATE_GET_MINUTE(date), PyDateTime_DATE_GET_SECOND(date), PyDateTime_DATE_GET_MICROSECOND(date) / 1000);
}

std::vector<TVariant> ItemsOf(PyObject* sequence) {
  TRef items(PySequence_Fast(sequence, "A sequence was expected"));
  PyObject* list = items;
  std::vector<TVariant> values;
  if (Py_EnterRecursiveCall(" of lists in lists")) throw EPythonFailure();
  TFinally leave([] { Py_LeaveRecursiveCall(); });
  for (Py_ssize_t i = 0; i < PySequence_Fast_GET_SIZE(list); ++i) values.push_back(FromPython(PySequence_Fast_GET_ITEM(list, i)));
  return values;
}

TRef ListOf(const PRunThread& run, const std::vector<TVariant>& values) {
  TRef list(PyList_New(0));
  for (const TVariant& value : values) PyList_Append(list, ToPython(run, value));
  return list;
}

// ---- Calls from the prelude ------------------------------------------------------------------------------------------------------------

PyObject* KindOf(const std::exception& e) {
  if (dynamic_cast<const EScriptStopped*>(&e)) return Prelude("Stopped");
  if (dynamic_cast<const EConvertError*>(&e)) return PyExc_ValueError;
  auto* failure = dynamic_cast<const EDispatchError*>(&e);
  if (!failure || failure->Code == EDispatchError::Failed) return PyExc_RuntimeError;
  if (failure->Code == EDispatchError::BadIndex) return PyExc_IndexError;
  const bool isName = failure->Code == EDispatchError::MemberNotFound || failure->Code == EDispatchError::UnknownName;
  return isName ? PyExc_AttributeError : PyExc_TypeError;
}

// Exceptions end here: the script gets them as its own.
template <class F>
PyObject* Guarded(F call) {
  try {
    return call().Release();
  } catch (const EPythonFailure&) {
  } catch (const std::exception& e) {
    PyErr_SetObject(KindOf(e), ToPython(std::string_view(e.what())));
  }
  return nullptr;
}

void OnObject(const THandle& handle, const std::function<void(IDispatch&)>& call) {
  TUnlocked unlocked;
  auto object = handle.Run->Find(handle.Number);
  handle.Run->Call([&] { call(dynamic_cast<IDispatch&>(*object)); });
}

TRef GetMember(PyObject* owner, const std::string& name) {
  const THandle& handle = HandleOf(owner);
  int id = 0;
  TMemberKind kind{};
  TVariant value;
  OnObject(handle, [&](IDispatch& object) {
    id = FindMember(object, name);
    kind = object.MemberKind(id);
    std::vector<TVariant> none;
    if (kind == TMemberKind::Value) value = WrapForScript(object.Invoke(id, TInvokeKind::Get, none));
  });
  if (kind == TMemberKind::Value) return ToPython(handle.Run, value);
  return TRef(PyObject_CallFunction(Prelude("Member"), "Ois", owner, id, name.c_str()));
}

TRef Invoke(PyObject* owner, int id, TInvokeKind kind, std::vector<TVariant> arguments) {
  TVariant value;
  OnObject(HandleOf(owner), [&](IDispatch& object) { value = WrapForScript(object.Invoke(id, kind, arguments)); });
  return ToPython(HandleOf(owner).Run, value);
}

PyObject* Get(PyObject*, PyObject* arguments) {
  PyObject *owner, *name;
  if (!PyArg_ParseTuple(arguments, "OU", &owner, &name)) return nullptr;
  return Guarded([&] { return GetMember(owner, TextOf(name)); });
}

PyObject* Set(PyObject*, PyObject* arguments) {
  PyObject *owner, *name, *value;
  if (!PyArg_ParseTuple(arguments, "OUO", &owner, &name, &value)) return nullptr;
  return Guarded([&] {
    const std::string text = TextOf(name);
    std::vector<TVariant> values = {FromPython(value)};
    OnObject(HandleOf(owner), [&](IDispatch& object) { object.Invoke(FindMember(object, text), TInvokeKind::Put, values); });
    return TRef(Py_NewRef(Py_None));
  });
}

template <TInvokeKind kKind>
PyObject* InvokeMember(PyObject*, PyObject* arguments) {
  PyObject *owner, *values;
  int id;
  if (!PyArg_ParseTuple(arguments, "OiO", &owner, &id, &values)) return nullptr;
  return Guarded([&] { return Invoke(owner, id, kKind, ItemsOf(values)); });
}

PyObject* Items(PyObject*, PyObject* owner) {
  return Guarded([&] {
    std::vector<TVariant> items;
    OnObject(HandleOf(owner), [&](IDispatch& object) {
      if (!object.Enumerate(items)) throw EDispatchError(EDispatchError::TypeMismatch, "The object is no collection");
    });
    return ListOf(HandleOf(owner).Run, items);
  });
}

PyObject* Count(PyObject*, PyObject* owner) {
  return Guarded([&] {
    int count = 0;
    OnObject(HandleOf(owner), [&](IDispatch& object) {
      std::vector<TVariant> none;
      count = object.Invoke(FindMember(object, "Count"), TInvokeKind::Get, none).ToInt();
    });
    return TRef(PyLong_FromLong(count));
  });
}

PyObject* MemberNames(PyObject*, PyObject* owner) {
  return Guarded([&] {
    std::vector<std::string> names;
    OnObject(HandleOf(owner), [&](IDispatch& object) { names = object.MemberNames(); });
    return ListOf(nullptr, {names.begin(), names.end()});
  });
}

// The environment of the script's action belongs to its run.
void WithEnvironment(const std::function<void()>& call) {
  const auto script = TScript::Current();
  script ? script->OnRunThread(call) : call();
}

PyObject* GetEnvironment(PyObject*, PyObject*) {
  return Guarded([&] {
    std::vector<std::string> lines;
    WithEnvironment([&] { lines = Environment::All(); });
    TRef variables(PyDict_New());
    for (const std::string& line : lines) {
      const size_t equals = line.find('=');
      PyDict_SetItem(variables, ToPython(std::string_view(line).substr(0, equals)), ToPython(std::string_view(line).substr(equals + 1)));
    }
    return variables;
  });
}

PyObject* SetVariable(PyObject*, PyObject* arguments) {
  const char *name, *value;
  if (!PyArg_ParseTuple(arguments, "sz", &name, &value)) return nullptr;
  return Guarded([&] {
    WithEnvironment([&] { value ? Environment::Set(name, value) : Environment::Remove(name); });
    return TRef(Py_NewRef(Py_None));
  });
}

constexpr const char* kScript = "Corvane.Script";

// The script that the thread works for, to be handed to the threads that it starts.
PyObject* GetScript(PyObject*, PyObject*) {
  return Guarded([&] {
    auto script = TScript::Current();
    if (!script) return TRef(Py_NewRef(Py_None));
    return TRef(PyCapsule_New(new std::shared_ptr<TScript>(std::move(script)), kScript,
                              [](PyObject* self) { delete static_cast<std::shared_ptr<TScript>*>(PyCapsule_GetPointer(self, kScript)); }));
  });
}

PyObject* Follow(PyObject*, PyObject* capsule) {
  TScript::Follow(capsule == Py_None ? nullptr : *static_cast<std::shared_ptr<TScript>*>(PyCapsule_GetPointer(capsule, kScript)));
  return Py_NewRef(Py_None);
}

PyObject* WriteLine(PyObject*, PyObject* line) {
  return Guarded([&] {
    if (const auto script = TScript::Current()) script->WriteLine(TStream::Output, TextOf(line));
    return TRef(Py_NewRef(Py_None));
  });
}

PyObject* Write(PyObject*, PyObject* arguments) {
  int stream;
  PyObject* text;
  if (!PyArg_ParseTuple(arguments, "iU", &stream, &text)) return nullptr;
  return Guarded([&] {
    const auto script = TScript::Current();
    if (script) script->Write(TStream(stream), TextOf(text));
    return TRef(PyBool_FromLong(script != nullptr));
  });
}

}  // namespace

PyObject* NewEngineModule() {
  static PyMethodDef functions[] = {{"get", Get, METH_VARARGS, nullptr},
                                    {"set", Set, METH_VARARGS, nullptr},
                                    {"invoke", InvokeMember<TInvokeKind::Method>, METH_VARARGS, nullptr},
                                    {"put", InvokeMember<TInvokeKind::Put>, METH_VARARGS, nullptr},
                                    {"items", Items, METH_O, nullptr},
                                    {"count", Count, METH_O, nullptr},
                                    {"names", MemberNames, METH_O, nullptr},
                                    {"environment", GetEnvironment, METH_NOARGS, nullptr},
                                    {"set_variable", SetVariable, METH_VARARGS, nullptr},
                                    {"write", Write, METH_VARARGS, nullptr},
                                    {"write_line", WriteLine, METH_O, nullptr},
                                    {"script", GetScript, METH_NOARGS, nullptr},
                                    {"follow", Follow, METH_O, nullptr},
                                    {}};
  static PyModuleDef definition = {PyModuleDef_HEAD_INIT, "engine", nullptr, -1, functions, nullptr, nullptr, nullptr, nullptr};
  TRef module(PyModule_Create(&definition));
  PyModule_AddIntConstant(module, "OUTPUT", int(TStream::Output));
  PyModule_AddIntConstant(module, "WARNINGS", int(TStream::Warnings));
  return module.Release();
}

// ---- Values ----------------------------------------------------------------------------------------------------------------------------

TRef ToPython(const PRunThread& run, const TVariant& value) {
  if (value.IsEmptyOrNull() || value == TVariant::Missing()) return TRef(Py_NewRef(Py_None));
  if (value.IsBoolean()) return TRef(PyBool_FromLong(value.ToBool()));
  if (value.IsInteger())
    return TRef(value.Type() == TVarType::UInt64 ? PyLong_FromUnsignedLongLong(uint64_t(value.ToInt64()))
                                                 : PyLong_FromLongLong(value.ToInt64()));
  if (value.IsFloat()) return TRef(IsLongNumber(value) ? PyLong_FromDouble(value.ToDouble()) : PyFloat_FromDouble(value.ToDouble()));
  if (value.IsArray()) return ListOf(run, value.ToArray()->Items);
  if (value.IsDate()) {
    LoadDates();
    const TDateParts p = DecodeDateTime(value.ToDateTime());
    return TRef(PyDateTime_FromDateAndTime(p.Year, p.Month, p.Day, p.Hour, p.Minute, p.Second, p.Millisecond * 1000));
  }
  if (!value.IsObject()) return ToPython(std::string_view(value.ToText()));
  auto object = value.ToObject();
  if (!object) return TRef(Py_NewRef(Py_None));
  return ToPython(run, object, dynamic_cast<IDispatch&>(*object).MemberKind(0) != TMemberKind::Value);
}

TRef ToPython(const PRunThread& run, const std::shared_ptr<TObject>& object, bool isList) {
  return TRef(PyObject_CallOneArg(Prelude(isList ? "List" : "Object"), NewHandle(run, object)));
}

TVariant FromPython(PyObject* value) {
  LoadDates();
  if (value == Py_None) return TVariant::Null();
  if (PyBool_Check(value)) return value == Py_True;
  if (PyLong_Check(value)) return NumberOf(value);
  if (PyFloat_Check(value)) return PyFloat_AS_DOUBLE(value);
  if (PyUnicode_Check(value)) return TextOf(value);
  if (PyDate_Check(value)) return DateOf(value);
  if (PyList_Check(value) || PyTuple_Check(value)) return TVariant::Array(ItemsOf(value));
  if (PyObject_IsInstance(value, Prelude("Object")) == 1) {
    const THandle& handle = HandleOf(TRef(PyObject_GetAttrString(value, "_handle")));
    return handle.Run->Find(handle.Number);
  }
  if (PyObject_HasAttrString(value, "__fspath__")) return TextOf(TRef(PyOS_FSPath(value)));
  PyErr_Format(PyExc_TypeError, "a value of the type %s can't leave the script", Py_TYPE(value)->tp_name);
  throw EPythonFailure();
}

}  // namespace Brantex::Python
