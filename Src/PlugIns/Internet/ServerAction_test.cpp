#include "PlugIns/Internet/ServerAction.h"

#include "TestSupport.h"

namespace Brantex {

TEST(ServerAction, APortBehindAServersNameComesFirst) {
  const std::tuple<const char*, const char*, int> cases[] = {{"mail.example.com:587", "mail.example.com", 587},
                                                             {"mail.example.com", "mail.example.com", 25},
                                                             {"[::1]:587", "[::1]", 587},
                                                             {"::1", "::1", 25},
                                                             {"mail:", "mail:", 25},
                                                             {"mail:70000", "mail:70000", 25},
                                                             {"", "", 25}};
  for (const auto& [written, name, port] : cases) {
    std::string host = written;
    EXPECT_EQ(PortOf(host, 25), port) << written;
    EXPECT_EQ(host, name);
  }
}

}  // namespace Brantex
