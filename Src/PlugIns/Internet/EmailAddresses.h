#pragma once
#include "Core/Serialization/Common.h"

namespace Brantex {

// Somebody who sends or gets a mail.
class TMwEmailAddress : public TSerializableObject {
 public:
  CORVANE_CLASS(TMwEmailAddress)
  TMwEmailAddress() = default;
  explicit TMwEmailAddress(const std::string& addressType) : AddressType(addressType) {}

  std::string GetText() const;  // "Name <address>", or the address alone
  void SetText(const std::string& value);

  std::string Name, Address;
  std::string AddressType;  // the part that a single address has in its action; empty in a list
  bool Enabled = true;      // otherwise it gets nothing
};
using PEmailAddress = std::shared_ptr<TMwEmailAddress>;

// The addresses of a mail that have one part in it, in their order.
class TMwAddressList : public TSerializableObject {
 public:
  CORVANE_CLASS(TMwAddressList)
  TMwAddressList() = default;
  explicit TMwAddressList(const std::string& listType) : ListType(listType) {}

  int GetCount() const { return int(FEntries.size()); }
  PEmailAddress Item(int index) const;  // null when out of range
  PEmailAddress Add(const std::string& name, const std::string& address, bool enabled = true);
  bool AddDelimitedList(const std::string& text, const std::string& delimiter);  // blanks part the addresses too
  bool AddFromFile(const std::string& fileName);  // lines "address" or "address,name"; false when there is no such file
  void Clear() { FEntries.clear(); }
  void RemoveItem(int index);
  void Remove(const std::string& address);
  auto begin() const { return FEntries.begin(); }
  auto end() const { return FEntries.end(); }

  void GetChildren(const TSerializeChildProc& proc) override;
  void AddChildObject(const TSerializable& child) override;

  std::string ListType;

 private:
  TVariant AddFromScript(std::vector<TVariant>& arguments);
  std::vector<PEmailAddress> FEntries;
};
using PAddressList = std::shared_ptr<TMwAddressList>;

}  // namespace Brantex
