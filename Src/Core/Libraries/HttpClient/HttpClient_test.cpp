/*
 * Runs the client against real servers on this machine: a Python script for each test, a socket
 * that stays mute, and HTTPS servers with certificates made on the spot. Most checks go through
 * the fixture's Send, which folds an answer or a failure into one string, so that one comparison
 * covers status, code and text. Some call THttpSession directly, to set fields of the call that
 * the client leaves alone. Every test gets a fresh server and client, so settings changed on
 * Client end with it.
 */
#include "Core/Libraries/HttpClient/HttpClient.h"

#include <netinet/in.h>
#include <sys/socket.h>

#include "Core/Libraries/HttpClient/TestServer.h"
#include "Platform/Text.h"

using namespace Brantex;

namespace {

struct HttpClient : testing::Test {
  explicit HttpClient(std::vector<std::string> arguments = {}) : Server(kScript, arguments) {}

  // The body of the answer, or the code and text of the failure.
  static std::string Send(const IHttpClient& client, const IHttpRequest& request, const THttpClient::TToken& token = {}) {
    try {
      IHttpResponse response = client->Send(request, token);
      return (response->GetStatusCode() == 200 ? "" : std::to_string(response->GetStatusCode()) + " ") + response->GetResponse();
    } catch (const EHttpClientException& e) {
      // A failure without a prefix keeps its colon, hence "12029 : Cannot connect." beside "12002
      // Timed out: Timeout."
      return std::to_string(e.ErrorCode) + " " + e.Message();
    }
  }
  std::string Get(const std::string& resource) { return Send(Client, Client->CreateRequest(resource)); }

  static inline const std::string kScript = SourceDir() / "Src/Core/Libraries/HttpClient/TestData/server.py";
  // Must stay before Client, whose initializer asks for the address; members are built in the
  // order of declaration.
  TTestServer Server;
  IHttpClient Client = THttpClientFactory::CreateClient(Server.Address());
};

std::string FirstLine(const std::string& text) { return text.substr(0, text.find('\n')); }

// Takes connections and says nothing.
class TSilentServer {
 public:
  TSilentServer() : FSocket(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0)) {
    // Port 0 lets the system choose a free one, which getsockname reads back. Nothing ever calls
    // accept: the kernel completes the connections in the backlog by itself, so a client connects
    // and then waits for bytes that don't come.
    sockaddr_in address{AF_INET, 0, {htonl(INADDR_LOOPBACK)}, {}};
    socklen_t size = sizeof address;
    auto* any = reinterpret_cast<sockaddr*>(&address);
    bool listens = bind(FSocket.Get(), any, size) == 0 && listen(FSocket.Get(), 5) == 0 && getsockname(FSocket.Get(), any, &size) == 0;
    if (!listens) throw EOSError(errno);
    Port = ntohs(address.sin_port);
  }
  int Port;

 private:
  TFileHandle FSocket;
};

constexpr auto kRefusedLogin = "12015 : Login failure.";

}  // namespace

