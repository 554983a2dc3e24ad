#include "PlugIns/Internet/NewsSession.h"

#include "Platform/Text.h"
#include "Platform/Variant.h"

namespace Brantex {
namespace {

constexpr int kPatience = 10 * 60 * 1000;  // without a limit of the project, in milliseconds
constexpr int kLoginWanted = 480;

// A line with nothing but a point would end the article.
std::string WithEscapedPoints(const std::string& article) {
  return (article.starts_with('.') ? "." : "") + Text::Replace(article, "\r\n.", "\r\n..");
}

}  // namespace

TNewsSession::TNewsSession(const std::string& host, int port, int timeout, int cancelHandle, TLogin login,
                           std::function<void(const std::string& line)> onReceived)
    : FLogin(std::move(login)),
      FOnReceived(std::move(onReceived)),
      FPatience(timeout > 0 ? timeout : kPatience),
      FConnection(host, port, timeout, cancelHandle) {
  const int greeting = Answer();
  if (greeting == kLoginWanted) LogIn();
  else if (greeting / 100 != 2) throw EConnectionError(FLastLine);
  Command("MODE READER");  // means nothing to some servers
}

std::string TNewsSession::ReadLine() {
  const auto end = std::chrono::steady_clock::now() + std::chrono::milliseconds(FPatience);
  size_t length;
  while ((length = FReceived.find('\n')) == FReceived.npos) {
    const auto left = std::chrono::ceil<std::chrono::milliseconds>(end - std::chrono::steady_clock::now()).count();
    if (left <= 0) throw EConnectionError("The server does not answer");
    FReceived += FConnection.Receive(int(left));
  }
  const std::string line(Text::TrimRight(FReceived.substr(0, length)));
  FReceived.erase(0, length + 1);
  return line;
}

void TNewsSession::Send(std::string_view bytes) { FConnection.Send(bytes, FPatience); }

int TNewsSession::Answer() {
  FLastLine = Text::Repair(ReadLine());
  FOnReceived(FLastLine);
  return int(TryStrToInt(FLastLine.substr(0, 3)).value_or(0));
}

int TNewsSession::Command(const std::string& command) {
  Send(command + "\r\n");
  const int answer = Answer();
  if (answer != kLoginWanted) return answer;
  LogIn();
  Send(command + "\r\n");
  return Answer();
}

void TNewsSession::Expect(int answer, int wanted) {
  if (answer != wanted) throw EConnectionError(FLastLine);
}

void TNewsSession::LogIn() {
  if (FLogin.UserName.empty()) throw EConnectionError(FLastLine);
  for (const std::string* text : {&FLogin.UserName, &FLogin.Password}) {
    if (text->find_first_of("\r\n") != text->npos) throw EConnectionError("The login holds a line break");
  }
  Send("AUTHINFO USER " + FLogin.UserName + "\r\n");
  int answer = Answer();
  if (answer == 381) {
    Send("AUTHINFO PASS " + FLogin.Password + "\r\n");
    answer = Answer();
  }
  Expect(answer, 281);
}

void TNewsSession::Post(const std::string& article, const std::function<void(int64_t sent)>& onProgress) {
  Expect(Command("POST"), 340);
  const std::string text = WithEscapedPoints(article);
  constexpr size_t kPiece = 65536;
  for (size_t at = 0; at < text.size(); at += kPiece) {
    Send(std::string_view(text).substr(at, kPiece));
    onProgress(int64_t(std::min(at + kPiece, text.size())));
  }
  Send(text.ends_with("\r\n") ? ".\r\n" : "\r\n.\r\n");
  Expect(Answer(), 240);
}

void TNewsSession::Quit() {
  try {
    Send("QUIT\r\n");
  } catch (const EConnectionError&) {
    // A server that has gone already still has what was posted.
  }
}

}  // namespace Brantex
