#pragma once
#include <map>

#include "Core/Scripting/Python/Objects.h"
#include "Core/Scripting/ScriptRuntime.h"

namespace Brantex::Python {

enum class TStream { Output, Warnings };

// One run of a script. Made as a shared object, since a stopped script that Python does not end at once outlives its run.
class TScript : public std::enable_shared_from_this<TScript> {
 public:
  struct TVariable {
    std::string Name;
    TVariant Value;   // what the script finds, then what it leaves
    bool IsReadBack;  // otherwise nobody cares what it leaves
  };
  std::vector<TScriptUnit> Units;                                       // run one after another in one scope
  std::vector<TVariable> Variables;                                     // of that scope
  std::shared_ptr<TObject> Project;                                     // its scripts share their modules; null: that of no project
  std::string LibraryFolder;                                            // where it finds modules too; may be empty
  bool IsCondition = false;                                             // which must be quick
  std::function<void(TStream stream, const std::string& line)> OnLine;  // what it writes; on the thread of the run

  // `names` is an IDispatch whose members are the names that the script doesn't declare. Raises EScriptError, and EScriptStopped at the
  // latest two seconds after a stop was requested.
  void Run(const std::shared_ptr<TObject>& names, const std::stop_token& stop);

  // ---- for the calls of Python
  static std::shared_ptr<TScript> OfThread();                  // the one that the thread works for
  static std::shared_ptr<TScript> Current();                   // the same, or else the only one there is; null when that can't be told
  static void Follow(const std::shared_ptr<TScript>& script);  // for a thread that works for a script, and for none at its end
  void Write(TStream stream, const std::string& text);
  void WriteLine(TStream stream, const std::string& line);  // beside what the script itself is writing
  void OnRunThread(const std::function<void()>& call);

 private:
  void Work();
  void Execute();
  void EndLines();
  std::future<void> Interrupt();  // what it gives is there when its threads have ended, too
  bool InterruptThreads();
  bool HasEnded(int milliseconds) const { return FHasEnded.wait_for(std::chrono::milliseconds(milliseconds)) == std::future_status::ready; }

  const PRunThread FRun = std::make_shared<TRunThread>();
  std::shared_ptr<TObject> FNames;
  std::optional<EScriptError> FFailure;
  std::promise<void> FEnd;
  const std::shared_future<void> FHasEnded = FEnd.get_future().share();
  std::string FLines[2];  // of each stream, what follows the last line break

  std::map<int, unsigned long> FThreads;  // that work for it now: the system's ID and Python's; under Python's lock
};

std::string FindSyntaxError(const std::string& text, int& line, int& column,
                            bool isCondition = false);  // its message; empty when the text can be compiled

}  // namespace Brantex::Python
