#pragma once
#include "Core/Actions/Base.h"
#include "PlugIns/Internet/Secrets/StoreServer.h"

namespace Brantex {

// Base of the actions that read one secret from a store into a variable. Nothing that opens the store or comes out of it is ever shown.
class TGetSecretAction : public TMwAction {
 public:
  CORVANE_CLASS(TGetSecretAction)
  void SignalStop() override;
  void Terminate() override;
  void GetHiddenProperties(TStrings& list) override;  // those that hold a secret, too
  TVariableName VariableName;

 protected:
  // `failure` goes before the reason why it failed.
  bool Fetch(const std::string& variable, const std::string& announcement, const std::string& failure,
             const std::function<std::string(const TStoreCaller& caller)>& getSecret);
  // As Expand for several values that are required.
  struct TRequired {
    const char* Name;
    const std::string& Value;
    std::string& Expanded;
    bool IsSecret = false;
  };
  bool TryExpandAll(std::initializer_list<TRequired> values);

 private:
  void KeepEverySpelling(const std::string& secret);

  TCancellationTokenSource FStop = TCancellationTokenSourceFactory::Create();
};

// For Validate: adds the message of each value that is empty.
bool RequireAll(TMwActionValidationError& error, std::initializer_list<std::tuple<const char*, const std::string&, const char*>> values);

}  // namespace Brantex
