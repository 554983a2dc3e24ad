#pragma once
#include "PlugIns/Internet/ServerAction.h"

namespace Brantex {

struct TMessageContent;

// Posts an article to newsgroups.
class TMwNNTPAction : public TServerAction {
 public:
  CORVANE_CLASS(TMwNNTPAction)
  bool Execute() override;
  bool Validate(TMwActionValidationError& error) override;
  bool ShowInCodeCompleteEx(const std::string& typeName, const std::string& propertyName) override;

  std::string Subject;
  std::shared_ptr<TStrings> Body = New<TStrings>(), Attachments = New<TStrings>();
  std::string SenderName, EmailAddress, ReplyTo;
  std::string UserName;
  TSecretText Password;
  std::string NewsServer, Groups;  // the groups parted by commas
  uint32_t Port = 119;
  int TimeOut = 0;  // for connecting and for each answer, in seconds; 0 is without limit
  bool IgnoreMissingAttachments = false, Login = false, HTMLMessage = false;
  std::string Encoding;

 private:
  std::string FMessageID;  // a retry posts the same article, of which servers keep only one
  bool ReadAttachments(TMessageContent& content);
  bool Post(const std::string& server, int port, const std::string& userName, const std::string& password, const std::string& article);
};

}  // namespace Brantex