TEST_F(HttpClient, SendsWhatWasAskedFor) {
  auto request = Client->CreateRequest("/a b/%7e%zz\u00e9?x=1")->WithHeader("X-Token", "t")->WithContentType("application/json");
  std::string echo = Client->Get(request)->GetResponse();
  // The blank and the two bytes of the accented letter are escaped, "%7e" is left alone, and only
  // the stray "%" of "%zz" becomes "%25".
  EXPECT_EQ(FirstLine(echo), "GET /a%20b/%7e%25zz%C3%A9?x=1");
  EXPECT_NE(echo.find("User-Agent: Brantex.HttpClient\n"), echo.npos);
  EXPECT_NE(echo.find("X-Token: t\n"), echo.npos);
  EXPECT_EQ(echo.find("Accept:"), echo.npos);

  echo = Client->Post(request->WithBody("{\u00e9}"))->GetResponse();
  // A body given as a string brings utf-8 with it, but the latin1 named with the content type
  // below outlasts WithBody.
  EXPECT_NE(echo.find("Content-Type: application/json; charset=utf-8\n"), echo.npos) << echo;
  EXPECT_TRUE(echo.ends_with("\n{\u00e9}")) << echo;
  echo = Client->Post(request->WithContentType("text/plain", "latin1")->WithBody("x"))->GetResponse();
  EXPECT_NE(echo.find("Content-Type: text/plain; charset=latin1\n"), echo.npos) << echo;
  request->WithContentType("application/json");
  std::istringstream bytes("{}");
  // The line break right after the type shows that a body read from a stream gets no charset.
  EXPECT_NE(Client->Put(request->WithBody(bytes))->GetResponse().find("Content-Type: application/json\n"), echo.npos);

  IHttpResponse response = Client->Delete(Client->CreateRequest("/x"));
  EXPECT_EQ(FirstLine(response->GetResponse()), "DELETE /x");
  EXPECT_EQ(response->GetHeaders().GetValue("x-test"), "1");
  EXPECT_EQ(FirstLine(Client->Patch(Client->CreateRequest("/x"))->GetResponse()), "PATCH /x");

  // The answer to HEAD announces nine bytes that never follow, so the call must end without
  // waiting for them.
  THttpAnswer head = THttpSession().Send({.Method = "HEAD", .Url = Server.Address() + "/bytes?count=9"}, {});
  EXPECT_NE(head.Headers.find("Content-Length: 9\r\n"), echo.npos) << head.Headers;

  EXPECT_EQ(Get("/status?code=503"), "503 as you like") << "a status is an answer";
  // A line break inside a value would start a header of its own, so the whole request is refused.
  // The user agent reaches the call by another field and is held to the same rule.
  EXPECT_EQ(Send(Client, Client->CreateRequest("/")->WithHeader("X", "a\r\nHost: evil")), "12153 Error sending request: Invalid header");
  Client->UserAgent = "me\nX: y";
  EXPECT_EQ(Get("/"), "12153 Error sending request: Invalid header");
}

TEST_F(HttpClient, RedirectsKeepWhatWasSent) {
  auto redirect = [&](const char* code, const std::string& to = "/there") {
    // The target travels as a query value; encoding keeps its own "?" and "&" from being read as
    // part of the outer address.
    return Client->CreateRequest(std::string("/redirect?code=") + code + "&to=" + UrlEncode(to));
  };
  EXPECT_EQ(FirstLine(Client->Get(redirect("302"))->GetResponse()), "GET /there");
  IHttpResponse last = Client->Get(redirect("302"));
  // Two checks in one string: x-test gives the "1", and the Location of the redirect before must
  // add nothing to it.
  EXPECT_EQ(last->GetHeaders().GetValue("x-test") + last->GetHeaders().GetValue("location"), "1") << "all of the last answer";
  EXPECT_EQ(Client->Get(redirect("302")->WillNotFollowRedirects())->GetStatusCode(), 302);
  // A 302 turns POST into GET but leaves PUT its method and body, while the 303 further down makes
  // a GET of PUT as well.
  EXPECT_EQ(FirstLine(Client->Post(redirect("302")->WithBody("b"))->GetResponse()), "GET /there");
  std::string echo = Client->Put(redirect("302")->WithBody("the body"))->GetResponse();
  EXPECT_EQ(FirstLine(echo), "PUT /there");
  EXPECT_TRUE(echo.ends_with("the body")) << echo;
  EXPECT_EQ(FirstLine(Client->Put(redirect("303")->WithBody("the body"))->GetResponse()), "GET /there");
  // A redirect may not lead from the server to a file of this machine.
  EXPECT_EQ(Send(Client, redirect("302", "file:///etc/hostname")), "12156 : Redirect failed.");
  // The line break in the target makes the redirect carry a Set-Cookie header too. The cookie goes
  // along to the next hop of the same call, and must be gone in the call after it.
  echo = Client->Get(redirect("302", "/there\r\nSet-Cookie: login=me"))->GetResponse();
  EXPECT_NE(echo.find("Cookie: login=me"), echo.npos) << echo;
  echo = Client->Get(Client->CreateRequest("/there"))->GetResponse();
  EXPECT_EQ(echo.find("Cookie"), echo.npos) << "another call is none of this login: " << echo;

  std::vector<std::string> told;
  // The inner address is encoded as a whole and so is a single value to the first redirect. The
  // hops are then told as 1 and 2.
  std::string twice = "/redirect?code=301&to=" + UrlEncode("/redirect?code=307&to=/there");
  THttpCall call{.Url = Server.Address() + twice};
  call.OnRedirect = [&](int count, const std::string& target) { told.push_back(std::to_string(count) + " " + target); };
  THttpSession().Send(call, [](std::string_view) {});
  EXPECT_EQ(told, (std::vector<std::string>{"1 /redirect?code=307&to=/there", "2 /there"}));

  TTestServer other(kScript);  // secrets go to nobody else
  // Both servers have the same host and differ in the port, which is enough to make the second one
  // a stranger. Headers set by the caller are dropped as well as the standard Authorization.
  auto away = redirect("307", other.Address())->WithHeader("Authorization", "Bearer x")->WithHeader("X-Vault-Token", "t");
  echo = Client->Get(away)->GetResponse();
  EXPECT_EQ(echo.find("X-Vault-Token"), echo.npos) << echo;
  EXPECT_EQ(echo.find("Bearer"), echo.npos) << echo;
}

