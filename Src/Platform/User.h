#pragma once
#include <sys/types.h>

#include <string>
#include <string_view>
#include <vector>

namespace Brantex {

// A user of this machine whose password was checked.
struct TUser {
  std::string Name;
  std::string Home;
  std::string Shell;
  uid_t Id;
  gid_t Group;
  std::vector<gid_t> Groups;
};

// Checks the password with PAM (service "corvane", or "other" where the machine doesn't define it), also when the engine runs as root.
// "user@machine" means the local user when the machine is this one. Raises EOSError.
TUser LogOn(const std::string& name, const std::string& password);

}  // namespace Brantex
