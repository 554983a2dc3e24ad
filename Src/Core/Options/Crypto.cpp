#include "Core/Options/Crypto.h"

#include "Core/Options/Service.h"

namespace Brantex {

void RegisterOptionsCrypto() { OptionsService().RegisterOptions<TCryptoOptionsObject>(); }
std::shared_ptr<TCryptoOptionsObject> CryptoOptions() { return OptionsService().Find<TCryptoOptionsObject>(); }

void TCryptoOptionsObject::LoadOptions(const TMwOptionsStore& reader) {
  SetDefaultCryptoAlgorithm(TCryptoAlgorithm::Blowfish);
  TMwOptionsObject::LoadOptions(reader);
}

// clang-format off
const TClass& TCryptoOptionsObject::Class() {
  using T = TCryptoOptionsObject;
  static const TClass& info = Describe<T, TMwOptionsObject>("TCryptoOptionsObject")
      .Published<&T::GetDefaultCryptoAlgorithm, &T::SetDefaultCryptoAlgorithm>("DefaultCryptoAlgorithm").Caption("New projects encrypt their secrets with");
  return info;
}

}  // namespace Brantex
