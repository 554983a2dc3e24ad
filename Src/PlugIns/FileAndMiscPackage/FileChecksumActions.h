#pragma once
#include "Core/Actions/Helpers.h"

namespace Brantex {

std::string GetFileMD5(TMwAction& action, const std::string& path);  // in upper case; raises "Hash of file ... failed"

// Logs the checksum of a file, keeps it in a variable and compares it with that of another file or with a given one.
class TFileChecksumAction : public TMwAction {
 public:
  CORVANE_CLASS(TFileChecksumAction)
  bool Execute() override;
  bool Validate(TMwActionValidationError& error) override;
  std::string GetFormattedDescription() override;
  void GetPropertyAlias(TStrings& list) override;
  void GetPropertyHelp(TStrings& list) override;

  TFileName FileName;
  TVariableName MwVariable;
  bool FailIfDiffToFile = false;
  TFileName CompareToFile;
  bool FailIfDiffToValue = false;
  std::string CompareToValue;

 protected:
  virtual std::string Kind() const = 0;      // "CRC", "MD5"
  virtual std::string LongKind() const = 0;  // "CRC32", "MD5"
  virtual std::string GetChecksum(const std::string& path,
                                  const std::string& which) = 0;  // raises what is to be logged; `which` is "" or " for file 2"
  virtual bool IsSame(const std::string& one, const std::string& two) const = 0;

 private:
  bool TryGetChecksum(const std::string& propertyName, const TFileName& value, const std::string& which, std::string& file,
                      std::string& checksum);
  bool CompareFile(const std::string& checksum);
  bool CompareValue(const std::string& checksum);
};

class TMwFileCRCAction : public TFileChecksumAction {
 public:
  CORVANE_CLASS(TMwFileCRCAction)

  bool UseDecimal = false;

 protected:
  std::string Kind() const override { return "CRC"; }
  std::string LongKind() const override { return "CRC32"; }
  std::string GetChecksum(const std::string& path, const std::string& which) override;
  bool IsSame(const std::string& one, const std::string& two) const override { return one == two; }
};

class TMwFileMD5Action : public TFileChecksumAction {
 public:
  CORVANE_CLASS(TMwFileMD5Action)

 protected:
  std::string Kind() const override { return "MD5"; }
  std::string LongKind() const override { return "MD5"; }
  std::string GetChecksum(const std::string& path, const std::string& which) override { return GetFileMD5(*this, path); }
  bool IsSame(const std::string& one, const std::string& two) const override { return Text::Same(one, two); }
};

}  // namespace Brantex
