#pragma once
#include <functional>
#include <memory>
#include <set>
#include <string>
#include <vector>

#include "Core/Types.h"
#include "Platform/ClassTable.h"
#include "Platform/Encoding.h"

// What every stored object is, and the process-wide map between the type names written into files and the classes.
namespace Brantex {

enum class TObjectState { osReading, osWriting, osDestroying, osCopying };  // a copy is being read, too
CORVANE_ENUM(TObjectState, "osReading", "osWriting", "osDestroying", "osCopying")
using TObjectStates = TSet<TObjectState>;

// The declared kind of a custom property.
enum class TCustomPropType { ptString, ptInteger, ptBoolean, ptDouble, ptDateTime, ptStrings };
CORVANE_ENUM(TCustomPropType, "ptString", "ptInteger", "ptBoolean", "ptDouble", "ptDateTime", "ptStrings")

class IMwProject;
class TSerializableObject;
using TSerializable = std::shared_ptr<TSerializableObject>;
using TSerializeChildProc = std::function<void(const TSerializable&)>;

// Base of every object that a project file stores: a node whose published properties stand in its class table and whose stored children come
// from GetChildren. Readers make it through its class's factory, run InitEx, set the root, read the content, call Loaded, and then hand it to
// its parent's AddChildObject.
class TSerializableObject : public TObject {
 public:
  CORVANE_CLASS(TSerializableObject)

  void Init() override;  // gives the object a new identity
  // For objects read from a file; `originalClass` is the class name under which the legacy form stored it. Calls Init first.
  virtual void InitEx(const TSerializable& parent, const std::string& originalClass);

  virtual void GetChildren(const TSerializeChildProc& proc) {}
  virtual void AddChildObject(const TSerializable& child) {}
  // The object whose properties count: the object itself, but for one that stands for another.
  virtual TSerializable GetImplementation() { return Self<TSerializableObject>(); }
  virtual void Loaded() {}
  virtual const std::string& GetObjectID() const { return FId; }
  virtual void SetObjectID(const std::string& id);
  bool HasStoredID() const { return FHasStoredID; }  // it was given, by a file for example, and not made
  virtual void ResetID();                            // new identities for this object and all below it
  virtual void ResetAllIDs();
  virtual void RestoreID();  // earlier identities, where a class keeps them
  virtual std::string GetRenamedProperty(const std::string& name) const { return name; }

  TSerializable GetRootObject() const { return FRootObject.lock(); }
  void SetRootObject(const TSerializable& root) { FRootObject = root; }
  TObjectStates GetObjectStates() const { return FObjectStates; }
  void SetObjectStates(TObjectStates states) { FObjectStates = states; }
  virtual std::shared_ptr<IMwProject> AsProject() { return nullptr; }  // what a root object is

  std::unique_ptr<std::set<const TProperty*>> Held;  // by its file, for an editor only; see TReadingForEditor
  bool StandsInFile = false;                         // it is a block of the file that is being read

 protected:
  std::weak_ptr<TSerializableObject> FRootObject;
  std::string FId;
  TObjectStates FObjectStates;
  bool FHasStoredID = false;
};

// Chooses its stored type name per object.
class ISerializeAs {
 public:
  virtual ~ISerializeAs() = default;
  virtual std::string GetSerializeAs() const = 0;
};

class ICustomPropertyWriter {
 public:
  virtual ~ICustomPropertyWriter() = default;
  virtual void WriteProperty(const std::string& name, TCustomPropType propType, const std::string& value) = 0;
};

// An object with a list of properties of its own beside those of its class; stored under "as." and their name.
class ICustomPropertyObject {
 public:
  virtual ~ICustomPropertyObject() = default;
  virtual void UpdateProperty(const std::string& name, const std::string& value) = 0;
  virtual bool HasProperty(const std::string& name) const = 0;
  virtual bool HasPlainProperty(const std::string& name) const { return false; }  // which a file may also name without "as."
  virtual void WriteProperties(ICustomPropertyWriter& writer) = 0;
};

// Packages may wait until a project needs what they bring: then registration goes on while others read.
namespace TSerializationRegistry {
// Asked for a stored name that is not registered, or by an empty one for all that there are: true when a package may just have brought it.
extern std::function<bool(std::string_view serializeName)> LoadPackagesFor;

using TConversion = std::function<std::string(const std::string&)>;

// Registers the class under its table's stored name and aliases, or under `serializeName`. A class without a stored name gets only its
// old class names, unless it chooses its name per object. The first class registered under a name is the one read back.
void RegisterClass(const TClass& type, std::string_view serializeName = {});
template <class... T>
void RegisterClasses() {
  (RegisterClass(T::Class()), ...);
}
void RegisterClassAlias(const TClass& type, std::string_view oldClassName);
void RegisterTypeConversion(std::string_view oldTypeName, std::string_view newTypeName, TConversion conversion);
// A stored name made for one definition: objects of `proxyClass` are told the id. Raises when the name is taken.
void RegisterProxy(const TClass& proxyClass, std::string_view serializeName, std::string_view id);
void UnregisterProxy(std::string_view serializeName);

const TClass* FindClass(std::string_view serializeName, std::string& id);  // null when not registered
const TClass* FindClassByClassName(std::string_view className);
std::string GetClassAlias(std::string_view className);
std::string FindSerializeName(const TClass& type);  // empty when not registered
std::vector<std::string> GetStoredNames();          // of all types, older ones included
const TConversion* GetTypeConvertor(std::string_view oldTypeName, std::string_view newTypeName);
}  // namespace TSerializationRegistry

// The stored type name of an object: its own choice, else that of its class.
std::string GetSerializeName(const TSerializableObject& object);

// An object as readers make it. Raises for a class that can't be stored. `definition`: the id that the stored name has (see RegisterProxy).
TSerializable CreateSerializable(const TClass& type, const TSerializable& parent, const std::string& originalClass = {},
                                 const std::string& definition = {});

}  // namespace Brantex
