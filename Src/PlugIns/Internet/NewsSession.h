#pragma once
#include <functional>

#include "Platform/Connection.h"

namespace Brantex {

// Speaks to a news server. Each failure raises an EConnectionError in the server's own words.
class TNewsSession {
 public:
  struct TLogin {
    std::string UserName, Password;  // only sent when the server asks for them; none without a name
  };
  // The time, in milliseconds, is for connecting and then for each answer. With 0 only a server that is silent for ten minutes is given up.
  TNewsSession(const std::string& host, int port, int timeout, int cancelHandle, TLogin login,
               std::function<void(const std::string& line)> onReceived);

  void Post(const std::string& article, const std::function<void(int64_t sent)>& onProgress);  // lines end with CR LF
  void Quit();

 private:
  std::string ReadLine();
  void Send(std::string_view bytes);
  int Answer();                             // the number that it begins with
  int Command(const std::string& command);  // logs in when the server wants that first
  void Expect(int answer, int wanted);
  void LogIn();

  const TLogin FLogin;
  const std::function<void(const std::string& line)> FOnReceived;
  const int FPatience;
  TConnection FConnection;
  std::string FReceived, FLastLine;
};

}  // namespace Brantex
