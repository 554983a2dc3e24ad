#include "Core/Libraries/HttpClient/Response.h"

#include "Core/Libraries/HttpClient/Utils.h"
#include "Core/Libraries/URI.h"

using namespace Brantex;

TEST(HttpResponse, HeadersSayWhatTheBodyIs) {
  THttpResponse response;
  response.SetHeaders("Content-Type: application/json\r\nX-A: 1\r\nX-A: 2\r\nGET / HTTP/1.1: x\r\nno header\r\n\r\n");
  EXPECT_EQ(response.GetHeaders().Lines(), (std::vector<std::string>{"Content-Type=application/json", "X-A=1", "X-A=2"}));
  response.WriteBuffer("{\xff}");
  EXPECT_EQ(response.GetResponse(), "{\uFFFD}");
  response.SetHeaders("content-disposition: attachment; filename=report.pdf");
  EXPECT_FALSE(response.GetIsStringResponse());
  EXPECT_EQ(response.GetResponse(), "");
  EXPECT_EQ(response.GetFileName(), "report.pdf");
  response.SetStatusCode(404);
  EXPECT_EQ(response.GetErrorMessage(), "Not Found");
}

TEST(HttpResponse, AServersFileNameStaysInTheFolder) {
  const std::pair<const char*, const char*> cases[] = {
      {"attachment; filename=report.pdf", "report.pdf"},
      {"attachment; filename=my report.pdf ; size=3", "my report.pdf"},
      {"attachment; filename*=UTF-8''%C3%BC%20+.txt", "ü +.txt"},
      {"attachment; size=3 ;FileName=\"my \"\"new\"\"; report.pdf\"", "my \"new\"; report.pdf"},
      {"attachment; filename=\"../../etc/passwd\"", "passwd"},
      {"attachment; filename=C:\\dir\\a.txt", "a.txt"},
      {"attachment; filename=.bashrc", "bashrc"},
      {"attachment; filename=/tmp/..", ""},
      {"attachment; filename=dir/", ""},
      {"inline", ""},
  };
  for (auto& [header, name] : cases) {
    TTempDir dir;
    THttpResponse response;
    response.SetHeaders(std::string("Content-Disposition: ") + header);
    response.WriteBuffer("body");
    if (!*name) {
      EXPECT_THROW(response.SaveTo(dir / "in/here"), EArgumentException) << header;
    } else {
      response.SaveTo(dir / "in/here");
      EXPECT_EQ(ReadAll(dir / "in/here/" + name), "body") << header;
    }
  }
}

TEST(HttpResponse, AFileIsReplacedOnlyByAWholeBody) {
  TTempDir dir;
  std::string file = dir / "new/body";
  {
    THttpResponse response(file, 10);
    response.SetStatusCode(200);
    response.WriteBuffer("first");
    response.FinalizeContent();
    EXPECT_EQ(response.GetFileName(), file);
  }
  EXPECT_EQ(ReadAll(file), "first");
  {
    THttpResponse response(file, 10);
    response.WriteBuffer("123456");
    EXPECT_THROW(response.WriteBuffer("123456"), EHttpClientException);
  }
  EXPECT_EQ(ReadAll(file), "first");
}
