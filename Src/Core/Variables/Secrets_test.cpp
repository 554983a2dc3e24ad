#include "Core/Variables/Secrets.h"

namespace Brantex {
namespace {

TEST(Secrets, AreMaskedWhereverTheyStandAndLeaveTheRestReadable) {
  const std::string key = "-----BEGIN KEY-----\r\nMIIabcdefghijkl\r\nQz8=\r\n";
  const std::vector<std::tuple<std::string, std::vector<std::string>, std::string>> cases = {
      {"mysql -psecret", {"secret"}, "mysql -p****"},
      {"abcdef", {"abcd", "cdef"}, "****"},  // a part of one may not stay because another was found first
      {"secrets secret", {"secret", "secrets"}, "**** ****"},
      {"a cat, 1 of 10: -p a 'a' -p=1", {"a", "1", ""}, "**** cat, **** of 10: -p **** '****' -p=****"},
      {"ist \xC3\xA4", {"t"}, "ist \xC3\xA4"},
      {"x ** **** y", {"*", "****", " "}, "x ** **** y"},  // and a text that is masked twice doesn't grow
      {"token abc123.", {"abc123\n"}, "token ****."},
      {"MIIabcdefghijkl", {key}, "****"},
      {"user alice, hunter2", {"alice\nhunter2"}, "user ****, ****"},
      {"{\r\n\"id\": 5", {"{\n  \"key\": \"0123\"\n}"}, "{\r\n\"id\": 5"},
      {"[" + key + "]", {key}, "[****\r\n]"},
  };
  for (auto& [text, secrets, shown] : cases) EXPECT_EQ(MaskSecrets(text, secrets), shown) << text;
}

}  // namespace
}  // namespace Brantex