TEST_F(HttpClient, ServersMayFail) {
  EXPECT_EQ(Get("/broken"), "12030 : Connection error.");
  EXPECT_EQ(Get("/otherwise"), "12152 : Invalid server response.");
  auto slow = Client->CreateRequest("/slow");
  // Set on the request, this overrides the minute that it took over from the client.
  slow->ResponseTimeout = 100;
  EXPECT_EQ(Send(Client, slow), "12002 Timed out: Timeout.");
  slow->ResponseTimeout = -1;
  EXPECT_EQ(Send(Client, slow), "87 Timeout values must be non-negative");
  EXPECT_EQ(FirstLine(Get("/x")), "GET /x") << "the client is ready for the next request";

  TSilentServer silent;
  Client->SetBaseUri("https://127.0.0.1:" + std::to_string(silent.Port));
  auto unconnected = Client->CreateRequest("/");
  // The TCP connection succeeds, but nobody answers the TLS handshake, which still counts as
  // connecting. The minute for the response is far from over, so the text lacks "Timed out".
  unconnected->ConnectionTimeout = 100;
  EXPECT_EQ(Send(Client, unconnected), "12002 : Timeout.");
  for (const char* scheme : {"http", "https"}) {  // with no limit at all, too
    const std::string url = scheme + ("://127.0.0.1:" + std::to_string(silent.Port));
    // Neither timeout is set here, so it is Silence that ends the call: over HTTP while waiting
    // for the answer, over HTTPS in the handshake.
    EXPECT_THROW(THttpSession().Send({.Url = url, .Silence = 1}, {}), EHttpError);
  }

  Client->SetBaseUri(Server.Address("https"));
  // The script was started without a certificate and speaks plain HTTP, so the handshake fails.
  EXPECT_EQ(Get("/"), "12157 : An error occurred with a secure channel.");
  // The server is destroyed at the end of this statement, which leaves an address where nobody
  // listens.
  std::string closed = std::make_unique<TTestServer>(kScript)->Address();
  Client->SetBaseUri(closed);
  EXPECT_EQ(Get("/"), "12029 : Cannot connect.");
  Client->SetBaseUri("ftp://127.0.0.1");
  // SetBaseUri takes the scheme without complaint; it is the send that refuses it.
  EXPECT_EQ(Get("/"), "12006 Error parsing Uri: Unrecognized scheme.");
}

