#pragma once
#include <functional>
#include <string>
#include <string_view>

namespace Brantex {

// What the version resource of a Windows program or library says.
struct TVersionRec {
  std::string FileName, FullFileName;  // without and with its folder
  std::string FileVersion;             // four numbers parted by dots
  std::string Signature;               // of the block: eight hexadecimal digits
  int MajorVersion = 0, MinorVersion = 0, ReleaseVersion = 0, BuildVersion = 0;
  std::string CompanyName, FileDescription, InternalName, LegalCopyright, LegalTrademarks, OriginalFilename, ProductName, ProductVersion,
      Comments;
  int Language = 0;  // of these texts, as Windows numbers them: 1033 is American English
  bool Loaded = false;
};

// The texts are those of the file's first language.
namespace TVersionInfo {
// Never raises for a file without such a resource or with a damaged one; what is wrong goes to `report`. Without a name: the running program.
TVersionRec GetVersion(std::string_view fileName, const std::function<void(const std::string& problem)>& report = {});
std::string GetCustomValue(std::string_view fileName, std::string_view name);  // a text by its name; empty when there is none
}  // namespace TVersionInfo

}  // namespace Brantex
