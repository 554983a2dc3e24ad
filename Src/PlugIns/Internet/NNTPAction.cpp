#include "PlugIns/Internet/NNTPAction.h"

#include <climits>

#include "Core/Actions/Helpers.h"
#include "Core/Utils/Path.h"
#include "PlugIns/Internet/MailMessage.h"
#include "PlugIns/Internet/NewsSession.h"
#include "PlugIns/Internet/UploadProgress.h"

namespace Brantex {
namespace {

// "a, b" as the servers want it: "a,b".
std::string GroupList(const std::string& text) {
  TStrings groups;
  groups.SetDelimitedText(text);
  std::erase_if(groups.Lines(), [](const std::string& group) { return group.empty(); });
  for (const std::string& group : groups) {
    if (!Text::IsAscii(group)) throw EFailAction("Invalid newsgroup : " + group);
  }
  return Text::Join(groups.Lines(), ",");
}

}  // namespace

bool TMwNNTPAction::Execute() {
  TMessageHead head;
  TMessageContent content;
  std::string replyTo, server, groups, body, userName, password;
  if (!Expand("Encoding", Text::Same(Encoding, "default") ? "" : Encoding, content.Charset, MayBeEmpty) ||
      !Expand("Email Address", EmailAddress, head.From.Address) || !Expand("Replyto", ReplyTo, replyTo, MayBeEmpty) ||
      !Expand("Sender", SenderName, head.From.Name) || !Expand("News Server", NewsServer, server) ||
      !Expand("News Groups", Groups, groups) || !Expand("Body", TContentText(Body->GetText()), body) ||
      !Expand("Subject", Subject, head.Subject)) {
    return false;
  }
  if (Login && (!Expand("UserName", UserName, userName) || !Expand("Password", Password, password))) {
    return false;
  }
  server = CheckedHost(server);
  const int port = PortOf(server, int(Port));
  userName = Text::Trim(userName);
  content.Charset = Text::Lower(content.Charset);
  (HTMLMessage ? content.Html : content.Text) = body;
  head.From.Address = CheckedAddress(head.From.Address);
  if (!replyTo.empty()) head.ReplyTo = {{head.From.Name, CheckedAddress(replyTo)}};
  head.Newsgroups = GroupList(groups);
  head.Program = "Corvane";
  if (GetRetryCount() == 0) FMessageID = NewMessageID();
  head.ID = FMessageID;
  if (!ReadAttachments(content)) return false;
  std::string article;
  try {
    article = ComposeHead(head) + ComposeContent(content);
  } catch (const std::exception& e) {
    return FailWith(*this, {"Unable to Attach Files", e.what()});
  }
  return Post(server, port, userName, password, article);
}

bool TMwNNTPAction::ReadAttachments(TMessageContent& content) {
  for (const std::string& line : *Attachments) {
    std::string path;
    if (!Expand("attachment", TFileName(line), path, MayBeEmpty)) return false;
    if (path.empty()) continue;
    if (IgnoreMissingAttachments && !TPathUtils::FileExists(path)) LogInfo("Attachment missing: " + path);
    else content.Attachments.push_back(path);
  }
  return true;
}

bool TMwNNTPAction::Post(const std::string& server, int port, const std::string& userName, const std::string& password,
                         const std::string& article) {
  const std::string label = server + ":" + std::to_string(port);
  const auto log = [&](const std::string& line) { LogInfo(label + " : " + (line.find("pass") == line.npos ? line : "pass xxx")); };
  TUploadProgress progress(*this);
  try {
    const int timeout = int(std::clamp<int64_t>(int64_t(TimeOut) * 1000, 0, INT_MAX));
    TNewsSession session(server, port, timeout, CancelHandle(), {userName, password}, log);
    session.Post(article, [&](int64_t sent) { progress.Report(sent, int64_t(article.size())); });
    session.Quit();
  } catch (const EConnectionError& e) {
    return FailWith(*this, {std::string("Error posting message : ") + e.what()});
  }
  return true;
}

bool TMwNNTPAction::Validate(TMwActionValidationError& error) {
  bool isValid = Require(error, EmailAddress, "EmailAddress", "The Sender Email Address has not been specified");
  isValid &= Require(error, SenderName, "SenderName", "The Sender has not been set");
  isValid &= Require(error, NewsServer, "NewsServer", "The NNTP Host has not been set");
  isValid &= Require(error, Groups, "Groups", "Newsgroups to post to has not been set");
  isValid &= Require(error, Body->GetText(), "Body", "The Message Body has not been set");
  isValid &= Require(error, Subject, "Subject", "The Message Subject has not been set");
  if (!Login) return isValid;
  isValid &= Require(error, UserName, "UserName", "The UserName has not been set");
  return isValid & Require(error, Password, "Password", "The Password has not been set");
}

bool TMwNNTPAction::ShowInCodeCompleteEx(const std::string& typeName, const std::string& propertyName) {
  return propertyName != "Token" && TServerAction::ShowInCodeCompleteEx(typeName, propertyName);
}

// clang-format off
const TClass& TMwNNTPAction::Class() {
  using T = TMwNNTPAction;
  static const TClass& info = Describe<T, TServerAction>("TMwNNTPAction")
      .Title("NNTP News Post").HelpPage(2780, "Plugins\\PostToNewsgroup.html")
      .StoredAs("action.nntp.post")
      .Summary("Posts an article to newsgroups.")
      .Sample(R"(action.nntp.post
begin
  newsserver = news.example.com
  groups = "team.builds"
  sendername = "Nightly build"
  emailaddress = me@example.com
  subject = "Build %NAME%"
  body = "..."
end)")
      .Section("Message")
      .Published<&T::Subject>("Subject")
      .Published<&T::Body>("Body")
      .Published<&T::HTMLMessage>("HTMLMessage").Help("The body is HTML")
      .Published<&T::Encoding>("Encoding").Help("A character set such as ISO-8859-1; UTF-8 when it is empty")
      .Published<&T::SenderName>("SenderName")
      .Published<&T::EmailAddress>("EmailAddress").Help("Of the sender")
      .Published<&T::ReplyTo>("ReplyTo").Help("The address for answers, when it is another")
      .Published<&T::Attachments>("Attachments").Help("One file a line")
      .Published<&T::IgnoreMissingAttachments>("IgnoreMissingAttachments")
      .Section("Server")
      .Published<&T::NewsServer>("NewsServer")
      .Published<&T::Port>("Port")
      .Published<&T::Groups>("Groups").Help("With commas between them")
      .Published<&T::Login>("Login").Help("Log in with username and token when the server asks for it; otherwise they don't count")
      .Published<&T::UserName>("UserName")
      .Published<&T::Password>("Password").NotStored()
      .Published<&T::Password>("Token").Encrypted().Hidden().Help("Password")
      .Published<&T::TimeOut>("TimeOut").Help("Seconds for connecting, and for each answer of the server; 0: ten minutes for an answer");
  return info;
}

}  // namespace Brantex
