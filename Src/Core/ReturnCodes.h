#pragma once
#include <string>

namespace Brantex {

// With what a host program ends.
enum TReturnCode {
  rcOK = 0,
  rcBuildFailed = 1,
  rcInvalidArgs = 2,
  rcFileNotFound = 3,
  rcExpectedLogFile = 4,
  rcLogFileProblem = 5,
  rcInvalidProject = 6,
  rcProjThreadException = 7,
  rcRunAborted = 8,
  rcProjectLoadError = 9,
  rcInitError = 10,
  rcValidationError = 11,
  rcPackageError = 12,
  rcRequiredPackageNotLoaded = 13,
  rcErrorSettingVariable = 14,
  rcUnhandledException = 15,
  rcParamFileMissing = 16,
  rcParamFileError = 17,
  rcProjectInfoReadOnly = 21,
  rcEmptyMainActionList = 23,
  rcNoMSXML = 25,
  rcTerminated = 9999,
};

std::string ReturnCodeToText(int code);

}  // namespace Brantex
