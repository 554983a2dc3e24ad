#include "PlugIns/Internet/Telnet/Module.h"

#include <sys/types.h>

#include <libtelnet.h>

#include "Platform/Connection.h"

namespace Brantex {
namespace {

class TSession : public TTelnetSession {
 public:
  TSession(const std::string& host, int port, int cancelHandle)
      : FConnection(host, port, 0, cancelHandle), FTelnet(telnet_init(kOptions, &TSession::OnEvent, 0, this), &telnet_free) {}

  void SendLine(const std::string& line) override {
    const std::string ended = line + "\r\n";
    telnet_send(FTelnet.get(), ended.data(), ended.size());
    Flush();
  }

  std::string Receive(int milliseconds) override {
    const std::string bytes = FConnection.Receive(milliseconds);
    telnet_recv(FTelnet.get(), bytes.data(), bytes.size());
    Flush();
    return std::exchange(FText, {});
  }

 private:
  static constexpr telnet_telopt_t kOptions[] = {
      {TELNET_TELOPT_ECHO, TELNET_WONT, TELNET_DO}, {TELNET_TELOPT_SGA, TELNET_WILL, TELNET_DO}, {-1, 0, 0}};

  void Flush() { FConnection.Send(std::exchange(FAnswers, {})); }

  // No exception may cross the library, so that nothing is sent from here.
  static void OnEvent(telnet_t*, telnet_event_t* event, void* self) {
    auto& session = *static_cast<TSession*>(self);
    if (event->type == TELNET_EV_DATA) session.FText.append(event->data.buffer, event->data.size);
    if (event->type == TELNET_EV_SEND) session.FAnswers.append(event->data.buffer, event->data.size);
  }

  TConnection FConnection;
  std::string FText, FAnswers;
  std::unique_ptr<telnet_t, decltype(&telnet_free)> FTelnet;
};

}  // namespace

extern "C" const TTelnetModule CorvaneModule;
const TTelnetModule CorvaneModule{[](const std::string& host, int port, int cancelHandle) -> std::unique_ptr<TTelnetSession> {
  return std::make_unique<TSession>(host, port, cancelHandle);
}};

}  // namespace Brantex
