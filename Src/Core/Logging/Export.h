#pragma once
#include <functional>
#include <string>
#include <vector>

#include "Core/Options/Logging.h"

namespace Brantex {

enum class TMwLogExportOption {
  eoErrorActionsOnly,
  eoIncludeHiddenActions,
  eoIncludeActionOutput,
  eoIncludeActionType,
  eoIncludeActionStartTime,  // in XML the end and run time too; the next two act in HTML only
  eoIncludeActionEndTime,
  eoIncludeActionRunTime,
  eoIncludeXMLRoot,  // without it the file holds only the elements of the actions
  eoIncludeSummary,
  eoIncludeHeading,
  eoExportFromRoot,
  eoExportFromTarget,
  eoIncludeLineNumbers,
  eoIncludeSearch,
  eoDarkTheme,  // of a page; without one it follows the reader's system
  eoLightTheme,
  eoAllOpen,     // a page shows all output from the start
  eoNobodyRuns,  // so that a run without an end was killed
  eoRunFails,    // though it has not ended yet
};
using TMwLogExportOptions = TSet<TMwLogExportOption>;

// A file that an export can't read or write.
struct ExportIOException : Exception {
  using Exception::Exception;
};

// What a caller of the application instance asks for when it exports a log.
struct TLogExportSettings {
  std::string FileName;
  TExportFormat Format = TExportFormat::efXML;
  TLogExportHTMLStyle HTMLStyle = TLogExportHTMLStyle::Tree;
  TLogExportHtmlTheme HTMLTheme = TLogExportHtmlTheme::Unset;
  TMwLogExportOptions Options;
  std::vector<std::string> OtherXMLParameters;                 // name=value, for the stylesheet
  std::string TemplateFile;                                    // a stylesheet; empty: the one of the style
  std::function<std::string(const std::string& text)> Expand;  // for the parameters; none: they are taken as they stand
  bool WaitForCompletion = false;                              // of the running build: all that was logged so far must be in it
};

// Writes a log as the settings say. `write` hands on what an archive is asked for; an empty file name is replaced by that of a new temporary file.
using TLogWriter = std::function<bool(TExportFormat format, std::string& fileName, TMwLogExportOptions options)>;
bool WriteLog(const TLogExportSettings& settings, const TLogWriter& write);

std::string LogTemplate(const char* name);  // the path of a file that came with the system

// Makes the HTML file of an exported XML log with a stylesheet, which must have its root. Raises ExportIOException.
bool TransformLog(const std::string& xmlFileName, const TLogExportSettings& settings);

}  // namespace Brantex
