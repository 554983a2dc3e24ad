#include "PlugIns/Internet/SFTP/FileAttributesAction.h"

namespace Brantex {
namespace {

using TValue = std::optional<TVariant>;  // none: the server didn't tell it

template <class T>
TValue ValueOf(const std::optional<T>& value) {
  if (!value) return {};
  if constexpr (std::is_same_v<T, std::string>) return TVariant(*value);
  else return TVariant(int64_t(*value));
}

TValue TimeOf(const std::optional<int64_t>& time) {
  if (!time) return {};
  return TVariant(FromUnixTime(double(*time)));
}

template <uint32_t Bit>
TValue HasPermission(const TSftpAttributes& a) {
  if (!a.Permissions) return {};
  return TVariant((*a.Permissions & Bit) != 0);
}

using TReader = TValue (*)(const TSftpAttributes&);

const std::map<std::string, TReader>& Readers() {
  using TA = const TSftpAttributes&;
  static const std::map<std::string, TReader> readers = {{"allocation size", [](TA a) { return ValueOf(a.AllocationSize); }},
                                                         {"creation time", [](TA a) { return TimeOf(a.CreateTime); }},
                                                         {"file type", [](TA a) { return TValue(int(a.Type)); }},
                                                         {"group execute", HasPermission<0010>},
                                                         {"group id", [](TA a) { return ValueOf(a.GroupId); }},
                                                         {"group name", [](TA a) { return ValueOf(a.Group); }},
                                                         {"group read", HasPermission<0040>},
                                                         {"group write", HasPermission<0020>},
                                                         {"is directory", [](TA a) { return TValue(a.Type == TSftpFileType::Directory); }},
                                                         {"last access time", [](TA a) { return TimeOf(a.AccessTime); }},
                                                         {"last attribute change time", [](TA a) { return TimeOf(a.ChangeTime); }},
                                                         {"last modified time", [](TA a) { return TimeOf(a.ModifyTime); }},
                                                         {"link count", [](TA a) { return ValueOf(a.LinkCount); }},
                                                         {"mime type", [](TA a) { return ValueOf(a.MimeType); }},
                                                         {"other execute", HasPermission<0001>},
                                                         {"other read", HasPermission<0004>},
                                                         {"other write", HasPermission<0002>},
                                                         {"owner id", [](TA a) { return ValueOf(a.OwnerId); }},
                                                         {"owner name", [](TA a) { return ValueOf(a.Owner); }},
                                                         {"size", [](TA a) { return ValueOf(a.Size); }},
                                                         {"sticky bit", HasPermission<01000>},
                                                         {"text hint", [](TA a) { return ValueOf(a.TextHint); }},
                                                         {"untranslated name", [](TA a) { return ValueOf(a.UntranslatedName); }},
                                                         {"user execute", HasPermission<0100>},
                                                         {"user id", [](TA a) { return ValueOf(a.OwnerId); }},
                                                         {"user read", HasPermission<0400>},
                                                         {"user write", HasPermission<0200>}};
  return readers;
}

}  // namespace

bool TSFTPFileAttributesAction::DoSFTPOperation(TSFTPConnectionObject& connection) {
  std::string file;
  if (!Expand("RemoteFile", RemoteFile, file)) return false;
  bool result = true;
  const bool isDone = Attempt(file + " : ", [&] {
    const TSftpAttributes attributes = connection.RetrieveAttributes(file);
    for (int i = 0; i < AttributeVariablePairs->Count(); ++i) {
      const std::string name = Text::Lower(Text::Trim(AttributeVariablePairs->GetName(i))),
                        variable(Text::Trim(AttributeVariablePairs->GetValueFromIndex(i)));
      if (variable.empty()) continue;
      if (!Readers().contains(name)) throw Exception("Error in _StrToAttr for : " + name + " : There is no such attribute");
      result = result && Apply(attributes, name, variable);
    }
  });
  return isDone && result;
}

bool TSFTPFileAttributesAction::Apply(const TSftpAttributes& attributes, const std::string& name, const std::string& variable) {
  if (!IsVariableDefined(variable)) {
    SendMessage("Variable [" + variable + "] not defined", FailOnVariableSetErrors ? TStatusTag::Error : TStatusTag::Warning);
    return !FailOnVariableSetErrors;
  }
  const TValue value = Readers().at(name)(attributes);
  if (!value) {
    SendMessage("Attribute [" + name + "] is not available", FailOnAttributeGetErrors ? TStatusTag::Error : TStatusTag::Information);
    return !FailOnAttributeGetErrors;
  }
  Store(variable, *value);
  LogInfo("Variable [" + variable + "] set to attribute [" + (name == "last access time" ? "AccessTime" : name) + "] : " + value->ToText());
  return true;
}

void TSFTPFileAttributesAction::GetHiddenProperties(TStrings& list) {
  TSFTPStepAction::GetHiddenProperties(list);
  list.Add("AttributeVariablePairs");
}

void TSFTPFileAttributesAction::RenameVariableReference(const TStrings& renames) {
  for (int i = 0; i < AttributeVariablePairs->Count(); ++i) {
    const int index = renames.IndexOfName(AttributeVariablePairs->GetValueFromIndex(i));
    if (index >= 0) AttributeVariablePairs->SetValueFromIndex(i, renames.GetValueFromIndex(index));
  }
}

// clang-format off
const TClass& TSFTPFileAttributesAction::Class() {
  using T = TSFTPFileAttributesAction;
  static const TClass& info = Describe<T, TSFTPStepAction>("TSFTPFileAttributesAction")
      .Title("SFTP File Attributes")
      .StoredAs("action.sftp.file.attributes")
      .Summary("Puts what an SFTP server knows of a file into variables.")
      .Sample(R"(action.sftp.file.attributes
begin
  connectionname = MyServer
  remotefile = reports/today.csv
  attributevariablepairs = "size=NAME"
end)")
      .Published<&T::RemoteFile>("RemoteFile").Caption("Remote file")
      .Published<&T::AttributeVariablePairs>("AttributeVariablePairs")
          .Help("One a line, attribute=VARIABLE: size, last modified time, owner id, group id, is directory, user read, group write, "
                "other execute")
      .Published<&T::FailOnVariableSetErrors>("FailOnVariableSetErrors").Default(false).Caption("Fail if unable to set variable value")
          .Help("Fail when there is no such variable; otherwise it is only a warning")
      .Published<&T::FailOnAttributeGetErrors>("FailOnAttributeGetErrors").Default(false)
          .Caption("Fail if unable to get attribute value from server").Help("Fail when the server doesn't tell the attribute");
  return info;
}

}  // namespace Brantex
