#pragma once
#include "Core/Actions/TestActions.h"
#include "Core/Libraries/HttpClient/TestServer.h"
#include "Core/Utils/Crypto.h"
#include "PlugIns/Internet/Package.h"

namespace Brantex::Test {

// Runs projects with the package's actions against servers of TestData/server.py.
struct TInternetPackageTest : TActionTest {
  TInternetPackageTest() { RegisterInternetPackage(false); }

  // As a project file holds a secret.
  std::string Secret(const std::string& text) { return TCryptoUtils::EncryptString(Open("")->GetProject()->GetCryptoAlgorithm(), text); }

  // What an action logs after its title, and how the run ended.
  std::string Log(const std::string& action, const std::string& before = {}) {
    const std::string log = Run(before + action);
    return log.substr(log.find('\n') + 1);
  }
};

// What it hears lies in the folder of its name.
class TTestPeer {
 public:
  explicit TTestPeer(const std::string& kind, std::vector<std::string> words = {}, const std::string& folder = "server") : FFolder(folder) {
    words.insert(words.begin(), {kind, folder});
    FServer.emplace(SourceDir() / "Src/PlugIns/Internet/TestData/server.py", words);
  }
  std::string Port() const { return FServer->Port(); }
  std::string Said() const { return ReadAll(FFolder + "/said"); }
  std::string Message(int number = 1) const { return ReadAll(FFolder + "/" + std::to_string(number) + ".eml"); }
  std::string Digest(int number = 1) const { return ReadAll(FFolder + "/" + std::to_string(number) + ".txt"); }  // empty until it came

 private:
  const std::string FFolder;
  std::optional<TTestServer> FServer;
};

}  // namespace Brantex::Test
