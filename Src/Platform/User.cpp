/*
 * Finds a local account with its groups, and gives it out only after the login module has checked
 * the password.
 */
#include "Platform/User.h"

#include <grp.h>
#include <pwd.h>
#include <unistd.h>

#include "Platform/Exception.h"
#include "Platform/Login/Module.h"
#include "Platform/Module.h"
#include "Platform/Text.h"

namespace Brantex {
namespace {

std::optional<TUser> Find(const std::string& name) {
  passwd entry;
  passwd* found = nullptr;
  std::vector<char> buffer(16384);
  if (getpwnam_r(name.c_str(), &entry, buffer.data(), buffer.size(), &found) != 0 || !found) return {};
  // The entry's strings lie in the local buffer, so they are copied before it goes.
  TUser user{.Name = name, .Home = entry.pw_dir, .Shell = entry.pw_shell, .Id = entry.pw_uid, .Group = entry.pw_gid};
  int count = 64;
  // When the array is too small, getgrouplist puts the needed number into count: with 70 groups
  // the second round has room for 70.
  do user.Groups.resize(size_t(count));
  while (getgrouplist(entry.pw_name, entry.pw_gid, user.Groups.data(), &count) < 0);
  user.Groups.resize(size_t(count));
  return user;
}

bool IsThisMachine(std::string_view domain) {
  char machine[256] = "";
  gethostname(machine, sizeof machine - 1);
  return domain == "." || Text::Same(domain, machine);
}

}  // namespace

TUser LogOn(const std::string& name, const std::string& password) {
  std::optional<TUser> user = Find(name);
  size_t at = name.rfind('@');
  // The whole name is tried first, so an account with "@" in its name wins over "user@machine".
  if (!user && at != name.npos && IsThisMachine(name.substr(at + 1))) user = Find(name.substr(0, at));
  Module<TLoginModule>().CheckPassword(user ? user->Name : name, password);
  if (!user) throw EOSError("The user is not known to this machine", EACCES);
  return *user;
}

}  // namespace Brantex
