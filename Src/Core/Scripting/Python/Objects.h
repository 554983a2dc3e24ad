#pragma once
#include "Core/Scripting/Python/Interpreter.h"
#include "Core/Scripting/Python/RunThread.h"

// The values and objects of the engine in Python's hands.
namespace Brantex::Python {

using PRunThread = std::shared_ptr<TRunThread>;

TRef ToPython(const PRunThread& run, const TVariant& value);
TRef ToPython(const PRunThread& run, const std::shared_ptr<TObject>& object, bool isList);  // an IDispatch; a list has elements too
TVariant FromPython(PyObject* value);  // a TypeError for what the engine has no kind of value for

PyObject* NewEngineModule();  // what the prelude calls "engine"

}  // namespace Brantex::Python
