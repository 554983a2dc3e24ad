#pragma once
#include <string>
#include <string_view>

#include "Platform/Exception.h"

// Paths as people and projects write them: "/" is written, "\" is accepted as a separator too. Nothing here changes the process's folder.
namespace Brantex::TPathUtils {

std::string Native(std::string_view path);  // with "/" for every "\"; what any text goes through before it names a file
std::string EnsureTrailingDelimiter(std::string_view path);
std::string RemoveTrailingPathDelimiter(std::string_view path);  // removes one

bool IsPathRooted(std::string_view path);  // begins with a separator or a drive letter
bool IsRelativePath(std::string_view path);
bool IsPathOfHere(std::string_view text);  // begins with a folder of this machine, as "/home/a.txt" does and "/quiet" doesn't
// The path made absolute against a folder (the current one when it is missing), with "." and ".." resolved.
std::string ExpandRelativePath(std::string_view path, std::string_view relativeTo = {});
// The path without the folder in front; unchanged when it lies elsewhere.
std::string ExtractRelativePath(std::string_view path, std::string_view basePath);
// "." and ".." resolved. With a base a relative path is put below it; one that would leave the base stays as it was written.
std::string CompressRelativePath(std::string_view path);
std::string CompressRelativePath(std::string_view basePath, std::string_view path);
std::string GetParentDir(std::string_view path);  // with its trailing separator; a text without any is returned whole

bool DirectoryExists(std::string_view path);  // follows links
bool FileExists(std::string_view path);       // anything but a folder
// Looks a file up in the folders of a list parted by ":", or where the system looks for programs when it is empty.
bool SearchPath(std::string_view path, std::string_view executable, std::string& fullPath);

// Folders of the system and the user. Each has an environment variable that moves it; a folder that can't be found raises.
std::string GetTemporaryPath();        // TMPDIR; made when missing, without trailing separator
std::string GetUserAppDataFolder();    // XDG_CONFIG_HOME; without trailing separator
std::string GetMyDocumentsFolder();    // XDG_DOCUMENTS_DIR; this and the others end in a separator
std::string GetCommonAppDataFolder();  // CORVANE_MACHINE_DIR, else /var/lib, or a folder of the user who may not write there
std::string GetCommonDocumentsFolder();
std::string GetCommonFilesFolder();                                 // CORVANE_COMMON_FILES, else /usr/share
std::string GetAppPath();                                           // the folder of the running program
std::string GetAppPathForApplication(std::string_view executable);  // where the machine's registry says that the program is; else empty
std::string GetSysDirectory();                                      // the system's programs; without trailing separator
std::string GetWinDirectory();                                      // what the system itself is installed in; without trailing separator

}  // namespace Brantex::TPathUtils
