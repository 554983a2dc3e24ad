#pragma once
#include <cstddef>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "Core/Libraries/YAML/Classes.h"

namespace Brantex {

// A compiled path such as "$.items[?(@.price > 10)].name":
//   .name  ['name']      the value under a key          .*  [*]       every item or value
//   [2]  [0,2]  [1:5:2]  items by index or range        ..name  ..*   at any depth
//   [?( filter )]        items or values for which the filter holds; "@" is the candidate, "$" the root
// Filters know == != < <= > >= contains, size, empty, !, && and ||; an operand alone holds when it is neither empty, false nor 0.
class TYAMLPathProcessor {
 public:
  explicit TYAMLPathProcessor(std::string_view expression);  // raises EYAMLPathError

  // Missing keys and indexes give no match. Sets are not entered.
  std::shared_ptr<TYAMLSequence> Query(const TYAMLNode& root) const;
  bool QuerySingle(const TYAMLNode& root, TYAMLNode& match) const;  // the first match; a null node when there is none

  // An empty expression matches nothing.
  static std::shared_ptr<TYAMLSequence> Query(const TYAMLNode& root, std::string_view expression);
  static bool QuerySingle(const TYAMLNode& root, std::string_view expression, TYAMLNode& match);

 private:
  class TCompiler;
  class TRun;

  enum class TOperatorType { ChildName, ChildIndex, RecursiveDescent, Wildcard, IndexList, Slice, Filter };
  enum class TFilterOperator { Equals, NotEquals, Greater, GreaterEq, Less, LessEq, RegexMatch, In, NotIn, Contains, Size, Empty, Truth };

  // What stands on one side of a comparison: the candidate, the root, a path from either, or a literal.
  struct TFilterOperand {
    enum { CurrentItem, RootItem, Literal } Start = Literal;
    std::shared_ptr<TYAMLPathProcessor> Path;  // null for the start itself
    TYAMLNode Value;                           // of a literal; also the null that a broken path gives
  };
  struct TFilterComparison {
    TFilterOperand Left;
    TFilterOperator Operator = TFilterOperator::Truth;
    TFilterOperand Right;
  };
  struct TFilterExpression {
    enum { Comparison, And, Or, Not } Kind = Comparison;
    TFilterComparison Compared;
    std::vector<TFilterExpression> Parts;
  };
  struct TOperator {
    TOperatorType Type;
    std::string Name;
    std::vector<int> Indices;  // of a child or a list
    int Start = 0, Stop = -1, Step = 1;
    TFilterExpression Filter;
  };

  TYAMLPathProcessor(std::string_view expression, int depth);
  std::vector<TOperator> FOperators;
};

}  // namespace Brantex
