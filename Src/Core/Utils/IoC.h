#pragma once
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <typeinfo>

#include "Platform/Exception.h"
#include "Platform/Object.h"

namespace Brantex {

struct EIoCException : Exception {
  using Exception::Exception;
};
struct EIoCResolutionException : EIoCException {
  using EIoCException::EIoCException;
};
struct EIoCRegistrationException : EIoCException {
  using EIoCException::EIoCException;
};

// The one place where the system's services are bound to their implementations. Registrations are made while the core starts, on one thread;
// any thread resolves afterwards.
class TCoreIoC {
 public:
  // The shared instance of a singleton, else a new object. Raises EIoCResolutionException.
  template <class T>
  static std::shared_ptr<T> Resolve(std::string_view name = {}) {
    return std::static_pointer_cast<T>(ResolveAny(typeid(T), name));
  }
  template <class T>
  static bool IsRegistered(std::string_view name = {}) {
    return Has(typeid(T), name);
  }
  // The next Resolve makes a new instance; holders keep the old one.
  template <class T>
  static void ReleaseSingleton() {
    ReleaseAny(typeid(T));
  }
  static void ReleaseSingletons();  // forgets every instance and every registration

 private:
  friend class TCoreIoCRegister;
  using TMaker = std::function<std::shared_ptr<void>()>;
  static void Register(const std::type_info& type, std::string_view name, bool singleton, TMaker maker);
  static std::shared_ptr<void> ResolveAny(const std::type_info& type, std::string_view name);
  static bool Has(const std::type_info& type, std::string_view name);
  static void ReleaseAny(const std::type_info& type);
};

class TCoreIoCRegister {
 public:
  // A new instance on every request.
  template <class TInterface, class TImplementation>
  static void RegisterType(std::string_view name = {}) {
    TCoreIoC::Register(typeid(TInterface), name, false, Maker<TInterface, TImplementation>());
  }
  // One shared instance, made by the first request.
  template <class TInterface, class TImplementation>
  static void RegisterSingleton(std::string_view name = {}) {
    TCoreIoC::Register(typeid(TInterface), name, true, Maker<TInterface, TImplementation>());
  }

 private:
  template <class TInterface, class TImplementation>
  static TCoreIoC::TMaker Maker() {
    return []() -> std::shared_ptr<void> {
      if constexpr (std::is_base_of_v<TObject, TImplementation>) return std::shared_ptr<TInterface>(New<TImplementation>());
      else return std::shared_ptr<TInterface>(std::make_shared<TImplementation>());
    };
  }
};

}  // namespace Brantex
