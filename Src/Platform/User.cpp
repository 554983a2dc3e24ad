#include "Platform/User.h"

#include <grp.h>
#include <pwd.h>
#include <security/pam_appl.h>
#include <unistd.h>

#include "Platform/Exception.h"
#include "Platform/Text.h"

namespace Brantex {
namespace {

// Answers every question with the password; PAM frees the answers.
int Answer(int count, const pam_message** questions, pam_response** answers, void* password) {
  *answers = static_cast<pam_response*>(calloc(size_t(count), sizeof(pam_response)));
  if (!*answers) return PAM_BUF_ERR;
  for (int i = 0; i < count; ++i) {
    if (questions[i]->msg_style == PAM_PROMPT_ECHO_OFF) (*answers)[i].resp = strdup(static_cast<const char*>(password));
  }
  return PAM_SUCCESS;
}

void CheckPassword(const std::string& name, const std::string& password) {
  pam_conv conversation{Answer, const_cast<char*>(password.c_str())};
  pam_handle_t* session = nullptr;
  int result = pam_start("corvane", name.c_str(), &conversation, &session);
  if (result == PAM_SUCCESS) result = pam_authenticate(session, PAM_SILENT | PAM_DISALLOW_NULL_AUTHTOK);
  if (result == PAM_SUCCESS) result = pam_acct_mgmt(session, PAM_SILENT);
  std::string message = session ? pam_strerror(session, result) : "PAM is not available";
  if (session) pam_end(session, result);
  if (result != PAM_SUCCESS) throw EOSError(message, EACCES);
}

std::optional<TUser> Find(const std::string& name) {
  passwd entry;
  passwd* found = nullptr;
  std::vector<char> buffer(16384);
  if (getpwnam_r(name.c_str(), &entry, buffer.data(), buffer.size(), &found) != 0 || !found) return {};
  TUser user{.Name = name, .Home = entry.pw_dir, .Shell = entry.pw_shell, .Id = entry.pw_uid, .Group = entry.pw_gid};
  int count = 64;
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
  if (!user && at != name.npos && IsThisMachine(name.substr(at + 1))) user = Find(name.substr(0, at));
  CheckPassword(user ? user->Name : name, password);
  if (!user) throw EOSError("The user is not known to this machine", EACCES);
  return *user;
}

}  // namespace Brantex
