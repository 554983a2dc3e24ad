#include "Core/Classes/ScriptError.h"

#include "Platform/Variant.h"

namespace Brantex {
namespace {

using namespace ScriptErrors;

const char* Description(int number) {
  switch (number) {
    case InvalidCall: return "Invalid procedure call or argument";
    case Overflow: return "Overflow";
    case OutOfMemory: return "Out of memory";
    case SubscriptOutOfRange: return "Subscript out of range";
    case ArrayLocked: return "This array is fixed or temporarily locked";
    case DivisionByZero: return "Division by zero";
    case TypeMismatch: return "Type mismatch";
    case OutOfStackSpace: return "Out of stack space";
    case FileNotFound: return "File not found";
    case BadFileMode: return "Bad file mode";
    case FileExists: return "File already exists";
    case DiskFull: return "Disk full";
    case InputPastEnd: return "Input past end of file";
    case PermissionDenied: return "Permission denied";
    case PathNotFound: return "Path not found";
    case ObjectNotSet: return "Object variable not set";
    case InvalidUseOfNull: return "Invalid use of Null";
    case ObjectRequired: return "Object required";
    case CannotCreateObject: return "The object can't be created";
    case NoSuchMember: return "Object doesn't support this property or method";
    case NoNamedArguments: return "Object doesn't support named arguments";
    case WrongArgumentCount: return "Wrong number of arguments or invalid property assignment";
    case NotACollection: return "Object not a collection";
    case KeyExists: return "This key is already associated with an element of this collection";
    case UndefinedVariable: return "Variable is undefined";
    case IllegalAssignment: return "Illegal assignment";
    case UndefinedClass: return "Class not defined";
    case ElementNotFound: return "Element not found";
    case SyntaxError: return "Syntax error";
    case ExpectedOpen: return "Expected '('";
    case ExpectedClose: return "Expected ')'";
    case ExpectedIdentifier: return "Expected identifier";
    case ExpectedEqual: return "Expected '='";
    case ExpectedTo: return "Expected 'To'";
    case ExpectedEnd: return "Expected 'End'";
    case ExpectedThen: return "Expected 'Then'";
    case ExpectedWend: return "Expected 'Wend'";
    case ExpectedLoop: return "Expected 'Loop'";
    case ExpectedNext: return "Expected 'Next'";
    case ExpectedCase: return "Expected 'Case'";
    case ExpectedExpression: return "Expected expression";
    case ExpectedStatement: return "Expected statement";
    case ExpectedEndOfStatement: return "Expected end of statement";
    case ExpectedInteger: return "Expected integer constant";
    case InvalidNumber: return "Invalid number";
    case InvalidCharacter: return "Invalid character";
    case UnterminatedText: return "Unterminated string constant";
    case InvalidMe: return "Invalid use of 'Me' keyword";
    case InvalidExit: return "Invalid 'exit' statement";
    case NameRedefined: return "Name redefined";
    case NoParentheses: return "Cannot use parentheses when calling a Sub";
    case ExpectedLiteral: return "Expected literal constant";
    case ExpectedIn: return "Expected 'In'";
    case TwoDefaults: return "Cannot have multiple default property/method in a Class";
    default: return "Unknown runtime error";
  }
}

}  // namespace

std::string EScriptError::TextWithSource() const {
  if (Source.empty()) return Message();
  return Message().empty() ? Source : Source + "\r\n" + Message();
}

std::string EScriptError::Place() const {
  if (Line == 0) return {};
  std::string place = (Unit.empty() ? "Line: " : "In " + Unit + ", Line: ") + std::to_string(Line);
  return Column == 0 ? place : place + "\r\nChar : " + std::to_string(Column);
}

EScriptError AsScriptError(const std::exception& e, const std::string& source) {
  if (auto* error = dynamic_cast<const EScriptError*>(&e)) return *error;
  if (auto* failure = dynamic_cast<const EDispatchError*>(&e)) {
    static constexpr int numbers[] = {NoSuchMember,     WrongArgumentCount, TypeMismatch,       NoSuchMember,
                                      NoNamedArguments, EngineFailure,      SubscriptOutOfRange};
    int number = numbers[failure->Code];
    const bool hasOwnText = failure->Message() != EDispatchError(failure->Code).Message();  // "Variable X is not defined"
    return {number, hasOwnText || number == EngineFailure ? e.what() : ScriptErrorText(number), source};
  }
  if (dynamic_cast<const std::bad_alloc*>(&e) || dynamic_cast<const std::length_error*>(&e)) {
    return {OutOfMemory, ScriptErrorText(OutOfMemory), source};
  }
  return {EngineFailure, e.what(), ClassNameOf(e)};
}

std::string ScriptErrorText(int number, std::string_view about) {
  std::string text = Description(number);
  if (!about.empty()) text.append(": '").append(about).append("'");
  return text;
}

}  // namespace Brantex
