#pragma once
#include <functional>
#include <memory>
#include <mutex>

#include "Core/Interfaces.h"

namespace Brantex {

// The named objects of one project, with a lock for each so that parallel branches work on one after another. May be used from any thread.
class TMwProjectObjectList : public TObject, public IProjectObjectList {
 public:
  CORVANE_CLASS(TMwProjectObjectList)
  using TItems = std::vector<PProjectObject>;

  void AddObject(const PProjectObject& object);  // nothing when the key is taken
  void DeleteObject(const std::string& name, const std::string& category);
  PProjectObject GetObjectByName(const std::string& name, const std::string& category) const;
  bool IsDuplicateObject(const std::string& name, const std::string& category) const {
    return !name.empty() && GetObjectByName(name, category);
  }
  void Clear();
  void ResetObjects();
  std::shared_ptr<const TItems> Items() const;  // as they are now, in the order of registration

  // Waits while another thread holds the object, and raises EStopped when the thread's stop comes first. The holder may acquire it again and
  // releases it as often. An object that is deleted meanwhile stays with its holder and its waiters. A holder that itself waits for an object
  // of this thread lends its own: neither would ever go on otherwise.
  PProjectObject AcquireObject(const std::string& name, const std::string& category);
  bool ReleaseObject(const PProjectObject& object);  // false when the calling thread doesn't hold it

  int GetCount() override { return int(Items()->size()); }
  PProjectObject FindObjectByName(const std::string& name) override;
  PProjectObject ProjectObjects(int index) override;

 private:
  void Change(const std::function<bool(TItems&)>& change);

  mutable std::mutex FGuard;  // never held over a call of an object
  std::shared_ptr<const TItems> FItems = std::make_shared<TItems>();
};

bool IsObject(const IProjectObject& object, std::string_view name, std::string_view category);

}  // namespace Brantex