TEST_F(HttpClient, ASendIsCancelledAtOnce) {
  TCancellationTokenSource source = TCancellationTokenSourceFactory::Create();
  std::string cancelled;
  auto start = std::chrono::steady_clock::now();
  std::thread sending([&] { cancelled = Send(Client, Client->CreateRequest("/slow"), source.Token()); });
  // Gives the other thread time to take the busy flag. The request below is then refused at once
  // and leaves the running one undisturbed.
  std::this_thread::sleep_for(std::chrono::milliseconds(200));
  EXPECT_THROW(Client->Get(Client->CreateRequest("/")), Exception) << "one request at a time";
  source.Cancel();
  sending.join();
  // Written by the other thread, so it may be read only after the join.
  EXPECT_EQ(cancelled, "12017 Request cancelled");
  // Five seconds is far above the sleep and far below the client's minute, so only the cancelling
  // can have ended the call in time.
  EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(5));
}

TEST_F(HttpClient, BodiesAreBoundedAndGoToFiles) {
  TTempDir dir;
  Client->MaxResponseSize = 100000;
  WriteAll(dir / "saved", "old");
  WriteAll(dir / "kept", "old");
  // The body of an error goes to memory, not over the file that the caller wanted to fill.
  IHttpResponse response = Client->Get(Client->CreateRequest("/status?code=404")->WillSaveAsFile(dir / "kept"));
  EXPECT_EQ(response->GetResponse(), "as you like");
  EXPECT_EQ(ReadAll(dir / "kept"), "old");
  // One byte above the limit fails and leaves the old file whole, while exactly 100000 bytes pass
  // below.
  EXPECT_EQ(Send(Client, Client->CreateRequest("/bytes?count=100001")->WillSaveAsFile(dir / "saved")), "1 : Unknown Error 0x00000001");
  EXPECT_EQ(ReadAll(dir / "saved"), "old");
  response = Client->Get(Client->CreateRequest("/bytes?count=100000")->WillSaveAsFile(dir / "saved"));
  EXPECT_EQ(ReadAll(dir / "saved").size(), 100000u);
  // What went to the file isn't held in memory too.
  EXPECT_EQ(response->GetContentLength(), 0);

  response = Client->Get(Client->CreateRequest("/bytes?count=3"));
  // The folder doesn't exist yet, and its file is named by the answer, not by the caller.
  response->SaveTo(dir / "folder");
  EXPECT_EQ(ReadAll(dir / "folder/all x.bin"), "xxx");
}

TEST_F(HttpClient, LogsInWhenAsked) {
  EXPECT_EQ(Get("/basic"), "401 who?") << "without a login a refusal is an answer";
  Client->AuthType = THttpAuthType::Basic;
  EXPECT_EQ(Get("/basic"), kRefusedLogin);
  Client->UserName = "me";
  Client->Password = "wrong";
  EXPECT_EQ(Get("/basic"), kRefusedLogin);
  try {
    THttpSession().Send({.Url = Server.Address() + "/basic", .AuthType = THttpAuthType::Basic}, {});
    ADD_FAILURE() << "nobody may come in";
  } catch (const EHttpError& e) {
    // The session's error still tells the status, where the client's text shows just the code
    // 12015.
    EXPECT_EQ(e.Status, 401);
  }
  // Basic joins name and password with a colon, and only the first one parts them, so a password
  // may hold more.
  Client->Password = "pa:ss";
  EXPECT_EQ(Get("/basic"), "welcome");
  EXPECT_EQ(Get("/x").find("Authorization"), std::string::npos) << "no password for a server that doesn't ask";
  Client->AuthType = THttpAuthType::NegotiateOrNtlm;
  EXPECT_EQ(Get("/ntlm"), "welcome");
  // The server thinks for longer than the 300 ms allowed, so time runs out in the middle of the
  // login. That must not be reported as a refusal.
  auto slow = Client->CreateRequest("/ntlm?think=20");
  slow->ResponseTimeout = 300;
  EXPECT_EQ(Send(Client, slow), "12002 Timed out: Timeout.") << "nobody has refused the login yet";
  // Name and password are right for this page, so it is the scheme alone that fails: the server
  // asks for Basic, and the client now allows only Negotiate or NTLM.
  EXPECT_EQ(Get("/basic"), kRefusedLogin) << "a weaker scheme than was allowed";
}

