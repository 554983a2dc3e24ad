#include "Core/ProjectObjects/ListObject.h"

#include "Core/ProjectObjects/DesignService.h"
#include "Platform/StopScope.h"

namespace Brantex {

std::string TMwListObject::GetName() const {
  std::lock_guard lock(FLock);
  return FName;
}

void TMwListObject::SetName(const std::string& value) {
  std::lock_guard lock(FLock);
  FName = value;
}

int TMwListObject::GetCount() const {
  std::lock_guard lock(FLock);
  return int(FItems.size());
}

std::shared_ptr<TStrings> TMwListObject::GetListItems() const {
  auto lines = New<TStrings>();
  std::lock_guard lock(FLock);
  for (const TVariableValue& item : FItems) {
    for (const std::string& line : Text::SplitLines(item.Value.Text(), true)) lines->Add(line);
  }
  return lines;
}

bool TMwListObject::Contains(const std::string& line) const {
  const std::string wanted = Text::LowerAll(line);
  const auto isOneLine = [](const std::string& text) {
    return Text::IsAscii(text) && text.find('\n') == text.npos && text.find('\r') == text.npos;
  };
  const bool isPlain = isOneLine(line);
  std::lock_guard lock(FLock);
  return std::ranges::any_of(FItems, [&](const TVariableValue& item) {
    const std::string& text = item.Value.Text();
    // Only a longer one can have the line among others, or in other letters.
    if (isPlain && (text.size() <= line.size() || isOneLine(text))) return Text::Same(text, line);
    return std::ranges::any_of(Text::SplitLines(text, true), [&](const std::string& part) { return Text::LowerAll(part) == wanted; });
  });
}

void TMwListObject::ClearList() {
  std::lock_guard lock(FLock);
  FItems.clear();
  Taken.reset();
}

void TMwListObject::Add(TVariableValue item) {
  if (FListType == TMwListType::ltQueue) FItems.push_back(std::move(item));
  else FItems.push_front(std::move(item));
  ++FAdded;
  FFilled.notify_one();
}

void TMwListObject::AddListItems(const std::string& text) {
  std::lock_guard lock(FLock);
  for (const std::string& line : Text::SplitLines(text)) Add({line});
}

void TMwListObject::Push(const TVariableValue& item) {
  std::lock_guard lock(FLock);
  if (!item.Value.Text().empty()) Add(item);
}

void TMwListObject::Push(const TStrings& items, TOrigin origin) {
  std::lock_guard lock(FLock);
  for (const std::string& item : items) {
    if (!item.empty() && item != "\r\n") Add({item, origin});
  }
}

void TMwListObject::Insert(const TVariableValue& item, int index) {
  if (item.Value.Text().empty()) return;
  std::lock_guard lock(FLock);
  if (index < 0 || size_t(index) > FItems.size()) throw EListException("List index out of bounds (" + std::to_string(index) + ")");
  FItems.insert(FItems.begin() + index, item);
  ++FAdded;
  FFilled.notify_one();
}

TVariableValue TMwListObject::Peek() const {
  std::lock_guard lock(FLock);
  if (FItems.empty()) throw EListException("No items in the list");
  return FItems.front();
}

TVariableValue TMwListObject::Pop(int waitSeconds) {
  std::unique_lock lock(FLock);
  if (waitSeconds > 0) FFilled.wait_for(lock, TStopScope::Current(), std::chrono::seconds(waitSeconds), [this] { return !FItems.empty(); });
  if (FItems.empty()) {
    throw EListException(waitSeconds <= 0 ? "No items in the list."
                                          : "No items in the list. Timed out after " + std::to_string(waitSeconds) + " seconds.");
  }
  TVariableValue item = std::move(FItems.front());
  FItems.pop_front();
  return item;
}

// ---- For editors -----------------------------------------------------------------------------------------------------------------------

namespace {
std::map<std::string, const TClass*, Text::LessNoCase>& ListClasses() {
  static std::map<std::string, const TClass*, Text::LessNoCase> classes;
  return classes;
}
}  // namespace

void TMwListTypeRegistry::RegisterListClass(const TClass& type) {
  ListClasses().emplace(std::static_pointer_cast<TMwListObject>(type.Create())->TypeName(), &type);
}

std::vector<std::string> TMwListTypeRegistry::GetListTypeNames() {
  std::vector<std::string> names;
  for (const auto& [name, type] : ListClasses()) names.push_back(name);
  return names;
}

const TClass* TMwListTypeRegistry::FindListClass(std::string_view typeName) {
  auto it = ListClasses().find(typeName);
  return it == ListClasses().end() ? nullptr : it->second;
}

std::vector<std::shared_ptr<TMwListObject>> GetLists(const std::string& typeNames) {
  return DesignObjects<TMwListObject>(typeNames, &TMwListObject::TypeName);
}

// clang-format off
const TClass& TMwListObject::Class() {
  static const TClass& info = Describe<TMwListObject, TSerializableObject>("TMwListObject")
      .StoredAs("list")
      .Published<&TMwListObject::GetName, &TMwListObject::SetName>("Name")
      .Published<&TMwListObject::GetListType, &TMwListObject::SetListType>("ListType").Help("What comes out first");
  return info;
}

}  // namespace Brantex
