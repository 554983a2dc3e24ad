#pragma once
#include <string>
#include <vector>

namespace Brantex {

// What mails are written in; others may be entered.
inline std::vector<std::string> MessageEncodings() {
  return {"Default",      "UTF-8",      "ISO-8859-1",   "ISO-8859-2",   "ISO-8859-3",  "ISO-8859-6", "ISO-8859-7",
          "ISO-8859-8-I", "ISO-8859-9", "ISO-8859-10",  "ISO-8859-13",  "ISO-8859-15", "GB2312",     "GB18030",
          "Big5",         "KOI8-R",     "Windows-1251", "Windows-1255", "ISO-2022-JP", "EUC-KR",     "TIS-620"};
}

}  // namespace Brantex
