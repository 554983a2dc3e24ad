#pragma once
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "Core/Options/Store.h"
#include "Core/Types.h"
#include "Platform/ClassTable.h"

namespace Brantex {

// Settings that belong together: one section of one of the two files. A class lists them as published properties and gives each its default as the
// initial value; they are stored under their names, those marked as encrypted never in the clear. Scripts see them too.
class TMwOptionsObject : public TObject {
 public:
  CORVANE_CLASS(TMwOptionsObject)

  struct TIdentity {
    std::string Name, Key;  // Key: the section
    std::string Category = "Corvane";
    TMwOptionType Type = TMwOptionType::ktMachine;
    std::string OldKey;  // read where there is no section of the present name; the next save moves it
    std::string SearchKeyWords;
  };
  explicit TMwOptionsObject(TIdentity identity) : FIdentity(std::move(identity)) {}

  const std::string& GetOptionsName() const { return FIdentity.Name; }
  const std::string& GetOptionsCategory() const { return FIdentity.Category; }
  const std::string& GetOptionKey() const { return FIdentity.Key; }
  const std::string& GetOldVersionOptionKey() const { return FIdentity.OldKey; }
  const std::string& GetSearchKeyWords() const { return FIdentity.SearchKeyWords; }
  TMwOptionType GetOptionType() const { return FIdentity.Type; }

  // The store stands on the object's section. What a class has beyond its properties it reads after calling this. A value that can't be read
  // keeps its default and costs no other one.
  virtual void LoadOptions(const TMwOptionsStore& reader);
  virtual void SaveOptions(TMwOptionsStore& writer);  // only what has changed: the defaults of this version are none for the next
  virtual bool IsModified();                          // since it was loaded or saved
  // What stands in the file and can't be read, by the names of the settings.
  const std::map<std::string, std::string>& GetUnreadable() const { return FUnreadable; }
  void Require(std::initializer_list<const char*> names) const;  // raises when one of them can't be read: a default would be a guess

  static TCryptoAlgorithm _DefaultCryptoAlgorithm;  // of every encrypted setting; chosen by the encryption options
  static std::string EncryptString(const std::string& value);
  static std::string DecryptString(const std::string& value);

 protected:
  using TEntries = std::vector<std::pair<std::string, std::string>>;
  virtual TEntries Entries();  // names and values as the file has them
  void ClearModified() { FUnmodified = Entries(); }
  void Read(const std::string& name, const std::function<void()>& read);  // notes what it raises
  TEntries FUnmodified;                                                   // as last loaded or saved

 private:
  friend class TMwOptionsList;
  void ReadProperty(const TProperty& property, const TMwOptionsStore& reader);

  TIdentity FIdentity;
  bool FWasUpgraded = false;  // loaded from the old section
  TEntries FOldEntries;       // what that has given, for the new one
  std::map<std::string, std::string> FUnreadable;
  bool FLoadFailed = false;  // what stands in the file must not be written over
};
using POptionsObject = std::shared_ptr<TMwOptionsObject>;

}  // namespace Brantex
