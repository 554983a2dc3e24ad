#include "Core/ReturnCodes.h"

#include <map>

namespace Brantex {

std::string ReturnCodeToText(int code) {
  // clang-format off
  static const std::map<int, const char*> texts = {
      {rcOK, "OK"}, {rcBuildFailed, "BUILDFAILED"}, {rcInvalidArgs, "INVALIDARGS"}, {rcFileNotFound, "FILENOTFOUND"},
      {rcExpectedLogFile, "EXPECTEDLOGFILE"}, {rcLogFileProblem, "LOGFILEPROBLEM"}, {rcInvalidProject, "INVALIDPROJECT"},
      {rcProjThreadException, "PROJTHREADEXCEPTION"}, {rcRunAborted, "RUNABORTED"}, {rcProjectLoadError, "PROJECTLOADERROR"},
      {rcInitError, "INITERROR"}, {rcValidationError, "VALIDATIONERROR"}, {rcPackageError, "PACKAGEERROR"},
      {rcRequiredPackageNotLoaded, "REQUIREDPACKAGENOTLOADED"}, {rcErrorSettingVariable, "ERRORSETTINGVARIABLE"},
      {rcUnhandledException, "UNHANDLEDEXCEPTION"}, {rcParamFileMissing, "PARAMFILEMISSING"}, {rcParamFileError, "PARAMFILEERROR"},
      {rcProjectInfoReadOnly, "PROJECTINFOREADONLY"}, {rcEmptyMainActionList, "EMPTYMAINACTIONLIST"}, {rcNoMSXML, "NOMSXML"},
      {rcTerminated, "TERMINATED"}};
  // clang-format on
  auto it = texts.find(code);
  return it == texts.end() ? "Unknown Error Code" : it->second;
}

}  // namespace Brantex
