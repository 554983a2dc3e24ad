#pragma once
#include <chrono>
#include <functional>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "Platform/TlsSocket.h"

namespace Brantex {

struct TFtpReply {
  int Code = 0;
  std::vector<std::string> Lines;  // as the server sent them, codes included
  std::string Text() const;        // of the last line, without its code
  std::string Words() const;       // of all lines
  bool IsNoFolder() const;         // it says that something is none
};

// A command that the server refused. The connection stays as it was.
struct EFtpReply : Exception {
  explicit EFtpReply(const TFtpReply& reply, const std::string& about = {});  // what the server may not have named
  TFtpReply Reply;
};

enum class TFtpProxyType { None, UserSite, Site, Open, UserPass, Transparent };

struct TFtpSettings {
  std::string Host, UserName, Password;
  int Port = 21;
  TFtpProxyType ProxyType = TFtpProxyType::None;
  std::string ProxyHost, ProxyUserName, ProxyPassword;
  int ProxyPort = 21;
  bool UseHostCommand = false;  // names the host before the login, for servers that have several
  enum { NoTls, ImplicitTls, ExplicitTls } Tls = NoTls;
  TTlsSettings TlsSettings;  // up to TLS 1.2: there a data connection takes up the session of the first one, which servers ask for
  bool EncryptData = true;
  bool Passive = true;
  bool Extended = false;  // EPSV and EPRT; always with IPv6
  bool Ascii = false;     // texts change their line ends on the way
  bool KeepAlive = false;
  int ConnectTimeout = 0;      // in milliseconds, for each wait until the login is done; 0: two minutes
  int BreakOffTimeout = 1000;  // likewise, for a server that is told to break off a transfer
};

struct TFtpEntry {
  enum TKind { File, Folder, Link, Other };
  std::string Name;
  TKind Kind = Other;
  std::optional<int64_t> Size;
  std::optional<int64_t> Modified;  // seconds since 1970, UTC
  int Precision = 1;                // of that time, in seconds
};

// Of a transfer, whatever came of it: whether the server took it on, whether every byte went, and whether the data ended without a word, as with
// some servers each does over TLS.
struct TFtpTransferState {
  bool HasBegun = false, SentAll = false, WasCut = false;
};

// One login at an FTP server. A refused command costs neither the login nor the folder. Used by one thread; every wait ends when the stop
// handle becomes readable, with EStopped: then a transfer is broken off in such a way that the connection can go on, where the server
// allows it.
class TFtpClient {
 public:
  struct TEvents {
    std::function<void(const std::string& line)> OnSent;  // without passwords
    std::function<void(const std::string& line)> OnReceived;
    std::function<void(int64_t count)> OnWork;  // bytes of the running transfer, those of an earlier part included
  };
  TFtpClient(TFtpSettings settings, TEvents events, int stopHandle);
  ~TFtpClient();

  void Connect();  // and log in
  void Disconnect();
  bool IsConnected();  // false also when the server has closed the connection meanwhile
  const TFtpSettings& Settings() const { return FSettings; }

  // Any command. A line break in it is refused, since what follows would be a command of its own.
  TFtpReply Send(const std::string& command);
  TFtpReply SendToTheEnd(const std::string& command);       // the final answer; data that it announces isn't taken
  TFtpReply Require(const std::string& command, int code);  // a code, or with 2 or 3 all that begin so; raises EFtpReply
  bool Has(std::string_view feature) const { return FFeatures.contains(std::string(feature)); }

  std::string CurrentFolder();
  void ChangeFolder(const std::string& path);
  void Conclude(const std::function<void(TFtpClient& client)>& work);  // after a stop too, if the server answers soon
  void ChangeUp() { Require("CDUP", 2); }
  void MakeFolder(const std::string& path) { Require("MKD " + path, 2); }
  void RemoveFolder(const std::string& path) { Require("RMD " + path, 2); }
  void RemoveFolderOrLink(const std::string& path);  // of what a list has called a folder
  void DeleteFile(const std::string& path) { Require("DELE " + path, 2); }
  void Rename(const std::string& from, const std::string& to);
  std::optional<int64_t> SizeOf(const std::string& path);           // nothing when the server names none
  std::optional<int64_t> ModifiedTime(const std::string& path);     // likewise
  std::optional<TFtpEntry::TKind> KindOf(const std::string& path);  // nothing when the server can't tell, Other when it doesn't want to
  std::optional<TFtpEntry> FactsOf(const std::string& path);        // what the list of its folder says of it; nothing without MLST
  bool CanSetModifiedTime() const { return Has("MFMT") || Has("MDTM"); }
  void SetModifiedTime(const std::string& path, int64_t time);
  uint32_t ChecksumOf(const std::string& path);  // CRC32

  // The current folder, links as links, without "." and "..". Raises when it can't be read or has names that aren't those of the files, and when
  // files are left out, unless somebody asks whether it is whole: what isn't listed may be there.
  std::vector<TFtpEntry> List(bool* isWhole = nullptr, bool withDeadLinks = false);  // some servers show them only when asked twice
  bool Shows(std::string_view name) const;                           // whether the last list would have it, if it were there
  bool WasListCut() const { return FWasListCut; }                    // the last one ended without a word of TLS
  bool ShowsHidden() const { return Has("MLST") || FShowsHidden; }   // those that begin with a dot
  std::string ListText(const std::string& specifier, bool details);  // in the server's own words

  using TSource = std::function<size_t(char* buffer, size_t size)>;  // 0 at the end
  using TTarget = std::function<void(std::string_view bytes)>;
  // Writes from a position on; the server keeps what lies before it.
  void Upload(const TSource& source, const std::string& path, int64_t from = 0, TFtpTransferState* state = nullptr);
  void Download(const std::string& path, const TTarget& target, int64_t from = 0);

 private:
  class TDataConnection;
  void LogIn();
  void StartTls();
  void LearnFeatures();
  void SendLine(const std::string& command);
  TFtpReply ReadReply();
  TFtpReply ReadLines();
  std::string ReadLine();
  template <class F>
  TFtpReply Transfer(const std::string& command, int64_t from, bool ascii, const F& exchange, TFtpTransferState& state);
  void BreakOff(TSocket& data);
  std::vector<TFtpEntry> ListFacts(bool* isWhole);
  std::vector<TFtpEntry> ListLines(bool* isWhole);
  std::string Receive(const std::string& command, TFtpReply* end = nullptr);
  std::vector<std::string> ReceiveList(const std::string& command, bool* isWhole);

  const TFtpSettings FSettings;
  const TEvents FEvents;
  const int FStopHandle;
  TSocket FControl;
  std::string FReceived;  // and not yet read as a line
  std::set<std::string, std::less<>> FFeatures;
  bool FShowsHidden = false, FWasListCut = false;
  std::optional<bool> FIsAscii;  // the type that the server has been told
  std::set<std::string, std::less<>>
      FCompleteLists;  // the commands whose lists hold the folder itself, so that even that of an empty one isn't empty
};

// Lines of a LIST as Unix and Windows servers write them; `now` says which year a date without one means.
std::optional<TFtpEntry> ParseFtpListLine(const std::string& line, int64_t now);

}  // namespace Brantex
