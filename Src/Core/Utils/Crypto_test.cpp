#include "Core/Utils/Crypto.h"

#include "Platform/Environment.h"

namespace Brantex {
namespace {

using enum TCryptoAlgorithm;

TEST(Crypto, ReadsAndWritesBothStoredForms) {
  EXPECT_EQ(TCryptoUtils::EncryptString(Blowfish, "hello"), "+FiSlvo=");
  EXPECT_EQ(TCryptoUtils::EncryptString(AES256, "hello"), "q8IaRQQZGrcHlxqszSlAIg==");
  EXPECT_EQ(TCryptoUtils::EncryptStringWithKey(Blowfish, "hello", "cl\u00e9"), "97feb+Q=") << "keys count in 8-bit characters";
  EXPECT_NE(TCryptoUtils::EncryptStringWithKey(Blowfish, "hello", "\u043a\u043b"),
            TCryptoUtils::EncryptStringWithKey(Blowfish, "hello", "??"));
  for (TCryptoAlgorithm form : {Blowfish, AES256}) {
    for (std::string value : {"", "x", "pass \u00fc\u4e2d\U0001F600 word", "exactly sixteen."}) {
      EXPECT_EQ(TCryptoUtils::DecryptString(form, TCryptoUtils::EncryptString(form, value)), value);
      EXPECT_EQ(TCryptoUtils::DecryptStringWithKey(form, TCryptoUtils::EncryptStringWithKey(form, value, "k"), "k"), value);
    }
    EXPECT_EQ(TCryptoUtils::EncryptStringWithKey(form, "", ""), "");
    EXPECT_THROW(TCryptoUtils::EncryptStringWithKey(form, "x", ""), Exception);
    EXPECT_THROW(TCryptoUtils::DecryptString(form, "no base64!"), ECryptoError);
  }
  EXPECT_THROW(TCryptoUtils::DecryptStringWithKey(AES256, TCryptoUtils::EncryptString(AES256, "hello"), "wrong"), ECryptoError);
}

TEST(Crypto, TheMachineMayHaveKeysOfItsOwn) {
  const std::string before = TCryptoUtils::EncryptString(Blowfish, "hello");
  Environment::Set("CORVANE_KEY_BLOWFISH", "ours");
  const std::string own = TCryptoUtils::EncryptString(Blowfish, "hello");
  Environment::Remove("CORVANE_KEY_BLOWFISH");
  EXPECT_NE(own, before);
  EXPECT_EQ(own, TCryptoUtils::EncryptStringWithKey(Blowfish, "hello", "ours"));
}

TEST(Crypto, WholeFilesKeepTheirLength) {
  for (size_t size : {0, 1, 7, 8, 9, 20000}) {
    std::string data(size, 'a');
    std::string sealed = TCryptoUtils::EncryptBytes(data, "key");
    EXPECT_EQ(sealed.size(), size);
    EXPECT_EQ(TCryptoUtils::DecryptBytes(sealed, "key"), data);
  }
}

}  // namespace
}  // namespace Brantex
