#include "Core/Utils/Credentials.h"
#include "Platform/Environment.h"

namespace Brantex {
namespace {

using namespace TCredentialManager;
namespace fs = std::filesystem;

struct TCredentialsTest : ::testing::Test {
  TCredentialsTest() {
    Environment::Set("XDG_CONFIG_HOME", Home / "config");
    Environment::Set("XDG_RUNTIME_DIR", Home / "");
  }
  ~TCredentialsTest() override {
    Environment::Remove("XDG_CONFIG_HOME");
    Environment::Remove("XDG_RUNTIME_DIR");
  }
  static std::string Secret(const std::string& name, TCredentialType type = TCredentialType::Generic) {
    auto found = ReadCredential(name, type);
    return found ? found->UserName + ":" + found->Secret : "none";
  }
  TTempDir Home;
};

TEST_F(TCredentialsTest, TheNewestOfANameAndTypeCounts) {
  using enum TCredentialPersistence;
  EXPECT_EQ(Secret("app"), "none");
  WriteCredential({"app", "me", "first"}, LocalMachine);
  WriteCredential({"app", "domain", "other", "why", TCredentialType::DomainPassword}, Enterprise);
  WriteCredential({"App", "me", "Grün 😀\n"}, Session);
  EXPECT_EQ(Secret("app"), "me:Grün 😀\n");
  EXPECT_EQ(Secret("app", TCredentialType::DomainPassword), "domain:other");
  EXPECT_EQ(ReadCredential("app", TCredentialType::DomainPassword)->ToString(),
            "CredentialType: 2, ApplicationName: app, UserName: domain, Comment: why");
  DeleteCredential("app");
  EXPECT_EQ(Secret("app"), "none") << "the first one was replaced, not hidden";
  EXPECT_THROW(DeleteCredential("app"), EOSError);
  EXPECT_EQ(Secret("app", TCredentialType::DomainPassword), "domain:other");
}

TEST_F(TCredentialsTest, ValuesAreCheckedBeforeTheyAreStored) {
  const struct {
    TCredential Credential;
    const char* Message;
  } cases[] = {
      {{"", "", ""}, "applicationName is required"},
      {{"a", "", ""}, "userName is required"},
      {{"a", "b", ""}, "secret is required"},
      {{"a", "b", std::string(1281, 'x')}, "The secret message has exceeded 2560 bytes."},
      {{"a", "b", "c", std::string(257, 'x')}, "The comment message has exceeded 256 characters."},
  };
  for (const auto& c : cases) {
    try {
      WriteCredential(c.Credential, TCredentialPersistence::LocalMachine);
      ADD_FAILURE() << c.Message;
    } catch (const ECredentialException& e) {
      EXPECT_EQ(e.Message(), c.Message);
    }
  }
  EXPECT_EQ(Secret("a"), "none");
  WriteCredential({"a", "b", std::string(1280, 'x'), std::string(256, 'x')}, TCredentialPersistence::LocalMachine);
  EXPECT_EQ(Secret("a").size(), 1282);
}

TEST_F(TCredentialsTest, OnlyTheUserCanReadThem) {
  WriteCredential({"visible", "somebody", "hidden"}, TCredentialPersistence::LocalMachine);
  WriteCredential({"visible2", "somebody", "hidden"}, TCredentialPersistence::Session);
  int files = 0;
  for (const auto& entry : fs::recursive_directory_iterator(Home.Path)) {
    if (!entry.is_regular_file()) continue;
    ++files;
    EXPECT_EQ(entry.status().permissions(), fs::perms(0600)) << entry.path();
    EXPECT_EQ(fs::status(entry.path().parent_path()).permissions(), fs::perms(0700));
    for (const char* text : {"visible", "somebody", "hidden"})
      EXPECT_THAT(ReadAll(entry.path()), ::testing::Not(::testing::HasSubstr(text)));
  }
  EXPECT_EQ(files, 3);

  // What can't be read is not written over.
  const fs::path store = Home.Path / "config/Corvane5/Credentials/Credentials";
  WriteAll(store, "damaged");
  EXPECT_THROW(ReadCredential("visible"), ECredentialException);
  EXPECT_THROW(WriteCredential({"a", "b", "c"}, TCredentialPersistence::LocalMachine), ECredentialException);
  EXPECT_EQ(ReadAll(store), "damaged");
}

}  // namespace
}  // namespace Brantex
