#pragma once
#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "Core/Variables/Interfaces.h"

namespace Brantex {

// In a run, whoever asks: an empty text in place of such a one would go unnoticed.
struct ETextTooLong : Exception {
  using Exception::Exception;
};

// Gives texts their values for one expansion: finds what the names in them stand for, and expands the texts of variables in turn.
class TExpressionEngine {
 public:
  struct TOptions {
    bool IgnoreDollarExpressions = false, IgnorePercentExpressions = false;
    bool UseDefaults = false;    // text variables give their default texts
    bool MaskPasswords = false;  // for everything that is shown
    bool KeepWhatFails = false;  // an expression whose value fails stays as it was written, with all behind it
  };
  // The object of the project that has this name; empty when there is none.
  using TFindObject = std::function<TVariant(std::string_view name)>;

  TExpressionEngine(const PVariableNameSpace& nameSpace, TFindObject findObject, IVariableAntiRecursion& antiRecursion, TOptions options);

  static bool HasExpression(std::string_view text);  // false for a text that stands for itself
  // Without `raiseExceptions` a bad expression leaves the best possible text, and one whose value fails an empty one.
  std::string Expand(const std::string& text, bool raiseExceptions);

  // ---- For the parser ----
  const TOptions& GetOptions() const { return FOptions; }
  TVariant FindObject(std::string_view name) const { return FFindObject ? FFindObject(name) : TVariant(); }
  PVariable FindVariable(const std::string& name) const { return FNameSpace ? FNameSpace->ResolveVariable(name) : nullptr; }
  PVariableNameSpace FindNamespace(const std::string& name) const { return FNameSpace ? FNameSpace->ResolveNamespace(name) : nullptr; }
  // The text that a reference to the variable gives; a text of the variable is an expression itself unless `expand` is false.
  std::string ValueOf(IVariable& variable, bool useDefault, bool expand);
  // After each expression: raises when the text gets longer, or needs more of them, than anybody means. A few variables that name each other twice
  // give any length.
  void CheckEffort(size_t length);
  // What the members of a variable work on.
  TVariant MemberValueOf(IVariable& variable);

  // Held while an expression or a variable's text is read inside another one; raises when they are nested too deeply.
  class TLevel {
   public:
    explicit TLevel(TExpressionEngine& engine);
    ~TLevel() { --FEngine.FDepth; }
    TLevel(const TLevel&) = delete;
    TLevel& operator=(const TLevel&) = delete;

   private:
    TExpressionEngine& FEngine;
  };

 private:
  std::string ExpandForVariable(bool useDefaults, const std::string& text, bool raiseExceptions);
  std::string ExpandText(IVariable& variable, std::optional<std::string> known);

  const PVariableNameSpace& FNameSpace;
  TFindObject FFindObject;
  IVariableAntiRecursion& FAntiRecursion;
  TOptions FOptions;
  TVariableExpanderFunc FExpander;  // by which macros are evaluated, so that they see what this expansion sees
  int FDepth = 0;
  size_t FExpressions = 0;
};

}  // namespace Brantex
