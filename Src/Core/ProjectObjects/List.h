#pragma once
#include <functional>
#include <memory>
#include <mutex>

#include "Core/Interfaces.h"
#include "Core/Serialization/Common.h"
#include "Core/Variables/Namespace.h"

namespace Brantex {

// Where a thread's run is: in an action list, in a list that runs as a copy, or in a branch of a parallel group. Several actions may define an
// object of one name. It means the one that was defined last in the same place, else the one that was defined last anywhere.
class TObjectPlace {
 public:
  enum class TKind { List, Copy, Branch };
  TObjectPlace(TKind kind, std::string id, const TObjectPlace* outer = Current());
  ~TObjectPlace();
  TObjectPlace(const TObjectPlace&) = delete;
  static const TObjectPlace* Current();  // null outside of a run

 private:
  friend class TMwProjectObjectList;
  std::vector<const TObjectPlace*> ToSearch() const;  // this one, then the branches that it is in and the lists around these
  const TKind FKind;
  const std::string FID;
  const std::shared_ptr<const void> FLasting;  // a list is a place for as long as the project is there
  const TObjectPlace* const FOuter;            // for a branch the place of its group, on another thread that waits for it
  const TObjectPlace* const FReplaced;         // on this thread
};

// The named objects of one project, with a lock for each so that parallel branches work on one after another. May be used from any thread.
class TMwProjectObjectList : public TObject {
 public:
  CORVANE_CLASS(TMwProjectObjectList)
  using TItems = std::vector<PProjectObject>;

  void AddObject(const PProjectObject& object);  // nothing when the key is taken
  void DeleteObject(const std::string& name, const std::string& category);
  void DropObject(const PProjectObject& object);  // the next one of its name follows
  PProjectObject GetObjectByName(const std::string& name, const std::string& category) const;
  bool IsDuplicateObject(const std::string& name, const std::string& category) const {
    return !name.empty() && GetObjectByName(name, category);
  }
  void Clear();
  void ResetObjects();  // for a new run

  void DefineObject(const PProjectObject& object);
  void ForgetDefinitions(const std::string& name, const std::string& category);
  PProjectObject GetDefinedObject(const std::string& name, const std::string& category) const;
  std::shared_ptr<const TItems> Items() const;  // as they are now, in the order of registration

  // Waits while another thread holds the object, and raises EStopped when the thread's stop comes first. The holder may acquire it again and
  // releases it as often. An object that is deleted meanwhile stays with its holder and its waiters. A holder that itself waits for an object
  // of this thread lends its own: neither would ever go on otherwise.
  PProjectObject AcquireObject(const std::string& name, const std::string& category);
  static PProjectObject AcquireObject(const PProjectObject& object);
  static bool ReleaseObject(const PProjectObject& object);  // false when the calling thread doesn't hold it

  int GetCount() { return int(Items()->size()); }
  PProjectObject FindObjectByName(const std::string& name);
  PProjectObject ProjectObjects(int index);

 private:
  void Change(const std::function<bool(TItems&)>& change);
  TItems Namesakes() const;  // that came when their names were taken

  struct TDefinition {
    std::string Place, Name, Category;
    PProjectObject Object;
    std::weak_ptr<const void> IsPlaceThere;
    bool Is(std::string_view name, std::string_view category) const { return Text::Same(Name, name) && Text::Same(Category, category); }
  };

  mutable std::mutex FGuard;          // never held over a call of an object
  std::vector<TDefinition> FDefined;  // the latest last
  std::vector<std::weak_ptr<IProjectObject>> FNamesakes;
  const std::shared_ptr<const void> FLasting = std::make_shared<char>();
  std::shared_ptr<const TItems> FItems = std::make_shared<TItems>();
};

bool IsObject(const IProjectObject& object, std::string_view name, std::string_view category);

}  // namespace Brantex
