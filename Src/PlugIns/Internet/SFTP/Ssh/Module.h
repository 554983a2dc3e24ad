#pragma once
#include "PlugIns/Internet/SFTP/SshSession.h"

namespace Brantex {

// What calls libssh.
struct TSshModule {
  static constexpr const char* kName = "Ssh";
  decltype(&TSshSession::Create) NewSession;
  decltype(&TSshSession::ReadKey) ReadKey;
};

}  // namespace Brantex
