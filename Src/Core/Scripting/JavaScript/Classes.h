#pragma once
#include "Core/Scripting/JavaScript/Runtime.h"

// What the interpreter calls back: its global object, the engine objects in a script and their members.
namespace Brantex::JS {

struct TBox {
  std::shared_ptr<TObject> Object;  // null once the script has ended
  int Member;
  std::shared_ptr<TBoxes> Owner;
};

JSClassRef GlobalClass();       // resolves the names of the host
JSClassRef ObjectClass();       // members by name without case, elements by number
JSClassRef ListClass();         // an object that can also be called, which gives its default member for an index
JSClassRef MethodClass();       // a member to be called
JSClassRef LinkClass();         // one that also stands for the object which it answers
JSClassRef IndexedClass();      // a member that takes an index, in parentheses or, also to write, in brackets
JSClassRef ConstructorClass();  // a class of the Windows Script host; its private data is the name

std::shared_ptr<TObject> TargetOf(const TBox& box);  // the object itself, or the one behind a link
IDispatch& DispatchOf(const TBox& box);              // raises once the script has ended

// The function that keeps an index for an assignment, and the name under which the element is assigned to then.
constexpr const char *kIndex = "CorvaneIndex", *kElement = "CorvaneElement";
JSObjectRef IndexFunction(JSContextRef context);

// Makes an error, which may have a number before its text: new Error(5, "text") and, as a plain call, Error(5, "text").
JSObjectRef ErrorFunction(JSContextRef context, bool isNew);

JSObjectRef IterateFunction(JSContextRef context);  // gives an iterator over the collection that it is called on

}  // namespace Brantex::JS
