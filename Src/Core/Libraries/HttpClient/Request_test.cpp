/*
 * Checks the target, body and headers that a request works out, and the media types behind its
 * file parts. The requests are made by a client but not sent, so the hosts needn't exist.
 */
#include "Core/Libraries/HttpClient/HttpClient.h"
#include "Core/Libraries/HttpClient/MimeTypes.h"
#include "Platform/Text.h"

using namespace Brantex;

TEST(HttpRequest, ResourcesAreJoinedToTheClientsAddress) {
  IHttpClient client = THttpClientFactory::CreateClient("http://host:81/msi/token");
  // An empty resource or a mere query keeps the client's path, while any other path replaces it
  // from the root. The last cases hold that a query keeps its escapes, repeated names and empty
  // values as written.
  const std::pair<const char*, const char*> cases[] = {
      {"", "/msi/token"},
      {"items/x", "/items/x"},
      {"/items/x", "/items/x"},
      {"?version=1&resource=https://vault/", "/msi/token?version=1&resource=https://vault/"},
      {"/a?b=x%20y+z&empty=&b=last%2B", "/a?b=x%20y+z&empty=&b=last%2B"},
      {"/x?list&a=", "/x?list&a="},
  };
  for (auto& [resource, target] : cases) EXPECT_EQ(client->CreateRequest(resource)->GetTarget(), target) << resource;
  EXPECT_THROW(THttpClientFactory::CreateClient("not a uri"), EArgumentOutOfRangeException);
}

TEST(HttpRequest, ParametersTravelInTheUrlOrAsTheBody) {
  IHttpClient client = THttpClientFactory::CreateClient("http://host");
  // The segment is set as "id" and the address says "{ID}", which covers the replacement without
  // regard to case.
  auto request = client->CreateRequest("/items/{ID}?a=1")->WithParameter("b", "x y&\u00e9")->AddUrlSegment("id", "7");
  EXPECT_EQ(request->GetTarget(), "/items/7?a=1&b=x+y%26%C3%A9");
  EXPECT_EQ(request->GetBody(), "");

  // Changing the method is enough to move the same parameters from the URL to the body. "{ID}"
  // then stays, as segments are filled in for a GET only.
  request->HttpMethod = THttpMethod::POST;
  EXPECT_EQ(request->GetBody(), "a=1&b=x+y%26%C3%A9");
  EXPECT_EQ(request->GetTarget(), "/items/{ID}");
  EXPECT_EQ(request->GetHeaders().GetValue("content-type"), "application/x-www-form-urlencoded");
  EXPECT_EQ(request->GetCharSet(), "utf-8");

  // The new body takes the place of the one already built. The empty value for "B" removes the "b"
  // set above, so only the address's own parameter is left.
  request->WithBody("\u00e9", TEncoding::ANSI)->WithParameter("B", "");
  EXPECT_EQ(request->GetBody(), "\xe9");
  EXPECT_EQ(request->GetTarget(), "/items/{ID}?a=1") << "a body of its own leaves the parameters no other place";
}

TEST(HttpRequest, FilesAndFieldsMakeAMultipartBody) {
  TTempDir dir;
  // The quotes and the line break in the name must come out escaped, and the capitals in .TXT must
  // still give text/plain.
  WriteAll(dir / "a \"b\"\n.TXT", "hi");
  auto request = THttpClientFactory::CreateClient("http://host")->CreateRequest("/")->WithParameter("a", "1");
  request->WithFile(dir / "a \"b\"\n.TXT", "f")->WithFile(dir / "a \"b\"\n.TXT", "g", "x/y");
  request->HttpMethod = THttpMethod::POST;
  // GetBody has to run first, since building the body is what sets the header.
  std::string type = request->GetBody().empty() ? "" : request->GetHeaders().GetValue("Content-Type");
  ASSERT_TRUE(type.starts_with("multipart/form-data; boundary=-----------"));
  std::string boundary = type.substr(type.find('=') + 1);
  EXPECT_EQ(boundary.size(), 54u);
  // The boundary is random, so it is replaced by "B" before the comparison.
  EXPECT_EQ(Text::Replace(request->GetBody(), boundary, "B"),
            "--B\r\nContent-Disposition: form-data; name=\"a\"\r\n\r\n1\r\n"
            "--B\r\nContent-Disposition: form-data; name=\"f\"; filename=\"a %22b%22%0A.TXT\"\r\nContent-Type: text/plain\r\n\r\nhi\r\n"
            "--B\r\nContent-Disposition: form-data; name=\"g\"; filename=\"a %22b%22%0A.TXT\"\r\nContent-Type: x/y\r\n\r\nhi\r\n"
            "--B--\r\n");

  auto missing = THttpClientFactory::CreateClient("http://host")->CreateRequest("/")->WithFile(dir / "none");
  missing->HttpMethod = THttpMethod::PUT;
  // The missing file shows here and not in WithFile. The method is PUT because a GET returns an
  // empty body without building one.
  EXPECT_THROW(missing->GetBody(), EArgumentException);
  EXPECT_EQ(MimeTypeOf("x.d/data"), "application/octet-stream");
}

TEST(MimeTypes, AMachineNeedNotListThem) {
  // No file of that name is expected, so the built-in tables alone must answer.
  const TMimeTypes types("no such file");
  const std::pair<const char*, const char*> cases[] = {{"Report.HTML", "text/html"},   {"a.jpg", "image/jpeg"},
                                                       {"a.json", "application/json"}, {"a.zip", "application/zip"},
                                                       {"a.txt", "text/plain"},        {"a.qqq", "application/octet-stream"}};
  for (const auto& [name, type] : cases) EXPECT_EQ(types.Of(name), type);
}
