#pragma once
#include <memory>
#include <string>
#include <string_view>

namespace Brantex {

class TClass;

// Base of everything that files, scripts or the log see through a class table, and of every object that a variant can hold.
// An object is only ever made by New<T>(): the constructor first, then Init, which reaches the descendants.
class TObject : public std::enable_shared_from_this<TObject> {
 public:
  TObject() = default;
  TObject(const TObject&) = delete;
  TObject& operator=(const TObject&) = delete;
  virtual ~TObject() = default;

  virtual void Init() {}

  // The table of the object's own class; each class that has one overrides this with DECLARE_CLASS.
  virtual const TClass& ClassType() const;
  std::string_view ClassName() const;

  template <class T>
  std::shared_ptr<T> Self() {
    return std::static_pointer_cast<T>(shared_from_this());
  }
  template <class T>
  std::shared_ptr<const T> Self() const {
    return std::static_pointer_cast<const T>(shared_from_this());
  }

  static const TClass& Class();
};

template <class T, class... A>
std::shared_ptr<T> New(A&&... arguments) {
  auto object = std::make_shared<T>(std::forward<A>(arguments)...);
  object->Init();
  return object;
}

// "Supports interface T": null when the object does not.
template <class T, class U>
std::shared_ptr<T> Supports(const std::shared_ptr<U>& object) {
  return std::dynamic_pointer_cast<T>(object);
}

// A back-pointer that does not keep its target alive.
template <class T>
class TWeakReference {
 public:
  TWeakReference() = default;
  TWeakReference(const std::shared_ptr<T>& target) : FData(target) {}
  bool IsAlive() const { return !FData.expired(); }
  std::shared_ptr<T> Data() const { return FData.lock(); }
  void Clear() { FData.reset(); }

 private:
  std::weak_ptr<T> FData;
};

}  // namespace Brantex
