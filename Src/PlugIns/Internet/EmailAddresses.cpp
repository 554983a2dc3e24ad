#include "PlugIns/Internet/EmailAddresses.h"

#include "Core/Utils/FileInfo.h"
#include "Core/Utils/Path.h"
#include "Platform/Strings.h"

namespace Brantex {

std::string TMwEmailAddress::GetText() const {
  return Name.empty() || Name == Text::Upper(Address) ? Address : Name + " <" + Address + ">";
}

void TMwEmailAddress::SetText(const std::string& value) {
  const bool isAngled = value.ends_with('>');
  Address = Name = {};
  if (!isAngled && !value.ends_with(')')) {
    Address = value;
    return;
  }
  const size_t opening = value.find(isAngled ? '<' : '(');
  if (opening == value.npos) return;
  const std::string before(Text::Trim(value.substr(0, opening)));
  const std::string inside(Text::Trim(value.substr(opening + 1, value.size() - opening - 2)));
  Address = isAngled ? inside : before;
  Name = isAngled ? before : inside;
  while (Name.size() > 1 && Name.front() == Name.back() && (Name.front() == '"' || Name.front() == '\'')) {
    Name = Name.substr(1, Name.size() - 2);
  }
}

PEmailAddress TMwAddressList::Item(int index) const { return index < 0 || index >= GetCount() ? nullptr : FEntries[size_t(index)]; }

PEmailAddress TMwAddressList::Add(const std::string& name, const std::string& address, bool enabled) {
  auto entry = New<TMwEmailAddress>();
  entry->Name = name;
  entry->Address = address;
  entry->Enabled = enabled;
  return FEntries.emplace_back(entry);
}

TVariant TMwAddressList::AddFromScript(std::vector<TVariant>& arguments) {
  if (arguments.size() != 2 && arguments.size() != 3) return TVariant::Null();
  return TVariant(Add(arguments[0].ToText(), arguments[1].ToText(), arguments.size() == 2 || arguments[2].ToBool()));
}

bool TMwAddressList::AddDelimitedList(const std::string& text, const std::string& delimiter) {
  const std::string mark(Text::Trim(delimiter));
  if (mark.size() != 1) throw Exception("Delimiter must be a single character: <" + mark + ">");
  TStrings items;
  items.Delimiter = mark[0];
  items.SetDelimitedText(text);
  for (const std::string& item : items) {
    if (!item.empty()) Add({}, item);
  }
  return true;
}

bool TMwAddressList::AddFromFile(const std::string& fileName) {
  const std::string path = TPathUtils::Native(fileName);
  if (!TPathUtils::FileExists(path)) return false;
  for (const std::string& line : Text::SplitLines(TFileReader::LoadFromFile(path))) {
    if (Text::IsBlank(line)) continue;
    const size_t comma = line.find(',');
    Add(comma == line.npos ? "" : line.substr(comma + 1), line.substr(0, comma));
  }
  return true;
}

void TMwAddressList::RemoveItem(int index) {
  if (Item(index)) FEntries.erase(FEntries.begin() + index);
}

void TMwAddressList::Remove(const std::string& address) {
  const auto isIt = [&](const PEmailAddress& entry) { return Text::Same(entry->Address, address); };
  if (auto found = std::find_if(FEntries.begin(), FEntries.end(), isIt); found != FEntries.end()) FEntries.erase(found);
}

void TMwAddressList::GetChildren(const TSerializeChildProc& proc) {
  for (const PEmailAddress& entry : FEntries) proc(entry);
}

void TMwAddressList::AddChildObject(const TSerializable& child) {
  if (auto entry = Supports<TMwEmailAddress>(child)) FEntries.push_back(entry);
}

// clang-format off
const TClass& TMwEmailAddress::Class() {
  using T = TMwEmailAddress;
  static const TClass& info = Describe<T, TSerializableObject>("TMwEmailAddress")
      .StoredAs("email.address")
      .Summary("Somebody who sends or gets a mail.")
      .Published<&T::Name>("Name").Help("Of a person, such as Ann Other")
      .Published<&T::Address>("Address").Help("Such as ann@example.com")
      .Published<&T::AddressType>("AddressType").Hidden().Help("from, sender or receiptrecipient; none in a list")
      .Published<&T::Enabled>("Enabled").Default(true).Help("Whether it counts")
      .Redeclare("ID").Hidden();
  return info;
}

const TClass& TMwAddressList::Class() {
  using T = TMwAddressList;
  static const TClass& info = Describe<T, TSerializableObject>("TMwAddressList")
      .StoredAs("email.list")
      .Summary("The addresses of a mail that have one part in it.")
      .Published<&T::ListType>("ListType").Hidden().Help("recipients, copyto, blindcopyto or replyto")
      .Published<&T::GetCount>("Count").NotStored().Hidden()
      .ScriptMethod<&T::AddFromScript>("Add(name, address, [enabled]): Adds somebody")
      .Method<&T::Item>("Item(index): An entry; the first is 0")
      .Method<&T::Clear>("Clear(): Takes all entries away")
      .Method<&T::RemoveItem>("RemoveItem(index): Takes an entry away; the first is 0")
      .Method<&T::AddDelimitedList>("AddDelimitedList(text, sign): Adds all addresses in a text, with this sign between them")
      .Method<&T::AddFromFile>("AddFromFile(path): Adds the addresses in a file, one in each line, a name behind a comma. False when there is no such file")
      .Method<&T::Remove>("Remove(address): Takes the entry with this address away");
  return info;
}

}  // namespace Brantex
