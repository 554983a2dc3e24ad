#pragma once
#include <any>
#include <condition_variable>
#include <deque>
#include <mutex>

#include "Core/Interfaces.h"
#include "Core/Serialization/Common.h"
#include "Core/Variables/Namespace.h"
#include "Platform/Strings.h"

namespace Brantex {

struct EListException : Exception {
  using Exception::Exception;
};

enum class TMwListType { ltQueue, ltStack };
CORVANE_ENUM(TMwListType, "ltQueue: A queue: the first item that came goes first", "ltStack: A stack: the last item that came goes first")

// A named stack or queue of texts that the actions of a project share. The item at position 0 is always the next one to be taken: a queue
// adds at the end, a stack at position 0. Empty items are not pushed. May be used from any thread.
class TMwListObject : public TSerializableObject, public IProjectObject {
 public:
  CORVANE_CLASS(TMwListObject)
  static constexpr const char* kCategory = "ListObject";

  std::string GetCategory() const override { return kCategory; }
  std::string GetName() const override;
  void SetName(const std::string& value) override;
  void Reset() override {
    ClearList();
    WasIterated = false;
  }
  virtual std::string TypeName() const { return "BaseList"; }

  TMwListType GetListType() const { return FListType; }
  void SetListType(TMwListType value) { FListType = value; }  // the items keep their places
  int GetCount() const;
  bool IsEmpty() const { return GetCount() == 0; }
  std::shared_ptr<TStrings> GetListItems() const;
  bool Contains(const std::string& line) const;  // as one of these; capital and small letters count as the same
  void ClearList();
  void AddListItems(const std::string& text);  // each of its lines, the empty ones too
  void Push(const TVariableValue& item);       // a text, as all items
  void Push(const TStrings& items, TOrigin origin = TOrigin::Expression);
  void Insert(const TVariableValue& item, int index);
  TVariableValue Peek() const;                  // raises when there is none
  TVariableValue Pop(int waitSeconds = 0);      // raises when none has come within the time, or before the thread's stop
  std::atomic<bool> WasIterated = false;        // somebody meant to work on all items
  int GetAddedCount() const { return FAdded; }  // of all items that ever came
  std::any Taken;                               // what the actions that hold the list remember of its items, until it is cleared

 private:
  void Add(TVariableValue item);

  mutable std::mutex FLock;
  std::condition_variable_any FFilled;
  std::deque<TVariableValue> FItems;
  std::string FName;
  std::atomic<int> FAdded = 0;
  std::atomic<TMwListType> FListType = TMwListType::ltQueue;
};

// What an editor offers: the types of lists by name, and the lists of the open project. Types are registered while the core starts.
namespace TMwListTypeRegistry {
void RegisterListClass(const TClass& type);  // nothing when its type name is taken
std::vector<std::string> GetListTypeNames();
const TClass* FindListClass(std::string_view typeName);  // null when there is none
}  // namespace TMwListTypeRegistry

// Only those of the types in a comma-separated text, unless it is empty. None outside an editor host.
std::vector<std::shared_ptr<TMwListObject>> GetLists(const std::string& typeNames);

}  // namespace Brantex
