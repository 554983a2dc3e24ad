#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "Core/Utils/IniFile.h"
#include "Platform/DateTime.h"

namespace Brantex {

// Which of the two files of settings: the user's own or the one that all users of the machine share.
enum class TMwOptionType { ktUser, ktMachine };
CORVANE_ENUM(TMwOptionType, "ktUser", "ktMachine")

class TOptionsImage;

// Reads and writes settings, one section at a time. The process reads each of the two files once; all stores of a kind then work on that image, and
// Commit puts what this process changed into the file, beside what others wrote there meanwhile. A file that can't be read is told to the host and
// counts as empty. For the host's thread.
class TMwOptionsStore {
 public:
  explicit TMwOptionsStore(TMwOptionType type);
  ~TMwOptionsStore();  // commits what was written; a failure is lost then
  TMwOptionsStore(const TMwOptionsStore&) = delete;
  TMwOptionsStore& operator=(const TMwOptionsStore&) = delete;

  // Everything that reads or writes values needs a section and raises without one.
  void SetKey(std::string_view name, bool erase);
  void PushKey(std::string_view name, bool erase);  // the section "current_name", until PopKey
  void PopKey();
  bool HasKey(std::string_view name) const;
  TMwOptionType GetOptionType() const { return FType; }
  const std::string& GetFilename() const;
  void Change(const std::function<void()>& change);  // when it raises, nothing of it stays
  void Commit();                                     // raises when the file can't be written; it then stays as it was

  // A missing value, or one of another kind, gives the default.
  std::string ReadString(std::string_view name, std::string_view missing) const;
  int ReadInteger(std::string_view name, int missing) const;
  bool ReadBool(std::string_view name, bool missing) const;
  double ReadFloat(std::string_view name, double missing) const;
  TDateTime ReadDateTime(std::string_view name, TDateTime missing) const;
  TDateTime ReadDate(std::string_view name, TDateTime missing) const;
  TDateTime ReadTime(std::string_view name, TDateTime missing) const;
  bool ValueExists(std::string_view name) const;
  std::vector<std::string> ReadCurrentSectionNames() const;
  std::vector<std::string> GetSectionNames() const;

  // An empty name writes nothing.
  void WriteString(std::string_view name, std::string_view value);
  // For a value that was not changed here: one that another process has put into the file meanwhile stays.
  void WriteUnchanged(std::string_view name, std::string_view value);
  void Delete(std::string_view name);
  void WriteInteger(std::string_view name, int value);
  void WriteBool(std::string_view name, bool value);
  void WriteFloat(std::string_view name, double value);
  void WriteDateTime(std::string_view name, TDateTime value);
  void WriteDate(std::string_view name, TDateTime value);
  void WriteTime(std::string_view name, TDateTime value);

  // Forgets the images, so that the next store reads the files again.
  static void CloseFiles();

 private:
  const std::string& Section() const;
  std::optional<std::string> Find(std::string_view name) const;
  void Write(std::string_view name, std::string_view value, bool isChange);

  TMwOptionType FType;
  std::shared_ptr<TOptionsImage> FImage;
  std::string FSection;
  std::vector<std::string> FOuterSections;
  bool FModified = false;
};

}  // namespace Brantex
