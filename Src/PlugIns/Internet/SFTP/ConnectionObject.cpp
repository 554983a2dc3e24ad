#include "PlugIns/Internet/SFTP/ConnectionObject.h"

#include "Core/Utils/Path.h"
#include "Platform/Text.h"

namespace Brantex {
namespace {

const std::vector<std::string> kLegacyKeyExchanges = {"diffie-hellman-group-exchange-sha256", "diffie-hellman-group16-sha512",
                                                      "diffie-hellman-group18-sha512", "diffie-hellman-group14-sha256"};

std::string WithDelimiter(const std::string& path) {
  if (path.empty() || path.ends_with('/') || path.ends_with('\\')) return path;
  return path + SeparatorOf(path);
}

bool IsDirectory(const TSftpEntry& entry) { return entry.Attributes.Type == TSftpFileType::Directory || entry.LongName.starts_with('d'); }

// As users copy it from other programs: "MD5:aa:bb:...", with or without the colons, or "SHA256:...".
bool IsKey(std::string expected, const TSshFingerprint& key) {
  expected = Text::Trim(expected);
  if (Text::StartsWith(expected, "SHA256:")) return expected.substr(7) == key.Sha256.substr(7);
  if (Text::StartsWith(expected, "MD5:")) expected.erase(0, 4);
  return Text::Same(Text::Replace(expected, ":", ""), key.Md5);
}

// Of many files, the one that fails is named: the server only says what is wrong.
void NameFailing(const std::string& path, const std::function<void()>& request) {
  try {
    request();
  } catch (const ESftpError& e) {
    throw ESftpError(path + " : " + e.Message(), e.Status);
  } catch (const EOSError& e) {
    throw Exception(path + " : " + e.Message());
  }
}

}  // namespace

TSFTPMask::TSFTPMask(const std::string& mask, bool caseSensitive) {
  if (!mask.empty() && mask != "*" && mask != "*.*") FMask.emplace(mask, caseSensitive);
}

std::string ConvertCase(const std::string& name, TSFTPCaseConversion conversion) {
  if (conversion == TSFTPCaseConversion::ccNone) return name;
  return conversion == TSFTPCaseConversion::ccLower ? Text::LowerAll(name) : Text::UpperAll(name);
}

char SeparatorOf(const std::string& path) { return path.find('\\') != path.npos ? '\\' : '/'; }

std::string ExtractRemoteDirectory(const std::string& path) {
  const size_t last = path.find_last_of("/\\");
  return last == path.npos ? "" : path.substr(0, last);
}

std::string ExtractRemoteFileName(const std::string& path) { return path.substr(path.find_last_of("/\\") + 1); }

std::string TSFTPConnectionObject::GetName() const {
  std::lock_guard lock(FNameLock);
  return FName;
}

void TSFTPConnectionObject::SetName(const std::string& name) {
  std::lock_guard lock(FNameLock);
  FName = name;
}

void TSFTPConnectionObject::SetEnableLegacyKeyExchangeAlgorithms(bool value) {
  std::erase_if(FKeyExchanges, [](const std::string& name) {
    return std::find(kLegacyKeyExchanges.begin(), kLegacyKeyExchanges.end(), name) != kLegacyKeyExchanges.end();
  });
  if (value) FKeyExchanges.insert(FKeyExchanges.end(), kLegacyKeyExchanges.begin(), kLegacyKeyExchanges.end());
}

// ---- Connecting ------------------------------------------------------------------------------------------------------------------------

void TSFTPConnectionObject::Connect() {
  Disconnect();
  try {
    Open();
  } catch (...) {
    Disconnect();
    throw;
  }
}

void TSFTPConnectionObject::BeginIdling() {
  if (!FClient) return;
  FIdling = std::jthread([this, period = KeepAlive ? KeepAlivePeriod : 0](const std::stop_token& stop) {
    SetThreadName("SFTP idle");
    TEvent end(TEvent::ManualReset);
    std::stop_callback ending(stop, [&] { end.Set(); });
    FSession->Idle(end.Handle(), period);
  });
}

void TSFTPConnectionObject::Disconnect() {
  EndIdling();
  FClient.reset();
  if (FSession) FSession->Disconnect();
}

void TSFTPConnectionObject::Open() {
  if (!FSession) FSession = TSshSession::Create(FStop.Handle());
  std::unique_ptr<TSshKey> key;
  if (!PrivateKeyFile.empty()) {
    Log("Loading private key file : " + PrivateKeyFile);
    key = TSshSession::ReadKey(TPathUtils::Native(PrivateKeyFile), PrivateKeyPassword);
    Log("Loaded private key file : " + key->Comment());
  }
  TSshSettings settings;
  settings.HostName = HostName;
  settings.Port = Port;
  settings.ConnectTimeout = SocketTimeout;
  settings.KeepAlivePeriod = KeepAlive ? KeepAlivePeriod : 0;
  settings.Compression = DisableCompression ? TSshCompression::None
                         : ForceCompression ? TSshCompression::Required
                                            : TSshCompression::Allowed;
  settings.KeyExchanges = FKeyExchanges;
  if (Verbose) {
    Log("KEX algorithms : " + Text::Join(settings.KeyExchanges, ","));
    for (const char* way : {"Ciphers ctos : ", "Ciphers stoc : "}) Log(way + Text::Join(TSshSettings::Ciphers(), ","));
    Log("HMACs : " + Text::Join(TSshSettings::Hmacs(), ","));
  }
  FSession->Connect(settings, [&](const TSshFingerprint& shown) { return AcceptsKey(shown); });
  FSession->LogIn(UserName, Password, key.get());
  if (!FSession->Banner().empty()) Log(FSession->Banner());
  if (Verbose) {
    const TSshSession::TAlgorithms chosen = FSession->Algorithms();
    Log(FSession->ServerVersion());
    Log("KEX : " + chosen.KeyExchange);
    Log("Cipher ctos : " + chosen.CipherOut);
    Log("Cipher stoc : " + chosen.CipherIn);
    Log("HMAC ctos : " + chosen.HmacOut);
    Log("HMAC stoc : " + chosen.HmacIn);
  }
  Log("Authenticated successfully.", TStatusTag::Success);
  StartSftp();
  Log("Connected", TStatusTag::Success);
}

bool TSFTPConnectionObject::AcceptsKey(const TSshFingerprint& key) {
  FReceivedServerKey = key.Md5;
  Log("Received Server Key: " + key.Md5);
  if (!ExpectedServerKey.empty()) {
    if (!IsKey(ExpectedServerKey, key)) return false;
    Log("Server public key validated: " + key.Md5);
    return true;
  }
  if (AcceptNewServerKey) return true;
  Log("There is no server public key to check the server by. The server shows the key " + key.Md5 +
          ". If this is the right one, enter it as Server Public Key.",
      TStatusTag::Error);
  throw ESshError("The server's key is not known");
}

void TSFTPConnectionObject::StartSftp() {
  Log("Starting SFTP..");
  FSession->StartSubsystem("sftp");
  const uint32_t wanted = uint32_t(ProtocolVersion) + 3;
  if (wanted > 6) throw ESshError("Unknown sftp version");
  FClient.emplace(*FSession, Fallback ? 6 : wanted, Fallback);
  if (!Verbose) return;
  const std::string versions = FClient->Extension("versions"), charset = FClient->Extension("filename-charset");
  if (!versions.empty()) Log("SFTP Versions : " + versions);
  Log("Selected SFTP Protocol version : " + std::to_string(FClient->Version()));
  if (!charset.empty()) Log("Filename charset : " + charset);
}

TSftpClient& TSFTPConnectionObject::Client() {
  if (!FClient) throw ESshError("Not connected");
  return *FClient;
}

void TSFTPConnectionObject::CheckStop() const {
  if (FStop.IsSet()) throw EStopped();
}

// ---- Files -----------------------------------------------------------------------------------------------------------------------------

void TSFTPConnectionObject::UploadFile(const std::string& source, const std::string& destination, bool overwrite) {
  try {
    Client().Upload(source, destination, overwrite);
  } catch (const ESftpError& e) {
    if (overwrite || e.Status != TSftpStatus::FileAlreadyExists) throw;
  }
}

void TSFTPConnectionObject::DownloadFile(const std::string& source, const std::string& destination, bool overwrite) {
  if (!overwrite && std::filesystem::exists(std::filesystem::symlink_status(destination)))
    throw Exception("File exists and overwrite not set");
  TFileReplacement file(destination);
  Client().Download(source, file);
  file.Finish(overwrite);
}

// A name that isn't one would lead out of the folder that it is put behind.
std::vector<TSftpEntry> TSFTPConnectionObject::Entries(const std::string& path) {
  std::vector<TSftpEntry> entries = Client().ReadDirectory(path);
  std::erase_if(entries, [](const TSftpEntry& entry) { return entry.Name == "." || entry.Name == ".."; });
  for (const TSftpEntry& entry : entries) {
    if (entry.Name.empty() || entry.Name.find_first_of(std::string_view("/\0", 2)) != entry.Name.npos) {
      throw ESshError("The server lists something in " + path + " that is no file name");
    }
  }
  return entries;
}

// A link that leads to a folder or to nothing has no content.
bool TSFTPConnectionObject::HasContent(const TSftpEntry& entry, const std::string& path) {
  if (entry.Attributes.Type != TSftpFileType::SymLink) return true;
  try {
    return Client().Stat(path).Type != TSftpFileType::Directory;
  } catch (const ESftpError& e) {
    if (e.Status == TSftpStatus::NoSuchFile) return false;
    throw;
  }
}

void TSFTPConnectionObject::DownloadFiles(const std::string& remotePath, const std::string& localPath, const TSelection& files,
                                          bool overwrite, TSFTPCaseConversion conversion) {
  const TSFTPMask mask(files.Mask, files.CaseSensitive);
  const char separator = SeparatorOf(remotePath);
  std::function<void(const std::string&, const std::filesystem::path&)> download = [&](const std::string& remote,
                                                                                       const std::filesystem::path& local) {
    ForceDirectories(local.string());
    for (const TSftpEntry& entry : Entries(remote)) {
      CheckStop();
      const std::string source = remote + entry.Name;
      const std::filesystem::path target = local / ConvertCase(entry.Name, conversion);
      if (IsDirectory(entry)) {
        if (files.Recursive) download(source + separator, target);
        continue;
      }
      if (!mask.Has(entry.Name) || (!overwrite && std::filesystem::exists(std::filesystem::symlink_status(target)))) continue;
      NameFailing(source, [&] {
        if (!HasContent(entry, source)) return Log("Skipped a link that leads to no file : " + source, TStatusTag::Warning);
        DownloadFile(source, target.string(), overwrite);
        Log("Downloaded : " + source);
      });
    }
  };
  download(WithDelimiter(remotePath), TPathUtils::Native(localPath));
}

void TSFTPConnectionObject::RemoveRemoteFile(const std::string& fileName, bool failIfNotFound) {
  try {
    Client().RemoveFile(fileName);
  } catch (const ESftpError& e) {
    if (failIfNotFound || e.Status != TSftpStatus::NoSuchFile) throw;
  }
}

void TSFTPConnectionObject::RemoveRemoteFiles(const std::string& remotePath, const TSelection& files) {
  const TSFTPMask mask(files.Mask, files.CaseSensitive);
  const char separator = SeparatorOf(remotePath);
  std::function<void(const std::string&)> remove = [&](const std::string& folder) {
    for (const TSftpEntry& entry : Entries(folder)) {
      CheckStop();
      const std::string path = folder + entry.Name;
      if (IsDirectory(entry)) {
        if (files.Recursive) remove(path + separator);
      } else if (mask.Has(entry.Name)) {
        NameFailing(path, [&] { Client().RemoveFile(path); });
        Log("Removed : " + (separator == '\\' ? Text::Replace(path, "/", "\\") : path));
      }
    }
  };
  remove(WithDelimiter(remotePath));
}

void TSFTPConnectionObject::CreateSymLink(const std::string& linkPath, const std::string& targetPath, bool failIfExists) {
  try {
    Client().CreateSymLink(linkPath, targetPath);
  } catch (const ESftpError& e) {
    if (!failIfExists && e.Status == TSftpStatus::FileAlreadyExists) return;
    throw Exception("Symlink creation failed, possibly already exists");
  }
}

// ---- Directories -----------------------------------------------------------------------------------------------------------------------

void TSFTPConnectionObject::EnsureRemoteDir(const std::string& path, char separator, TCreatedDirectories* created) {
  if (created && created->contains(path)) return;
  std::string prefix;
  for (const std::string& part : Text::Split(separator == '\\' ? Text::Replace(path, "\\", "/") : path, '/')) {
    if (part.empty()) {
      if (prefix.empty()) prefix = separator;
      continue;
    }
    if (!prefix.empty() && prefix.back() != separator) prefix += separator;
    prefix += part;
    if (created && !created->insert(prefix).second) continue;
    try {
      Client().MakeDirectory(prefix, {});
    } catch (const ESftpError&) {  // it is there, or what needs it will say why it is not
    }
  }
  if (created) created->insert(path);
}

void TSFTPConnectionObject::CreateDirectory(const std::string& path, bool failIfExists, std::optional<uint32_t> permissions) {
  try {
    Client().MakeDirectory(path, permissions);
  } catch (const ESftpError& e) {
    if (!failIfExists && e.Status == TSftpStatus::FileAlreadyExists) return;
    throw Exception("Create Directory failed : " + e.Message());
  }
}

void TSFTPConnectionObject::RemoveDirectory(const std::string& path, bool failIfNotEmpty) {
  if (failIfNotEmpty) return Client().RemoveDirectory(path);
  const char separator = SeparatorOf(path);
  const bool hasDelimiter = path.size() > 1 && (path.ends_with('/') || path.ends_with(separator));
  const std::string folder = path.substr(0, path.size() - hasDelimiter);
  if (Client().LStat(folder).Type == TSftpFileType::SymLink) return Client().RemoveFile(folder);  // what it leads to stays
  PurgeRemoteDirectory(folder, separator);
}

void TSFTPConnectionObject::PurgeRemoteDirectory(const std::string& path, char separator) {
  for (const TSftpEntry& entry : Entries(path)) {
    CheckStop();
    const std::string inside = path + separator + entry.Name;
    IsDirectory(entry) ? PurgeRemoteDirectory(inside, separator) : NameFailing(inside, [&] { Client().RemoveFile(inside); });
  }
  NameFailing(path, [&] { Client().RemoveDirectory(path); });
}

bool TSFTPConnectionObject::DirectoryExists(const std::string& path) {
  try {
    return RetrieveAttributes(path), true;
  } catch (const ESftpError&) {
    return false;
  }
}

void TSFTPConnectionObject::ListRemoteDirectory(const std::string& path, const TSelection& files, const TListing& listing,
                                                std::vector<std::string>& list) {
  const TSFTPMask mask(files.Mask, files.CaseSensitive);
  const char separator = SeparatorOf(path);
  std::function<void(const std::string&)> add = [&](const std::string& folder) {
    for (const TSftpEntry& entry : Entries(folder)) {
      CheckStop();
      std::string text = listing.LongFileNames ? entry.LongName : folder + entry.Name;
      const bool isDirectory = IsDirectory(entry);
      if (isDirectory) text += separator;
      if (separator == '\\') text = Text::Replace(text, "/", "\\");
      if (!isDirectory) {
        if (listing.IncludeFiles && (mask.Has(entry.Name) || mask.Has(text))) list.push_back(text);
      } else if (listing.IncludeDirectories) {
        list.push_back(text);
        if (files.Recursive) add(folder + entry.Name + separator);
      }
    }
  };
  add(WithDelimiter(path));
}

}  // namespace Brantex