TEST_F(HttpClient, GoesThroughProxies) {
  TTestServer proxy(kScript);
  Client->ProxyUrl = proxy.Address();
  // A proxy's refusal is a failure even though AuthType is None, unlike the 401 of a server.
  EXPECT_EQ(Get("/x"), kRefusedLogin);
  Client->ProxyUserName = "me";
  Client->ProxyPassword = "proxy";
  EXPECT_EQ(Get("/x"), "by proxy: " + Server.Address() + "/x");
  Client->ProxyBypass = "<local>; 127.*";
  EXPECT_EQ(FirstLine(Get("/x")), "GET /x");

  Client->ProxyUrl.clear();
  // With ProxyUrl empty, the client's proxy login and bypass list aren't passed on either. The
  // login must therefore stand in the address, and the "127.*" left over from above doesn't keep
  // the request from this proxy.
  Environment::Set("http_proxy", Text::Replace(proxy.Address(), "//", "//me:proxy@"));
  EXPECT_EQ(Get("/x"), "by proxy: " + Server.Address() + "/x") << "the system's proxy";
  Environment::Set("no_proxy", "127.0.0.1");
  EXPECT_EQ(FirstLine(Get("/x")), "GET /x");
}

namespace {

// A server with a certificate that a root of its own has signed.
class TSecureServer {
 public:
  explicit TSecureServer(const std::string& name = "IP:127.0.0.1", int days = 2, const std::string& tls = {}) {
    // Makes a root, then a request for the server, then signs the one with the other. "set -e"
    // lets any failing step reach the caller as a non-zero result. "-copy_extensions copy" carries
    // the subjectAltName into the certificate; without it there would be no address to check. The
    // key is appended because the server gets one file for both.
    std::string command = "exec 2>/dev/null; set -e; cd '" + FDir.Path.string() + "'\n" +
                          "key='-newkey ec -pkeyopt ec_paramgen_curve:P-256 -nodes'\n" +
                          "openssl req -x509 $key -keyout root.key -out root.pem -subj /CN=root\n" +
                          "openssl req $key -keyout key.pem -out request.pem -subj /CN=server -addext subjectAltName=" + name + "\n" +
                          "openssl x509 -req -in request.pem -CA root.pem -CAkey root.key -copy_extensions copy -out server.pem" +
                          " -days " + std::to_string(days) + "\ncat key.pem >>server.pem";
    if (std::system(command.c_str()) != 0) throw Exception("No certificate could be made");
    std::vector<std::string> arguments{FDir / "server.pem"};
    if (!tls.empty()) arguments.push_back(tls);
    Server.emplace(SourceDir() / "Src/Core/Libraries/HttpClient/TestData/server.py", arguments);
  }
  std::string Address() const { return Server->Address("https"); }
  // Optional because it can start only when the constructor has written the certificate.
  std::optional<Test::TTestServer> Server;

 private:
  TTempDir FDir;
};

}  // namespace

TEST_F(HttpClient, ASecureServerMayLeaveInTheMiddle) {
  TSecureServer secure;
  Client->SetBaseUri(secure.Address());
  Client->AllowSelfSignedCertificates = true;
  // 20 << 20 is 20971520 bytes, too much to vanish into the socket buffers, so the client is still
  // sending when the server leaves.
  auto request = Client->CreateRequest("/leave")->WithBody(std::string(20 << 20, 'x'));
  request->HttpMethod = THttpMethod::PUT;
  EXPECT_EQ(Send(Client, request), "12030 : Connection error.");
}

