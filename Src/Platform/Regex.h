#pragma once
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "Platform/Exception.h"

namespace Brantex {

// A pattern that does not compile, or a search that had to be given up.
struct ERegularExpressionError : Exception {
  using Exception::Exception;
};

// A compiled pattern in the syntax of PCRE. Positions are bytes of a UTF-8 text; every Unicode line end counts as one. Safe to use from several
// threads at once. Most code wants the friendlier Core/Utils/RegularExpressions.h.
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

  // The first match at or after `from`. `groups` receives the whole match, then every group up to the highest that took part. `isStopped`
  // is asked now and then in a long text; it ends the search without a match.
  bool Search(std::string_view text, std::vector<TSpan>& groups, size_t from = 0, unsigned how = 0,
              const std::function<bool()>& isStopped = {}) const;
  int GroupCount() const;                        // without the whole match
  int GroupNumber(std::string_view name) const;  // -1 when the pattern has no such group

 private:
  bool SearchUpTo(size_t last, std::string_view text, std::vector<TSpan>& groups, size_t from, unsigned how) const;
  std::shared_ptr<void> FCode;
};

}  // namespace Brantex
