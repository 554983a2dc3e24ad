#pragma once
#include "Core/Options/Interfaces.h"

namespace Brantex {

// The form in which all option objects store their secrets from now on. Registered before all objects that have any.
class TCryptoOptionsObject : public TMwOptionsObject {
 public:
  CORVANE_CLASS(TCryptoOptionsObject)
  TCryptoOptionsObject() : TMwOptionsObject({.Name = "Encryption", .Key = "Corvane\\Encryption", .Type = TMwOptionType::ktUser}) {}

  void LoadOptions(const TMwOptionsStore& reader) override;
  TCryptoAlgorithm GetDefaultCryptoAlgorithm() const { return _DefaultCryptoAlgorithm; }
  void SetDefaultCryptoAlgorithm(TCryptoAlgorithm value) { _DefaultCryptoAlgorithm = value; }
};

void RegisterOptionsCrypto();
std::shared_ptr<TCryptoOptionsObject> CryptoOptions();  // the live object; null in a host that has not registered it

}  // namespace Brantex
