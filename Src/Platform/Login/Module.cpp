#include "Platform/Login/Module.h"

#include <security/pam_appl.h>

#include "Platform/Exception.h"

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

}  // namespace

extern "C" const TLoginModule CorvaneModule;
const TLoginModule CorvaneModule{CheckPassword};

}  // namespace Brantex