TEST_F(HttpClient, OldServersAreReachedOnRequest) {
  TSecureServer old("IP:127.0.0.1", 2, "TLSv1");
  THttpCall call{.Url = old.Address() + "/x", .AllowUntrustedRoot = true};
  std::string body;
  auto receive = [&](std::string_view bytes) { body += bytes; };
  // By default the call doesn't go down to TLS 1.0; lowering LowestTls is all that changes before
  // the second try.
  EXPECT_THROW(THttpSession().Send(call, receive), EHttpError);
  call.LowestTls = TTlsVersion::V1_0;
  EXPECT_EQ(THttpSession().Send(call, receive).Status, 200);
  EXPECT_EQ(FirstLine(body), "GET /x");
}

TEST_F(HttpClient, CertificatesAreChecked) {
  constexpr auto refused = "12175 : One or more errors were found in the Secure Sockets Layer (SSL) certificate sent by the server.";
  // Zero days make a certificate that is over as soon as it is signed; "DNS:other" makes one that
  // doesn't cover 127.0.0.1.
  TSecureServer secure, expired("IP:127.0.0.1", 0), misnamed("DNS:other");
  Client->SetBaseUri(secure.Address());
  EXPECT_EQ(Get("/x"), refused);
  Client->AllowSelfSignedCertificates = true;
  EXPECT_EQ(FirstLine(Get("/x")), "GET /x");
  Client->EnableTLS1_3 = true;
  EXPECT_EQ(FirstLine(Get("/x")), "GET /x");
  Client->EnableCertificateRevocationCheck = true;
  // The commands that made the certificate give no address for revocation, so the check can't be
  // done, and that counts as a failure.
  EXPECT_EQ(Get("/x"), "12057 : Certificate revocation cannot be checked because the revocation server was offline.");
  Client->EnableCertificateRevocationCheck = false;
  Client->AllowSelfSignedCertificates = false;
  EXPECT_EQ(Get("/x"), refused) << "no connection is left over from when it was let through";

  // With any root allowed, the refusals below can come only from the date and the name.
  Client->AllowSelfSignedCertificates = true;
  for (const TSecureServer* other : {&expired, &misnamed}) {
    Client->SetBaseUri(other->Address());
    EXPECT_EQ(Get("/x"), refused);
  }

  // Only who allows it is led from HTTPS to HTTP, also by way of HTTP.
  std::string down = "/redirect?code=302&to=" + UrlEncode(Server.Address() + "/plain");
  Client->SetBaseUri(secure.Address());
  EXPECT_EQ(Get(down), "12156 : Redirect failed.");
  auto allowed = Client->CreateRequest(down);
  allowed->AllowHttpDowngrade = true;
  EXPECT_EQ(FirstLine(Send(Client, allowed)), "GET /plain");
  Client->SetBaseUri(Server.Address());
  // Starts on HTTP, climbs to HTTPS and is led down again, so each hop must be judged by the one
  // before it and not by where the call began. The inner address is encoded twice, once for each
  // redirect.
  EXPECT_EQ(Get("/redirect?code=302&to=" + UrlEncode(secure.Address() + down)), "12156 : Redirect failed.");

  // HTTPS through a proxy.
  TTestServer proxy(kScript);
  Client->SetBaseUri(secure.Address());
  Client->ProxyUrl = proxy.Address();
  EXPECT_EQ(Get("/x"), kRefusedLogin);
  Client->ProxyUserName = "me";
  Client->ProxyPassword = "proxy";
  // No "by proxy:" in front, unlike plain HTTP: the proxy only passes the encrypted bytes on, and
  // the answer is the secure server's own.
  EXPECT_EQ(FirstLine(Get("/x")), "GET /x");
}
