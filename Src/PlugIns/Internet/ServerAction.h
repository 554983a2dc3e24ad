#pragma once
#include "Core/Actions/Base.h"
#include "Core/Libraries/CancellationToken.h"

namespace Brantex {

// The name of a server without blanks around it: what is read from a file ends with a line break. Raises for what can be none, of which some part
// would be taken for a port or a path.
std::string CheckedHost(const std::string& text);
// A port that stands behind the name, as in mail.example.com:587, is cut off there and comes before the given one.
int PortOf(std::string& host, int port);

// Base of actions that wait for a server: what they wait on ends with a stop and with a terminate.
class TServerAction : public TMwAction {
 public:
  CORVANE_CLASS(TServerAction)
  TServerAction() { SetCanTerminate(true); }
  void StartAction(const std::shared_ptr<IMwActionContext>& context) override;
  void SignalStop() override;
  void Terminate() override;
  bool GetTimedOut() override { return FTimedOut; }

 protected:
  int CancelHandle() const { return FEnding.GetHandle(); }  // readable once the action should leave

  bool FTimedOut = false;

 private:
  TCancellationToken FEnding;
};

}  // namespace Brantex
