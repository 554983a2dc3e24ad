#pragma once
#include <functional>
#include <memory>
#include <stop_token>
#include <string>
#include <string_view>
#include <vector>

#include "Core/Actions/DoubtfulName.h"
#include "Core/Classes/ScriptError.h"
#include "Platform/Variant.h"

namespace Brantex {

struct TVBSource {
  std::string Name;  // goes into the Unit of errors
  std::string Text;
  int FirstLine = 1;  // the number that errors give to its first line
};

// Runs VBScript. One object serves one thread at a time; any number of them run side by side. Every failure of the script, of its text or
// of an object that it called is an EScriptError; once a stop is requested every operation ends with EScriptStopped.
//
// A name that the script does not declare and that is no function or constant of the language is looked for without regard to case: first
// among the items by name, then among the members of the items with global members, in the order in which they were added. An item so
// serves as a set of global functions, or as the resolver of the host's own names: GetIDOfName is asked at each use of the name and answers
// -1 for "not mine"; Invoke gets, sets or calls. Get and Method mean the same to a script. MsgBox and InputBox are such names too.
class TVBScript {
 public:
  explicit TVBScript(std::stop_token stop = {});
  ~TVBScript();

  void AddItem(std::string_view name, const TVariant& object, bool globalMembers = false);
  // Asked about each doubtful name before the code runs in which it stands; what it raises is the error of that name.
  void OnDoubt(std::function<void(const TDoubtfulName&)> judge);

  // Puts all sources into one global scope, once. Nothing runs yet.
  void Compile(std::vector<TVBSource> sources);
  std::vector<TDoubtfulName> Doubts() const;  // in all procedures
  // As after Compile, without items: the program may run again.
  void Reset(std::stop_token stop = {});
  // Runs what stands outside of procedures, source by source.
  void Run();

  bool HasProcedure(std::string_view name) const;
  // Calls a Sub or Function. Arguments are passed by reference: afterwards they hold what the procedure left in its parameters, except in
  // those that it declares ByVal. A Sub gives Empty.
  TVariant Call(std::string_view name, std::vector<TVariant>& arguments);
  // The value of one expression, in the global scope.
  TVariant Evaluate(std::string_view expression);

 private:
  class TImpl;
  std::unique_ptr<TImpl> FImpl;
};

}  // namespace Brantex
