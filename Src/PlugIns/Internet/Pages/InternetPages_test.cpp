#include "Core/Serialization/DSL.h"
#include "Forms/TestPages.h"
#include "PlugIns/Internet/EmailAction.h"
#include "PlugIns/Internet/FTP/FTPOptions.h"
#include "PlugIns/Internet/FTP/ScriptAction.h"
#include "PlugIns/Internet/TelnetAction.h"

namespace Brantex {
namespace {

TEST(InternetPages, AreThereForAllActions) { ExpectPagesOfPackage("MwInternet"); }

TEST(InternetPages, FollowWhatIsChosen) {
  ExpectRules({
      {"TFTPConnectionAction", "TFTPConnectFrame", "cbConnectionType", 1, "cbTLSMode", "usable"},
      {"TFTPConnectionAction", "TFTPConnectFrame", "chkPassive", true, "cbTLSMode", "locked"},
      {"TFTPUploadFileAction", "TFTPUploadFileFrame", "rbFileSet", true, "txtLocalDir", "locked"},
      {"TFTPUploadFileAction", "TFTPUploadUpdateFrame", "chkUpdateOnly", true, "spHours", "locked"},
      {"TFTPUploadFileAction", "TFTPUploadUpdateFrame", "chkReset", false, "spHours", "locked"},
      {"TFTPUploadFileAction", "TFTPUploadUpdateFrame", "spMinutes", 135, "spHours", "2"},
      {"TFTPUploadFileAction", "TFTPUploadUpdateFrame", "spMinutes", 135, "spMinutes", "15"},
      {"TFTPDownloadFileAction", "TFTPDownloadFileFrame", "rbUseRemote", true, "txtDownloadFileName", "locked"},
      {"TFTPWaitForFileAction", "TFTPWaitForFileFrame", "rbDoesntExist", true, "chkFail", "locked"},
      {"TFTPWaitForFileAction", "TFTPWaitForFileFrame", "rbChanged", true, "chkFail", "usable"},
      {"TFTPMirrorAction", "TFTPMirrorFrame", "chkUseCurrentDir", false, "txtRemoteDir", "usable"},
      {"TFTPMirrorAction", "TFTPMirrorOptFrame", "chkSkipSkewCheck", true, "chkCheckFileDate", "locked"},
      {"TFTPMirrorAction", "TFTPRetryOptFrame", "chkRetryOnAllErrors", true, "spDelay", "locked"},
      {"TFTPMirrorAction", "TFTPMirrorLoggingOptFrame", "chkEnabled", true, "spPercentage", "usable"},
      {"TFTPMirrorAction", "TFTPMirrorLoggingOptFrame", "chkEnabled", true, "spMilliseconds", "locked"},
      {"TFTPAction", "TFTPProxyFrame", "chkUseProxy", true, "cbProxyType", "usable"},
      {"TFTPAction", "TFTPProxyFrame", "chkUseProxy", true, "spPort", "80"},
      {"TMwInetHTTPGetAction", "THTTPProxyFrame", "chkUseProxy", true, "cbProxyType", "hidden"},
      {"TMwInetHTTPGetAction", "TInetHTTPGetFrame", "rbSaveToVariable", true, "txtFile", "locked"},
      {"TEmailAction", "TEmailOptionsFrame", "chkSSL", true, "spPort", "465"},
      {"TEmailAction", "TEmailOptionsFrame", "chkSSL", true, "cboTLS", "Use Explicit TLS"},
      {"TEmailAction", "TEmailOptionsFrame", "cboTLS", 2, "chkSSL", "True"},
      {"TEmailAction", "TEmailOptionsFrame", "cboTLS", 2, "spPort", "25"},
      {"TEmailAction", "TEmailOptionsFrame", "chkAuthenticate", true, "chkUseEHLO", "locked"},
      {"TEmailAction", "TEmailWhoFrame", "cboMode", 1, "chkIgnoreIndividualFailures", "usable"},
      {"TEmailAction", "TRecipientsFrame", "RadioButtonFromFile", true, "Recipients", "locked"},
      {"TEmailAction", "TBodyFrame", "chkHTML", true, "txtPlainBody", "usable"},
      {"TMwNNTPAction", "TBodyFrame", "chkHTML", true, "txtPlainBody", "hidden"},
      {"TMwNNTPAction", "TBodyFrame", "chkHTML", true, "cbPriority", "hidden"},
      {"TMwNNTPAction", "TNNTPFrame", "chkLogin", true, "txtPassword", "usable"},
      {"TWinSCPAction", "TWinSCPActionFrame", "cbProtocol", 4, "spPort", "22"},
      {"TWinSCPAction", "TWinSCPActionFrame", "cbProtocol", 4, "txtHostKey", "usable"},
      {"TWinSCPAction", "TWinSCPActionFrame", "cbProtocol", 4, "chkPassive", "locked"},
      {"TWinSCPAction", "TWinSCPScriptFrame", "rbScriptFile", true, "memScript", "locked"},
      {"TAzureKVGetSecretAction", "TAzureKVGetSecretAuthFrame", "cbAuthType", 4, "txtTenentId", "locked"},
      {"TAWSGetSecretAction", "TAWSGetSecretAuthFrame", "cbAuthType", 2, "txtProfile", "usable"},
      {"THashiCorpVaultGetSecretAction", "THashiCorpVaultGetSecretAuthFrame", "cbAuthType", 1, "txtSecretId", "usable"},
  });
}

// The machine's server is shown and used, but neither it nor its password gets into the project.
TEST(ServerPages, KeepTheMachinesServerOutOfTheProject) {
  struct {
    const char *Action, *Page, *Host, *Password;
  } cases[] = {{"TEmailAction", "TEmailOptionsFrame", "Host", "Password"},
               {"TFTPConnectionAction", "TFTPServerFrame", "FTPHost", "Cookie"},
               {"TFTPAction", "TFTPOptionsFrame", "Host", "EncryptedPassword"}};
  for (const auto& [action, name, host, password] : cases) {
    SCOPED_TRACE(name);
    TPagesTest test(action);
    EmailOptions()->SMTPHost = FTPOptions()->FTPServer = "machine.host";
    EmailOptions()->SMTPPass = FTPOptions()->FTPPassword = "machine's";
    test.Set(host, "own.host");
    test.Set(password, "own");
    TPropertyPage& page = test.Show(name);
    page.Change(page.Find("chkGlobalOpt"), true);
    EXPECT_EQ(page.Find("txtHost").Text() + page.Find("txtPassword").Text(), "machine.hostmachine's");
    EXPECT_FALSE(page.Find("txtHost").IsUsable());
    page.WriteActionData(*test.Action);
    test.Show(name).WriteActionData(*test.Action);
    page.Change(page.Find("chkGlobalOpt"), false);
    EXPECT_EQ(page.Find("txtHost").Text() + page.Find("txtPassword").Text(), "own.hostown");
    EXPECT_EQ(test.Get(host) + test.Get(password), "own.hostown");
    EmailOptions()->SMTPHost = FTPOptions()->FTPServer = EmailOptions()->SMTPPass = FTPOptions()->FTPPassword = "";
  }
}

PAction Another(const PAction& neighbour, const std::string& actionClass) {
  PAction action = std::static_pointer_cast<TMwAction>(
      CreateSerializable(*TSerializationRegistry::FindClassByClassName(actionClass), neighbour->GetParent()));
  action->SetParent(neighbour->GetParent());
  action->Loaded();
  return action;
}

TEST(FtpPages, KnowTheConnectionsOfTheProject) {
  TPagesTest test("TFTPConnectionAction");
  test.Action->Loaded();
  TPropertyPage& page = test.Show("TFTPConnectFrame");
  TControl& name = page.Find("txtName");
  page.Change(name, " ");
  EXPECT_EQ(page.Validate().Text, "Please specify a connection name.");
  page.Change(name, "Server ");
  EXPECT_EQ(page.Validate().Text, "");
  page.WriteActionData(*test.Action);
  EXPECT_EQ(page.Validate().Text, "") << "it's the action's own name";

  const PAction other = Another(test.Action, "TFTPConnectionAction"), step = Another(test.Action, "TFTPNoopAction");
  page.ReadActionData(*other);
  page.Change(name, "SERVER");
  EXPECT_THAT(page.Validate().Text, testing::HasSubstr("already being used"));
  page.WriteActionData(*other);
  EXPECT_EQ(name.Text(), "Copy of SERVER");

  SetText(*step, "ConnectionName", "Later");
  const auto steps = NewPropertyPage("TFTPNoopFrame");
  for (int i = 0; i < 2; ++i) steps->ReadActionData(*step);
  EXPECT_THAT(steps->Find("cbConnection").Items, testing::ElementsAre("Server", "Copy of SERVER", "Later"));
  EXPECT_EQ(steps->Find("cbConnection").Text(), "Later");
}

TEST(FtpPages, KeepHalfAnExclusion) {
  TPagesTest test("TFTPMirrorAction");
  test.Set("ExcludeList", "RegEx=a=b\r\n");
  TPropertyPage& page = test.Show("TFTPMirrorExcludeFrame");
  page.Press(page.Find("btnAdd"));
  TRows rows = page.Find("grdExcludeItems").Rows;
  EXPECT_EQ(rows[1][0], "File Name");
  rows.push_back({"File Mask", "*.bak"});
  page.ChangeRows(page.Find("grdExcludeItems"), rows);
  page.WriteActionData(*test.Action);
  EXPECT_EQ(test.Get("ExcludeList"), "RegEx=a=b\r\nFile Name=\r\nFile Mask=*.bak\r\n") << "a run passes it over";
}

// ---- Scripts ---------------------------------------------------------------------------------------------------------------------------

TEST(ScriptPages, EditTheStepsOfTheFtpClient) {
  TPagesTest test("TFTPAction");
  auto& items = std::dynamic_pointer_cast<TFTPAction>(test.Action)->Items;
  TPropertyPage& page = test.Show("TFTPScriptFrame");
  TControl& grid = page.Find("grdItems");
  auto press = [&](const char* button) { page.Press(page.Find(button)); };

  test.Host.Choices = {6, 2, 9};  // to delete a file, which the user takes back; a folder up; an upload
  press("actNew");
  EXPECT_TRUE(grid.Rows.empty());
  press("actNew");
  test.Host.Files = {{"/data/report.txt"}};
  test.Host.OnForm = [](TForm& form) {
    TControl& file = form.Find("txtLocal");
    form.Browse(file, file.Browses[0]);
    form.Change(form.Find("chkCompare"), true);
    return true;
  };
  press("actNew");
  EXPECT_THAT(grid.Rows, testing::ElementsAre(testing::ElementsAre("Change Directory Up", "", "1"),
                                              testing::ElementsAre("Upload File", "From : /data/report.txt : To : report.txt", "1")));
  press("actMoveUp");
  TRows rows = grid.Rows;
  rows[1].back() = "";
  page.ChangeRows(grid, rows);
  page.WriteActionData(*test.Action);
  ASSERT_EQ(items.size(), 2);
  EXPECT_TRUE(std::dynamic_pointer_cast<TFTPScriptUploadFile>(items[0])->CompareFileSize && !items[1]->Enabled);

  page.Select(grid, {0});
  press("actDelete");
  EXPECT_EQ(grid.Rows[0][0] + std::to_string(items.size()), "Change Directory Up1");
}

TEST(ScriptPages, EditTheStepsOfTelnet) {
  TPagesTest test("TTelnetClientAction");
  TPropertyPage& page = test.Show("TMwTelnetScrptFrame");
  test.Host.OnForm = [](TForm& form) {
    form.Change(form.Find("txtWaitFor"), "login:");
    form.Change(form.Find("chkFail"), true);
    return true;
  };
  page.Press(page.Find("actNew"));
  EXPECT_EQ(page.Find("grdItems").Rows, (TRows{{"login:", "", "2000", "1"}}));
  EXPECT_TRUE(std::dynamic_pointer_cast<TTelnetClientAction>(test.Action)->Items[0]->FailIfTimedOut);
}

// ---- Mails -----------------------------------------------------------------------------------------------------------------------------

TEST(MailPages, EditListsOfAddresses) {
  TPagesTest test("TEmailAction");
  TMwAddressList& list = *std::dynamic_pointer_cast<TEmailAction>(test.Action)->Recipients;
  for (const char* address : {"a@x", "b@x", "c@x"}) list.Add("", address);
  TPropertyPage& page = test.Show("TRecipientsFrame");
  page.ChangeRows(page.Find("Recipients"), {{"  ", "nobody", "1"}, {"d@x", "Dora", ""}});
  page.WriteActionData(*test.Action);
  ASSERT_EQ(list.GetCount(), 1);
  EXPECT_EQ(list.Item(0)->GetText() + (list.Item(0)->Enabled ? "+" : "-"), "Dora <d@x>-");
  page.Press(page.Find("cmdAdd"));
  EXPECT_EQ(page.Find("Recipients").Rows.back(), (std::vector<std::string>{"", "", "1"}));
  page.Change(page.Find("cboList"), 1);
  EXPECT_TRUE(page.Find("Recipients").Rows.empty());
  page.Change(page.Find("RadioButtonFromVariable"), true);
  page.WriteActionData(*test.Action);
  EXPECT_EQ(test.Get("CopyToSource") + test.Get("RecipientsSource"), "asFromVariableasSpecify");
  page.Change(page.Find("cboList"), 0);
  EXPECT_EQ(page.Find("Recipients").Rows.size(), 1u);
}

TEST(MailPages, CollectAttachments) {
  TPagesTest test("TEmailAction");
  TPropertyPage& page = test.Show("TAttachmentsFrame");
  test.Host.Files = {{"/tmp/a.txt", "/tmp/b c.txt"}};
  page.Press(page.Find("btnBrowse"));
  page.Press(page.Find("btnAdd"));
  page.Change(page.Find("txtAttachments"), page.Find("txtAttachments").Text() + "\n\n  /tmp/d \n");
  page.WriteActionData(*test.Action);
  EXPECT_EQ(test.Get("AttachmentsObject"), "/tmp/a.txt\r\n/tmp/b c.txt\r\n/tmp/d\r\n");
}

TEST(MailPages, BindTheAddressesOfTheSender) {
  TPagesTest test("TEmailAction");
  TPropertyPage& page = test.Show("TEmailWhoFrame");
  page.Change(page.Find("txtFromAddress"), "me@x");
  page.WriteActionData(*test.Action);
  EXPECT_EQ(std::dynamic_pointer_cast<TEmailAction>(test.Action)->From->Address, "me@x");
}

TEST(AwsPages, NameTheRegion) {
  TPagesTest test("TAWSGetSecretAction");
  TPropertyPage& page = test.Show("TAWSGetSecretFrame");
  page.Change(page.Find("cbRegion"), "EU-west-1");
  EXPECT_EQ(page.Find("lblRegion").Caption, "Europe (Ireland)");
  page.WriteActionData(*test.Action);
  EXPECT_EQ(test.Get("Region"), "eu-west-1");
  page.Change(page.Find("cbRegion"), "%REGION%");
  EXPECT_EQ(page.Find("lblRegion").Caption, "%REGION%");
}

}  // namespace
}  // namespace Brantex
