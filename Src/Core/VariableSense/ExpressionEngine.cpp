#include "Core/VariableSense/ExpressionEngine.h"

#include "Core/VariableSense/ExpressionExpander.h"
#include "Core/VariableSense/Parser.h"
#include "Core/Variables/Secrets.h"
#include "Core/Variables/Variable.h"
#include "Platform/StopScope.h"
#include "Platform/Text.h"
#include "Platform/Threads.h"

namespace Brantex {
namespace {

// Whether the text is one %NAME% or $(NAME), and nothing else.
bool IsReference(std::string_view text) {
  return (text.size() > 2 && text.starts_with('%') && text.find('%', 1) == text.size() - 1) ||
         (text.starts_with("$(") && text.ends_with(')'));
}

}  // namespace

TExpressionEngine::TExpressionEngine(const PVariableNameSpace& nameSpace, TFindObject findObject, IVariableAntiRecursion& antiRecursion,
                                     TOptions options)
    : FNameSpace(nameSpace), FFindObject(std::move(findObject)), FAntiRecursion(antiRecursion), FOptions(options) {
  FExpander = [this](bool useDefaults, const PVariableNameSpace&, IVariableAntiRecursion&, const std::string& text, bool raiseExceptions) {
    return ExpandForVariable(useDefaults, text, raiseExceptions);
  };
}

// Two plain searches are many times faster than one for either mark; the second finds each piece in the processor's cache.
bool TExpressionEngine::HasExpression(std::string_view text) {
  constexpr size_t kPiece = 8192;
  for (size_t at = 0; at < text.size(); at += kPiece) {
    const std::string_view piece = text.substr(at, kPiece);
    if (piece.find('%') != piece.npos || piece.find('$') != piece.npos) return true;
  }
  return false;
}

std::string TExpressionEngine::Expand(const std::string& text, bool raiseExceptions) {
  std::string errors, expanded;
  try {
    TVariableSenseParser parser(*this, text);
    expanded = parser.Expand();
    errors = parser.Errors();
  } catch (const ETextTooLong&) {
    throw;
  } catch (const std::exception& e) {
    errors = e.what();
    expanded.clear();
  }
  if (!raiseExceptions || errors.empty()) return expanded;
  // An error shows a piece of the text, and half a secret is one that no mask finds.
  const std::string shown = FNameSpace ? FNameSpace->GetSecrets()->Mask(text) : text;
  if (shown != text) errors = "[Expression Error]: This text is not a valid expression. [" + Text::SubString(shown, 1, 50) + "]";
  throw EInvalidExpressionException(errors);
}

std::string TExpressionEngine::ExpandForVariable(bool useDefaults, const std::string& text, bool raiseExceptions) {
  TOptions options = FOptions;
  TFinally restore([&] { FOptions = options; });
  FOptions.UseDefaults |= useDefaults;
  FOptions.IgnorePercentExpressions = false;  // speaks of the text that the user gave, not of what a macro is made of
  return Expand(text, raiseExceptions);
}

std::string TExpressionEngine::ValueOf(IVariable& variable, bool useDefault, bool expand) {
  auto value = [&] { return variable.GetAsVariant(FExpander, FAntiRecursion, true); };
  auto formatted = [&](auto convert) {
    return variable.GetFormatString().empty() ? TVariant(convert(value())).ToText() : variable.GetAsString(FExpander, FAntiRecursion, true);
  };
  useDefault = useDefault || FOptions.UseDefaults;
  std::optional<std::string> text;
  switch (variable.GetVariableType()) {
    case TVariableType::btInteger: return formatted([](const TVariant& v) { return v.ToInt64(); });
    case TVariableType::btDouble: return formatted([](const TVariant& v) { return v.ToDouble(); });
    case TVariableType::btDateTime: return formatted([](const TVariant& v) { return v.ToDateTime(); });
    case TVariableType::btBoolean: return TVariant(value().ToBool()).ToText();
    case TVariableType::btPassword:
      if (FOptions.MaskPasswords) return "*****";
      break;
    case TVariableType::btString: break;
    case TVariableType::btVariant: {
      TVariant held = value();
      if (held.IsObject() || held.IsArray()) return {};
      if (!held.IsText()) return held.ToText();
      text = held.ToText();  // a macro that is read twice at each level would never come to an end
      break;
    }
  }
  if (useDefault) text = variable.GetDefaultValue();
  else if (!text && variable.GetIsMacro()) text = variable.GetAsString(FExpander, FAntiRecursion, true);
  if (useDefault ? HoldsFacts(variable.GetVariableScope()) : IsLiteralText(variable, text ? *text : "")) expand = false;
  if (expand) return ExpandText(variable, std::move(text));
  return text ? *text : variable.GetAsString(FExpander, FAntiRecursion, true);
}

// The text is read here, under the guard, unless it is known.
std::string TExpressionEngine::ExpandText(IVariable& variable, std::optional<std::string> known) {
  std::string key;
  if (!variable.GetIsMacro()) {  // a macro stands in the guard while it is evaluated
    key = Text::Lower(variable.GetFullName());
    if (!FAntiRecursion.TryPushVariable(key))
      throw EVariableRecursionException("Recursive Variable reference found : " + variable.GetName());
  }
  TFinally pop([&] {
    if (!key.empty()) FAntiRecursion.TryPopVariable(key);
  });
  std::string text = known ? std::move(*known) : variable.GetAsString(FExpander, FAntiRecursion, true);
  if (!HasExpression(text)) return text;
  try {
    std::string expanded = Expand(text, true);
    if (variable.GetIsPassword() && FNameSpace) FNameSpace->GetSecrets()->Add(expanded);  // which another variable may hold openly
    return expanded;
  } catch (const EInvalidExpressionException&) {
    if (!variable.GetIsPassword()) throw;
    if (!IsReference(text)) return text;  // a password may have any sign, and nobody thinks of expressions when choosing one
    throw EInvalidExpressionException("The value of the password variable " + variable.GetName() +
                                      " is not a valid expression.");  // without an excerpt
  }
}

TVariant TExpressionEngine::MemberValueOf(IVariable& variable) {
  switch (variable.GetVariableType()) {
    case TVariableType::btInteger:
    case TVariableType::btDouble: return variable.GetAsVariant(FExpander, FAntiRecursion, true).ToDouble();
    case TVariableType::btDateTime: return variable.GetAsVariant(FExpander, FAntiRecursion, true).ToDateTime();
    case TVariableType::btBoolean: return variable.GetAsVariant(FExpander, FAntiRecursion, true).ToBool();
    case TVariableType::btPassword:
      if (FOptions.MaskPasswords) return "****";
      break;
    default: break;
  }
  return variable.GetAsString(FExpander, FAntiRecursion, true);
}

void TExpressionEngine::CheckEffort(size_t length) {
  constexpr size_t kLongest = 1 << 30, kLongestShown = 64 << 20, kMany = 1'000'000;
  const std::stop_token& stop = TStopScope::Current();
  const bool isRun = stop.stop_possible();  // else a project is only looked at, and nobody can end it
  if (isRun && length > kLongest)
    throw ETextTooLong("A text gets longer than a gigabyte. Its variables refer to each other again and again.");
  if (!isRun && length > kLongestShown) throw EInvalidExpressionException("The text is too long to be shown.");
  if (++FExpressions < kMany) return;
  if (stop.stop_requested()) throw EStopped();
  if (!isRun) throw EInvalidExpressionException("The variables refer to each other too many times.");
}

TExpressionEngine::TLevel::TLevel(TExpressionEngine& engine) : FEngine(engine) {
  constexpr int kDeepest = 500;  // what a thread's stack can take
  if (engine.FDepth >= kDeepest) throw Exception("The expressions are nested too deeply.");
  ++engine.FDepth;
}

}  // namespace Brantex
