#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "Platform/Exception.h"

namespace Brantex {

// A pattern that does not compile, or a search that had to be given up.
struct ERegularExpressionError : Exception { using Exception::Exception; };

// A compiled pattern in the syntax of PCRE. Positions are bytes of a UTF-8 text; every Unicode line end counts as one. Safe to use from several
// threads at once. Most code wants the friendlier Core/Utils/RegEx.h.
class TRegex {
 public:
  enum TOptions : unsigned { IgnoreCase = 1, MultiLine = 2, DotAll = 4, Extended = 8, NoAutoCapture = 16 };
  enum TSearch : unsigned {
    NotEmpty = 1,      // an empty text is no match
    KnownAsValid = 2,  // the caller has checked that the text is UTF-8; otherwise each search checks it
  };
  struct TSpan {
    size_t Start = std::string::npos, End = std::string::npos;
    bool TookPart() const { return Start != std::string::npos; }
  };

  explicit TRegex(std::string_view pattern, unsigned options = 0);

  // The first match at or after `from`. `groups` receives the whole match, then every group up to the highest that took part.
  bool Search(std::string_view text, std::vector<TSpan>& groups, size_t from = 0, unsigned how = 0) const;
  int GroupCount() const;  // without the whole match
  int GroupNumber(std::string_view name) const;  // -1 when the pattern has no such group

 private:
  std::shared_ptr<void> FCode;
};

}  // namespace Brantex
