#pragma once
#include <map>
#include <memory>
#include <shared_mutex>
#include <stop_token>
#include <string>
#include <vector>

#include "Core/Scripting/DispatchWrapper.h"

namespace Brantex {

class TMwAction;

// What the functions of a script work for.
struct TScriptContext {
  std::shared_ptr<TMwAction> Action;  // may be null
  std::stop_token Stop;               // ends every wait
};

// Makes values, objects and functions known to the scripts of every language. The core and each package register on the host's thread
// before the first script runs; after that the tables are only read. Constants alone may come later, with a package that a run loads. What
// scripts see of an object stands in the table of its class. Names have no case.
class TCoreScriptingService {
 public:
  template <class V>
  using TNameMap = std::map<std::string, V, Text::LessNoCase>;
  using TFunctionsMaker = std::shared_ptr<TObject> (*)(const TScriptContext& context);

  // The last value counts. `help`, like `about`, is a text of the program itself.
  void RegisterConstant(const std::string& name, const TVariant& value, std::string_view help = {}) { Register(name, {value, {}, help}); }
  // One constant for each member, its value the ordinal; or the bit that stands for it in a set. `about`: what the members choose.
  template <class E>
  void RegisterEnumeration(std::string_view about = {}) {
    RegisterMembers(EnumInfoOf<E>(), false, about);
  }
  template <class E>
  void RegisterFlagEnumeration(std::string_view about = {}) {
    RegisterMembers(EnumInfoOf<E>(), true, about);
  }
  // An object whose methods are functions of every script. Each script gets its own.
  void RegisterGlobalWrapper(TFunctionsMaker maker);
  void RegisterGlobalObject(const std::string& name, const std::shared_ptr<TObject>& object) {
    FGlobalObjects.emplace(name, object);
  }  // the first one stays
  // Scripts make objects of the class with NAME.Create().
  void RegisterClass(const std::string& name, const TClass& info) { FClasses.emplace(name, &info); }

  int FindConstant(std::string_view name) const;  // its number, which stays the same; -1: there is none
  TVariant GetConstant(int number) const;
  std::vector<std::string> ConstantNames() const;
  struct TConstantInfo {
    std::string Name, Help;
    TVariant Value;
  };
  std::vector<TConstantInfo> Constants() const;  // in the order in which they came
  const std::vector<TFunctionsMaker>& GlobalWrappers() const { return FGlobalWrappers; }
  const TNameMap<std::shared_ptr<TObject>>& GlobalObjects() const { return FGlobalObjects; }
  const TNameMap<const TClass*>& Classes() const { return FClasses; }

 private:
  struct TConstant {
    TVariant Value;
    std::string_view About, Help;
  };
  void Register(const std::string& name, const TConstant& constant);
  void RegisterMembers(const TEnumInfo& info, bool asBits, std::string_view about);
  mutable std::shared_mutex FLock;  // of the constants
  TNameMap<int> FConstantNumbers;
  std::vector<TConstant> FConstants;
  std::vector<TFunctionsMaker> FGlobalWrappers;
  TNameMap<std::shared_ptr<TObject>> FGlobalObjects;
  TNameMap<const TClass*> FClasses;
};

TCoreScriptingService& CoreScriptingService();  // the process's one

}  // namespace Brantex
