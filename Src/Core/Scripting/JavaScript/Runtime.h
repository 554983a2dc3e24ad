#pragma once
#include <mutex>
#include <unordered_set>

#include "Core/Scripting/JavaScript/Values.h"
#include "Core/Scripting/ScriptRuntime.h"

namespace Brantex::JS {

// An engine object, or one member of it, that a script holds.
struct TBox;

// The boxes of one interpreter. It frees its side of them whenever it likes, also on another thread; the engine objects go when the script has ended.
struct TBoxes {
  std::mutex Lock;
  std::unordered_set<TBox*> Live;
  std::vector<std::shared_ptr<TObject>> Dropped;
};

// Runs JavaScript. Names that a script does not declare are those of the host, without regard to case; the language's own names come first. Beside
// them there are ActiveXObject and Enumerator, and a collection can be walked with for (... of ...).
class TJavaScriptRuntime : public IScriptRuntime {
 public:
  TJavaScriptRuntime();
  ~TJavaScriptRuntime() override;
  void Open(const std::shared_ptr<TObject>& names, const std::stop_token& stop) override;
  void Load(const std::vector<TScriptUnit>& units) override;
  TVariant Call(const std::string& name, std::vector<TVariant>& arguments) override;
  TVariant Evaluate(const std::string& expression) override;
  void CheckSyntax(const std::string& text) override;
  void Close() override;

  // ---- for the callbacks of the interpreter
  static TJavaScriptRuntime* Of(JSContextRef context);
  JSValueRef ToJS(const TVariant& value);
  TVariant FromJS(JSValueRef value);
  JSValueRef MakeMember(const std::shared_ptr<TObject>& owner, int id, TMemberKind kind);
  bool IsHostName(JSObjectRef global, JSStringRef name);
  JSValueRef GetHostName(JSStringRef name);
  bool SetHostName(JSObjectRef global, JSStringRef name, JSValueRef value);
  JSValueRef ErrorFrom(const std::exception& e);
  JSValueRef Items(JSValueRef collection);  // as an array
  JSValueRef CreateObject(const std::string& name);

 private:
  static bool IsStopped(JSContextRef context, void* data);
  struct TPlace {
    int FirstLine;
    std::string Unit;
  };
  void NeedContext();
  void DropContext();
  JSValueRef Run(const std::string& text);
  JSValueRef Helper(const char* name);  // of the part that is written in JavaScript
  JSObjectRef MakeBox(JSClassRef kind, const std::shared_ptr<TObject>& object, int member);
  [[noreturn]] void Raise(JSValueRef exception);

  const JSContextGroupRef FGroup;
  JSGlobalContextRef FContext = nullptr;
  JSObjectRef FHelpers = nullptr;
  const std::shared_ptr<TBoxes> FBoxes = std::make_shared<TBoxes>();
  std::shared_ptr<IDispatch> FNames;
  std::stop_token FStop;
  std::vector<TPlace> FPlaces;
  std::vector<JSValueRef> FProtected;  // what engine objects hold of the script
  uint64_t FScript = 0;                // tells this script from all others
  bool FIsUsed = false;                // the context may hold something of a script
  bool FIsAsking = false;              // for a name of the script or the language
};

}  // namespace Brantex::JS
