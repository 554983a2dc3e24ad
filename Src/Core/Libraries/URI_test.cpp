#include "Core/Libraries/URI.h"

#include "Platform/Text.h"

using namespace Brantex;

namespace {

// scheme|user|password|host|port|path|query|fragment, or the message of the failure.
std::string Parts(std::string_view text) {
  try {
    IUri uri = TUriFactory::Parse(text);
    std::string server = Text::Join({uri->GetScheme(), uri->GetUsername(), uri->GetPassword(), uri->GetHost()}, "|");
    return Text::Join({server, std::to_string(uri->GetPort()), uri->GetPath(), uri->GetQueryString(), uri->GetFragment()}, "|");
  } catch (const Exception& e) {
    return e.Message();
  }
}

}  // namespace

TEST(URI, FallsIntoItsParts) {
  const std::pair<const char*, const char*> cases[] = {
      {"https://host:8443/a/b?x=1&y=2#top", "https|||host|8443|a/b|x=1&y=2|top"},
      {"http://host", "http|||host|80|||"},
      {"http://host?x=1", "http|||host|80||x=1|"},
      {"http://host/?token=abc==&&flag", "http|||host|80||token=abc==&flag|"},
      {"HTTP://host", "HTTP|||host|-1|||"},
      {"http://me:secret@host/", "http|me|secret|host|80|||"},
      {"http://me:sec:ret@host", "http|me:sec:ret||host|80|||"},
      {"http://me:sec@ret@host", "http|me|sec@ret|host|80|||"},
      {"http://[::1]:8080/p", "http|||[::1]|8080|p||"},
      {"ftp://host:2121/x", "ftp|||host|2121|x||"},
      {"mailto:x@y", "mailto||||-1|x@y||"},
      {"localhost:8080", "localhost||||-1|8080||"},
      {"C:\\dir\\a.txt", "file||||-1|C:/dir/a.txt||"},
      {"\\\\srv\\share\\a", "file|||srv|-1|share/a||"},
      {"", "Empty uri string"},
      {"/path", "Uri must start with alpha character [a..z,A..Z]"},
      {"localhost", "Invalid Uri : localhost"},
      {"path/to", "Non scheme characters found in scheme."},
      {"http://[::1/p", "Missing closing ] for ipv6 address"},
      {"http://host:abc/", "Invalid url, found : but no port"},
      {"http://bank:80.example/", "Invalid url, found : but no port"},
      {"http://::1/", "Invalid url, found : but no port"},
      {"http://:80/", "No host segment found"},
  };
  for (auto& [text, parts] : cases) EXPECT_EQ(Parts(text), parts) << text;
}

TEST(URI, IsWrittenBack) {
  struct {
    const char *Text, *Absolute, *Base, *LocalPath;
  } cases[] = {
      {"https://me:pw@host:8443/a?x=1&y=#top", "https://me:pw@host:8443/a?x=1&y=#top", "https://host:8443", "/a"},
      {"HTTP://host:8200/a", "http://host:8200/a", "HTTP://host:8200", "/a"},
      {"HTTP://host", "http://host", "HTTP://host", "/"},
      {"http://host:80/", "http://host", "http://host", "/"},
      {"ftp://host:2121/x", "ftp://host/x", "ftp://host", "/x"},
      {"mailto:x@y", "mailto:x@y", "mailto://", "/x@y"},
      {"C:\\dir\\a.txt", "file:///C:/dir/a.txt", "file://", "C:\\dir\\a.txt"},
      {"\\\\srv\\share\\a", "file://srv/share/a", "file://srv", "\\\\srv\\share\\a"},
      {"file:///home/x", "file:///home/x", "file://", "/home/x"},
  };
  for (auto& c : cases) {
    IUri uri = TUriFactory::Parse(c.Text);
    EXPECT_EQ(uri->GetAbsoluteUri(), c.Absolute) << c.Text;
    EXPECT_EQ(uri->GetBaseUriString(), c.Base) << c.Text;
    EXPECT_EQ(uri->GetLocalPath(), c.LocalPath) << c.Text;
  }
}

TEST(URI, PartsAreReplacedOrStay) {
  IUri uri = TUriFactory::TryParse("  http://me@host/a?x=1  ");
  ASSERT_TRUE(uri);
  uri->SetBaseUriString("https://other:444/ignored");
  EXPECT_EQ(uri->ToString(), "https://me@other:444/a?x=1");
  uri->SetPathAndQuery("b/c?y=2#z");
  EXPECT_EQ(uri->ToString(), "https://me@other:444/b/c?y=2#z");
  EXPECT_THROW(uri->SetBaseUriString("other"), EArgumentOutOfRangeException);
  EXPECT_EQ(uri->ToString(), "https://me@other:444/b/c?y=2#z");
}
