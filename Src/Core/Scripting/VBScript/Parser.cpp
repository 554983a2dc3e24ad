/*
 * Builds the tree of statements and expressions of a script by recursive descent over the lexer's
 * tokens. ParseSource makes one module procedure for each source, and the procedures and classes
 * met inside it go to the runtime. FProcedure and FClass tell where a declaration belongs: in a
 * class body outside its methods, FProcedure is null. Names in use are only collected in FNames
 * during parsing; Bind resolves them afterwards, so that a script can use what is declared further
 * down. A lone expression goes through the ParseExpression that takes a text, which binds its
 * names itself.
 */
#include "Core/Scripting/VBScript/Parser.h"

namespace Brantex::VB {
namespace {

struct TOperatorInfo {
  std::string_view Word;
  int Level;  // binds tighter with a higher one
  TOperator Operator;
};
// kNegative lies above every level in the table, so a sign takes only the operand right behind it.
// kCompare is also the level from which Not takes its operand.
constexpr int kCompare = 7, kNegative = 15;
// clang-format off
constexpr TOperatorInfo kOperators[] = {
    {"imp", 1, TOperator::Imp}, {"eqv", 2, TOperator::Eqv}, {"xor", 3, TOperator::Xor},
    {"or", 4, TOperator::Or}, {"and", 5, TOperator::And},
    {"=", kCompare, TOperator::Equal}, {"<>", kCompare, TOperator::NotEqual}, {"is", kCompare, TOperator::Is},
    {"<", kCompare, TOperator::Less}, {"<=", kCompare, TOperator::LessEqual},
    {">", kCompare, TOperator::Greater}, {">=", kCompare, TOperator::GreaterEqual},
    {"&", 8, TOperator::Concat}, {"+", 9, TOperator::Add}, {"-", 9, TOperator::Subtract}, {"mod", 10, TOperator::Modulo},
    {"\\", 11, TOperator::IntDivide}, {"*", 12, TOperator::Multiply}, {"/", 12, TOperator::Divide}, {"^", 14, TOperator::Power}};
// clang-format on

const TOperatorInfo* FindOperator(const TToken& token) {
  if (token.Kind != TToken::Name && token.Kind != TToken::Symbol) return nullptr;
  for (const TOperatorInfo& info : kOperators) {
    if (token.Is(info.Word)) return &info;
  }
  return nullptr;
}

bool IsReserved(const TToken& token) { return !token.IsBracketed && IsReservedWord(token.Text); }

}  // namespace

// Words such as step, error, property and default are not listed, so scripts may use them as
// names; the parser knows them by their place.
bool IsReservedWord(std::string_view word) {
  static const std::unordered_set<std::string_view, Text::HashNoCase, Text::EqualNoCase> words{
      "and",    "byref",  "byval", "call",     "case",    "class",  "const", "dim",      "do",     "each",    "else",
      "elseif", "empty",  "end",   "eqv",      "exit",    "false",  "for",   "function", "get",    "goto",    "if",
      "imp",    "in",     "is",    "let",      "loop",    "mod",    "new",   "next",     "not",    "nothing", "null",
      "on",     "option", "or",    "preserve", "private", "public", "redim", "resume",   "select", "set",     "stop",
      "sub",    "then",   "to",    "true",     "until",   "wend",   "while", "with",     "xor"};
  return words.contains(word);
}

// Counts how deep the text nests, so that no text exhausts the stack.
struct TParser::TNested {
  // Statements and binary expressions share this one count, so blocks inside blocks and brackets
  // inside brackets add up to the same limit.
  explicit TNested(TParser& parser) : Depth(parser.FDepth) {
    if (++Depth > 400) parser.Fail(OutOfMemory);
  }
  ~TNested() { --Depth; }
  int& Depth;
};

// ---- tokens

bool TParser::AtStatementEnd() const {
  // The last three words end a statement without a colon or line end before them, as in: If a Then
  // b Else c End If.
  return At(TToken::LineEnd) || At(TToken::Colon) || At(TToken::End) || At("else") || At("elseif") || At("end");
}

bool TParser::Accept(std::string_view word) {
  if (!At(word)) return false;
  ++FPos;
  return true;
}

void TParser::Expect(std::string_view word, int error) {
  if (!Accept(word)) Fail(error);
}

void TParser::ExpectEnd(std::string_view word) {
  Expect("end", ExpectedEnd);
  if (!Accept(word)) FailAt(Current().Position, ExpectedEnd);
}

std::string TParser::ExpectName() {
  if (!At(TToken::Name) || IsReserved(Current())) Fail(ExpectedIdentifier);
  // Kept because a redefinition is noticed only after the name's token has been passed.
  FLastName = Current().Position;
  return FTokens[FPos++].Text;
}

// ---- sources

const TProcedure& TParser::ParseSource(const std::string& unit, std::string_view text, int firstLine) {
  FUnit = unit;
  FTokens = ReadTokens(text, firstLine);
  FPos = 0;
  // Option Explicit holds only for the source that contains it. FNames is not cleared here: the
  // names of several sources wait together for Bind.
  FIsExplicit = false;
  TProcedure& module = *FRuntime.Procedures.emplace_back(std::make_unique<TProcedure>());
  module.Unit = unit;
  module.IsModule = true;
  FProcedure = &module;
  module.Body = ParseBlock({});
  if (!At(TToken::End)) Fail(ExpectedStatement);
  return module;
}

void TParser::Bind() {
  for (const auto& procedure : FRuntime.Procedures) {
    // ParseStatement sets IsWhole on a procedure that holds declarations such as Sub or Class. Its
    // variables are paired with runtime slots of the same names and its constants join the
    // globals, so that code declared inside can reach them. A global that exists already stays,
    // since emplace does not overwrite. All this has to be done before the names are bound below.
    if (!procedure->IsWhole || procedure->IsModule) continue;
    for (const auto& [name, slot] : procedure->Slots) procedure->Shown.emplace_back(&FRuntime.UndeclaredSlot(name), slot);
    for (const auto& [name, value] : procedure->Constants) FRuntime.Globals.emplace(name, TGlobal{.Constant = value});
  }
  // Module-level code comes first: procedures see the names that it uses.
  for (bool isModule : {true, false}) {
    for (const TUsedName& name : FNames) {
      if ((name.Procedure->IsModule || name.Procedure->IsWhole) != isModule) continue;
      const bool isDeclared = name.Access->Bind(FRuntime, *name.Procedure);
      NoteDoubt(name, isDeclared, name.Procedure->Doubts);
    }
  }
  // The entries are plain pointers into the trees, of no use once bound.
  FNames.clear();
}

void TParser::NoteDoubt(const TUsedName& name, bool isDeclared, std::vector<TDoubtfulName>& doubts) {
  const std::string_view function = name.Access->FunctionAlone();
  // A function name standing alone is always noted, a loop variable only when it is undeclared.
  // Other names leave no doubt.
  if (function.empty() && (isDeclared || !name.IsOfLoop)) return;
  doubts.push_back({.Kind = function.empty() ? TDoubtfulName::OfLoop : TDoubtfulName::OfFunction,
                    .Name = std::string(name.Access->Name()),
                    .Function = std::string(function),
                    .Line = name.Position.Line,
                    .Column = name.Position.Column});
}

TExpressionRef TParser::ParseExpression(std::string_view text, const TProcedure& procedure, std::vector<TDoubtfulName>* doubts) {
  // Needs a parser that has read nothing before, since FPos and FNames are not reset here.
  FTokens = ReadTokens(text, 1);
  FClass = procedure.Class;
  while (At(TToken::LineEnd)) ++FPos;
  TExpressionRef expression = ParseExpression();
  while (At(TToken::LineEnd)) ++FPos;
  if (!At(TToken::End)) Fail(ExpectedEndOfStatement);
  for (const TUsedName& name : FNames) {
    name.Access->BindLate(FRuntime, procedure);
    // Passing true for isDeclared leaves only the doubts about functions.
    if (doubts) NoteDoubt(name, true, *doubts);
  }
  return expression;
}

// ---- declarations

void TParser::AddGlobal(const std::string& name, TGlobal global) {
  // The value is copied here because it is assigned once more below, where a permitted
  // redefinition replaces the old entry.
  auto [it, isNew] = FRuntime.Globals.emplace(name, global);
  // Joined scripts may bring a procedure twice: the last one counts.
  if (!isNew && !FIsExecuted && !(global.Procedure && it->second.Procedure)) FailAt(FLastName, NameRedefined);
  it->second = std::move(global);
}

TMember& TParser::AddMember(const std::string& name, bool isPublic) {
  // The index holds positions, not pointers, because Members may move as it grows. For the same
  // reason the returned reference holds only until the next new member. A name that is known keeps
  // its isPublic.
  auto [it, isNew] = FClass->Index.emplace(name, FClass->Members.size());
  if (isNew) FClass->Members.push_back({name, isPublic});
  return FClass->Members[it->second];
}

// After Public or Private, or what begins with a word of its own.
void TParser::ParseDeclaration() {
  TScope scope = Accept("private") ? TScope::Private : TScope::Public;
  Accept("public");
  // Default replaces the scope read before it, and such a member counts as public.
  if (Accept("default")) scope = TScope::Default;
  if (At("sub") || At("function")) return ParseProcedure(scope);
  if (FClass && At("property")) return ParseProperty(scope);
  if (Accept("const")) return ParseConstants();
  Accept("dim");
  ParseVariables(scope != TScope::Private);
}

void TParser::ParseVariables(bool isPublic) {
  do {
    std::string name = ExpectName();
    std::vector<size_t> bounds;
    bool isArray = Accept("(");
    while (isArray && !Accept(")")) {
      if (!At(TToken::Literal) || !Current().Value.IsInteger()) Fail(ExpectedInteger);
      // The script gives the highest index and the array needs a count: Dim a(5) stores 6. Dim a()
      // leaves `bounds` empty.
      bounds.push_back(size_t(FTokens[FPos++].Value.ToInt64() + 1));
      if (!At(")")) Expect(",", ExpectedClose);
    }
    // Directly in a class body the variable becomes a numbered field; an array is also listed with
    // its bounds under that number.
    if (FClass && !FProcedure) {
      if (FClass->Find(name)) FailAt(FLastName, NameRedefined);
      AddMember(name, isPublic).Field = int(FClass->FieldCount);
      if (isArray) FClass->Arrays.push_back({FClass->FieldCount, bounds});
      ++FClass->FieldCount;
    } else if (FProcedure->IsModule) {
      const auto known = FRuntime.Globals.find(name);
      // Executed code that declares a known variable again leaves it and its value alone. In this
      // loop `continue` goes on to the test for a comma, so the remaining names are still read.
      if (FIsExecuted && !isArray && known != FRuntime.Globals.end() && known->second.Slot) continue;
      // If running code has used the name undeclared already, its slot is taken over, so that old
      // and new code share one variable.
      TSlot* const used = FIsExecuted ? FRuntime.FindUndeclaredSlot(name) : nullptr;
      TSlot& slot = used ? *used : FRuntime.AddSlot();
      slot.Declare();
      if (isArray) slot.Own = NewArray(bounds);
      AddGlobal(name, {&slot, !bounds.empty()});
    } else {
      // DeclaredCount is entered before AddSlot is called, so a repeated name takes no slot. This
      // relies on AddSlot handing out that very number next.
      const bool isNew = FProcedure->Slots.emplace(name, FProcedure->DeclaredCount).second;
      if (!isNew && FIsExecuted && !isArray) continue;
      if (!isNew) FailAt(FLastName, NameRedefined);
      size_t slot = FProcedure->AddSlot();
      if (isArray) FProcedure->Arrays.push_back({slot, bounds});
    }
  } while (Accept(","));
}

TVariant TParser::ParseLiteral() {
  bool isNegative = Accept("-");
  if (!isNegative) Accept("+");
  TPosition position = Current().Position;
  // True, False, Empty, Null and Nothing pass as well, since ParseFirst makes literals of them. A
  // name or a New does not.
  TExpressionRef value = ParseFirst();
  auto* literal = dynamic_cast<TLiteral*>(value.get());
  if (!literal) FailAt(position, ExpectedLiteral);
  return isNegative ? Negative(literal->Get()) : literal->Get();
}

void TParser::ParseConstants() {
  do {
    std::string name = ExpectName();
    Expect("=", ExpectedEqual);
    TVariant value = ParseLiteral();
    if (FClass && !FProcedure) Fail(SyntaxError);
    if (FProcedure->IsModule) AddGlobal(name, {.Constant = value});
    else if (!FProcedure->Constants.emplace(name, value).second) FailAt(FLastName, NameRedefined);
  } while (Accept(","));
}

void TParser::ParseProcedure(TScope scope) {
  std::string kind = Text::Lower(FTokens[FPos++].Text);
  std::string name = ExpectName();
  // The name is entered only after the body has been read. A call to itself inside the body still
  // works, because names are bound later.
  const TProcedure& procedure = ParseBody(name, kind);
  if (!FClass) return AddGlobal(name, {.Procedure = &procedure});
  TMember& member = AddMember(name, scope != TScope::Private);
  // A method shares its name with no field, property or other method of the class.
  if (member.Field >= 0 || member.Call || member.Get || member.Let || member.Set) FailAt(FLastName, NameRedefined);
  member.Call = &procedure;
  if (scope == TScope::Default) MakeDefault(member);
}

void TParser::ParseProperty(TScope scope) {
  ++FPos;
  std::string kind = Text::Lower(Current().Text);
  if (kind != "get" && kind != "let" && kind != "set") Fail(SyntaxError);
  ++FPos;
  std::string name = ExpectName();
  // "property get" makes ParseBody set up a result slot, while its first word is still the one
  // expected after End.
  const TProcedure& procedure = ParseBody(name, kind == "get" ? "property get" : "property");
  TMember& member = AddMember(name, scope != TScope::Private);
  // Get, Let and Set of one name share a member, and each place can be filled once.
  const TProcedure*& place = kind == "get" ? member.Get : kind == "let" ? member.Let : member.Set;
  if (place || member.Field >= 0 || member.Call) FailAt(FLastName, NameRedefined);
  place = &procedure;
  // Visibility belongs to the name as a whole: one accessor that is not private makes the member
  // public.
  member.IsPublic = member.IsPublic || scope != TScope::Private;
  if (scope == TScope::Default) MakeDefault(member);
}

void TParser::MakeDefault(const TMember& member) {
  if (FClass->Default >= 0) FailAt(FLastName, TwoDefaults);
  // The difference gives an index only because `member` lies inside Members; a copy must not be
  // passed.
  FClass->Default = int(&member - FClass->Members.data());
}

// Parameters and statements up to the End; `kind` begins with the word that follows it.
TProcedure& TParser::ParseBody(const std::string& name, std::string_view kind) {
  TProcedure& procedure = *FRuntime.Procedures.emplace_back(std::make_unique<TProcedure>());
  procedure.Name = name;
  procedure.Unit = FUnit;
  procedure.Class = FClass;
  if (Accept("(")) {
    while (!Accept(")")) {
      bool byValue = Accept("byval");
      if (!byValue) Accept("byref");
      std::string parameter = ExpectName();
      if (Accept("(")) Expect(")", ExpectedClose);
      // Parameters take their slots before anything else in the procedure, in the order written,
      // and ByValue grows in step with them. Without ByVal a parameter is by reference.
      if (!procedure.Slots.emplace(parameter, procedure.AddSlot()).second) FailAt(FLastName, NameRedefined);
      procedure.ByValue.push_back(byValue);
      if (!At(")")) Expect(",", ExpectedClose);
    }
  }
  if (kind == "function" || kind == "property get") {
    // The result is a variable with the function's own name, so that Foo = 1 inside Foo sets it. A
    // parameter called like the function therefore fails as redefined.
    procedure.ResultSlot = int(procedure.AddSlot());
    if (!procedure.Slots.emplace(name, size_t(procedure.ResultSlot)).second) FailAt(FLastName, NameRedefined);
  }
  TProcedure* outer = std::exchange(FProcedure, &procedure);
  // Loops and With blocks around an inner procedure are not its own: Exit For must not reach out
  // of it, and the slots in FWiths belong to the outer procedure. All are put back once the body
  // is read.
  auto loops = std::pair(std::exchange(FForDepth, 0), std::exchange(FDoDepth, 0));
  std::vector<size_t> withs = std::exchange(FWiths, {});
  procedure.Body = ParseBlock({"end"});
  ExpectEnd(kind.substr(0, kind.find(' ')));
  FProcedure = outer;
  std::tie(FForDepth, FDoDepth) = loops;
  FWiths = std::move(withs);
  return procedure;
}

void TParser::ParseClass() {
  ++FPos;
  std::string name = ExpectName();
  FClass = FRuntime.Classes.emplace_back(std::make_unique<TClassInfo>()).get();
  FClass->Name = name;
  // Null marks the class body for ParseVariables and ParseConstants. ParseBody sets FProcedure for
  // each method and puts the null back.
  TProcedure* module = std::exchange(FProcedure, nullptr);
  while (true) {
    while (At(TToken::LineEnd) || At(TToken::Colon)) ++FPos;
    if (At("end")) break;
    if (!At("public") && !At("private") && !At("dim") && !At("sub") && !At("function") && !At("property")) Fail(ExpectedEnd);
    ParseDeclaration();
    if (!AtStatementEnd()) Fail(ExpectedEndOfStatement);
  }
  ExpectEnd("class");
  FProcedure = module;
  const TClassInfo* info = std::exchange(FClass, nullptr);
  // FClass has to be null again by now, or the statements that follow would be taken for part of
  // the class.
  AddGlobal(name, {.Class = info});
}

// ---- statements

TBlock TParser::ParseBlock(std::initializer_list<std::string_view> ends) {
  TBlock block;
  while (true) {
    while (At(TToken::LineEnd) || At(TToken::Colon)) ++FPos;
    // The ending word is left for the caller, which checks it. At the end of the text the block
    // returns too, so the caller reports which word it missed.
    if (At(TToken::End) || std::any_of(ends.begin(), ends.end(), [&](auto end) { return At(end); })) return block;
    ParseStatement(block);
    if (!AtStatementEnd()) Fail(ExpectedEndOfStatement);
  }
}

// The statements of an If on one line.
TBlock TParser::ParseInlineBlock() {
  TBlock block;
  while (true) {
    while (At(TToken::Colon)) ++FPos;
    // Colons are passed above, so this stops at the line end or at Else, ElseIf or End, which
    // ParseIf handles.
    if (AtStatementEnd()) return block;
    ParseStatement(block);
    if (!AtStatementEnd()) Fail(ExpectedEndOfStatement);
  }
}

void TParser::ParseStatement(TBlock& block) {
  TNested nested(*this);
  TPosition position = Current().Position;
  // One source statement can add several to the block, as ReDim a(1), b(2) does, or none, as Dim
  // does. Those from `first` on get the position.
  size_t first = block.size();
  if (At("redim")) ParseReDim(block);
  else if (At("erase")) ParseErase(block);
  else if (At("dim") || At("const")) ParseDeclaration();
  else if (!FClass && (At("public") || At("private") || At("sub") || At("function"))) FProcedure->IsWhole = true, ParseDeclaration();
  else if (!FClass && At("class")) FProcedure->IsWhole = true, ParseClass();
  else if (Accept("option")) {
    Expect("explicit", ExpectedStatement);
    FIsExplicit = true;
  } else if (!Accept("stop")) {  // there is no debugger to stop for
    // Reserved words that begin no statement, such as a Loop without its Do, fail in ParseKeyword.
    block.push_back(IsReserved(Current()) && !At("me") ? ParseKeyword() : ParseCallOrAssignment());
  }
  for (size_t i = first; i < block.size(); ++i) block[i]->Position = position;
}

std::unique_ptr<TStatement> TParser::ParseKeyword() {
  if (At("set")) return ParseSet();
  if (At("call")) return ParseCall();
  if (At("if")) return ParseIf();
  if (At("select")) return ParseSelect();
  if (At("do")) return ParseDo();
  if (At("while")) return ParseWhile();
  if (At("for")) return ParseFor();
  if (At("with")) return ParseWith();
  if (At("on")) return ParseOnError();
  if (At("exit")) return ParseExit();
  Fail(ExpectedStatement);
}

std::unique_ptr<TStatement> TParser::ParseCallOrAssignment() {
  std::unique_ptr<TAccess> access = ParseAccess(true);
  // In a statement the first "=" assigns; further ones belong to the expression and compare, so a
  // = b = c stores the result of b = c.
  if (Accept("=")) return std::make_unique<TAssign>(std::move(access), ParseExpression(), false);
  access->IsCall = true;
  if (!AtStatementEnd()) {
    // Brackets were taken as a complete argument list, so nothing may follow them. Foo (a), b does
    // not come here, since TakeBrackets gives its bracket back.
    if (access->HasBrackets) Fail(ExpectedEndOfStatement);
    access->Arguments = ParseArguments();
  } else if (access->HasBrackets && access->Arguments.size() > 1) {
    // Foo (a, b) is refused; with several arguments the brackets need Call.
    Fail(NoParentheses);
  } else if (!access->Arguments.empty()) {
    // Foo (x) passes a copy.
    access->Arguments[0] = std::make_unique<TBracketed>(std::move(access->Arguments[0]));
  }
  return std::make_unique<TCall>(std::move(access));
}

std::unique_ptr<TStatement> TParser::ParseSet() {
  ++FPos;
  std::unique_ptr<TAccess> target = ParseAccess(false);
  Expect("=", ExpectedEqual);
  return std::make_unique<TAssign>(std::move(target), ParseExpression(), true);
}

std::unique_ptr<TStatement> TParser::ParseCall() {
  ++FPos;
  std::unique_ptr<TAccess> access = ParseAccess(false);
  access->IsCall = true;
  return std::make_unique<TCall>(std::move(access));
}

std::unique_ptr<TStatement> TParser::ParseIf() {
  auto statement = std::make_unique<TIf>();
  ++FPos;
  TExpressionRef condition = ParseExpression();
  Expect("then", ExpectedThen);
  // Anything on the line after Then makes the whole If inline, including its ElseIf and Else. A
  // comment does not count, as the lexer has dropped it.
  bool isInline = !At(TToken::LineEnd);
  auto body = [&] { return isInline ? ParseInlineBlock() : ParseBlock({"else", "elseif", "end"}); };
  statement->Branches.push_back({std::move(condition), body()});
  while (Accept("elseif")) {
    // The statement keeps only the position of its If, so a later condition carries its own.
    condition = ParseOnOwnLine();
    Expect("then", ExpectedThen);
    statement->Branches.push_back({std::move(condition), body()});
  }
  // A branch without a condition is the Else; it comes last.
  if (Accept("else")) statement->Branches.push_back({nullptr, isInline ? ParseInlineBlock() : ParseBlock({"end"})});
  // Inline, End If may be left out. An End followed by another word belongs to what surrounds the
  // If and stays unread.
  if (!isInline || (At("end") && Peek().Is("if"))) ExpectEnd("if");
  return statement;
}

std::unique_ptr<TStatement> TParser::ParseSelect() {
  auto statement = std::make_unique<TSelect>();
  ++FPos;
  Expect("case", ExpectedCase);
  statement->Value = ParseExpression();
  while (At(TToken::LineEnd) || At(TToken::Colon)) ++FPos;
  while (Accept("case")) {
    TSelect::TCase option;
    // Case Else is stored as a case with no values.
    if (!Accept("else")) {
      do option.Values.push_back(ParseOnOwnLine());
      while (Accept(","));
    }
    option.Body = ParseBlock({"case", "end"});
    statement->Cases.push_back(std::move(option));
  }
  ExpectEnd("select");
  return statement;
}

std::unique_ptr<TStatement> TParser::ParseDo() {
  auto statement = std::make_unique<TLoop>();
  auto condition = [&] {
    // Used for both ends of the loop, Do While x and Loop Until x.
    statement->IsUntil = At("until");
    if (Accept("while") || Accept("until")) statement->Condition = ParseOnOwnLine();
  };
  ++FPos;
  condition();
  statement->IsTestedFirst = statement->Condition != nullptr;
  ++FDoDepth;
  statement->Body = ParseBlock({"loop"});
  --FDoDepth;
  Expect("loop", ExpectedLoop);
  // Asked only when Do had no condition. Otherwise this call would reset IsUntil, and Do Until x
  // would turn into Do While x.
  if (!statement->Condition) condition();
  return statement;
}

std::unique_ptr<TStatement> TParser::ParseWhile() {
  auto statement = std::make_unique<TLoop>();
  ++FPos;
  statement->Condition = ParseExpression();
  // FDoDepth is not raised here: an Exit Do inside While needs a Do around it.
  statement->IsWhile = true;
  statement->Body = ParseBlock({"wend"});
  Expect("wend", ExpectedWend);
  return statement;
}

std::unique_ptr<TStatement> TParser::ParseFor() {
  if (Peek().Is("each")) return ParseForEach();
  auto statement = std::make_unique<TFor>();
  ++FPos;
  statement->Variable = ParseLoopVariable();
  Expect("=", ExpectedEqual);
  statement->From = ParseExpression();
  Expect("to", ExpectedTo);
  statement->To = ParseExpression();
  if (Accept("step")) statement->Step = ParseExpression();
  statement->Body = ParseLoopBody();
  return statement;
}

std::unique_ptr<TNameAccess> TParser::ParseLoopVariable() {
  auto variable = NewName(ExpectName(), FIsExplicit);
  // Marks the entry that NewName has just added, so nothing may register a name between the two
  // lines.
  FNames.back().IsOfLoop = true;
  return variable;
}

TBlock TParser::ParseLoopBody() {
  ++FForDepth;
  TBlock body = ParseBlock({"next"});
  --FForDepth;
  Expect("next", ExpectedNext);
  return body;
}

std::unique_ptr<TStatement> TParser::ParseForEach() {
  auto statement = std::make_unique<TForEach>();
  FPos += 2;
  statement->Variable = ParseLoopVariable();
  Expect("in", ExpectedIn);
  statement->Group = ParseExpression();
  statement->Body = ParseLoopBody();
  return statement;
}

std::unique_ptr<TStatement> TParser::ParseWith() {
  auto statement = std::make_unique<TWith>();
  ++FPos;
  statement->Object = ParseExpression();
  // The object gets a nameless slot of the procedure, one for each With, so nested blocks do not
  // overwrite each other.
  statement->Slot = FProcedure->AddSlot();
  // Pushed only after the object has been parsed: a leading dot in With .Child still means the
  // outer With.
  FWiths.push_back(statement->Slot);
  statement->Body = ParseBlock({"end"});
  FWiths.pop_back();
  ExpectEnd("with");
  return statement;
}

std::unique_ptr<TStatement> TParser::ParseOnError() {
  ++FPos;
  Expect("error", SyntaxError);
  bool resumeNext = Accept("resume");
  if (resumeNext) {
    Expect("next", ExpectedNext);
  } else {
    Expect("goto", SyntaxError);
    // GoTo takes no other target than 0.
    if (!At(TToken::Literal) || !(Current().Value == TVariant(0))) Fail(SyntaxError);
    ++FPos;
  }
  return std::make_unique<TOnError>(resumeNext);
}

std::unique_ptr<TStatement> TParser::ParseExit() {
  ++FPos;
  bool isFor = At("for"), isDo = At("do"), isProcedure = At("sub") || At("function") || At("property");
  // For and Do are counted apart, so Exit For inside a Do works if a For lies further out. Exit
  // Sub, Function and Property are treated alike and need a procedure.
  if ((isFor && FForDepth == 0) || (isDo && FDoDepth == 0) || (isProcedure && FProcedure->IsModule) || !(isFor || isDo || isProcedure))
    Fail(InvalidExit);
  ++FPos;
  return std::make_unique<TExit>(isFor ? TFlow::ExitFor : isDo ? TFlow::ExitDo : TFlow::ExitProcedure);
}

void TParser::ParseReDim(TBlock& block) {
  ++FPos;
  bool preserve = Accept("preserve");
  do {
    auto statement = std::make_unique<TReDim>();
    statement->Preserve = preserve;
    // False instead of FIsExplicit, since ReDim may introduce a name that no Dim has declared.
    statement->Variable = NewName(ExpectName(), false);
    Expect("(", ExpectedOpen);
    do statement->Bounds.push_back(ParseExpression());
    while (Accept(","));
    Expect(")", ExpectedClose);
    block.push_back(std::move(statement));
  } while (Accept(","));
}

void TParser::ParseErase(TBlock& block) {
  ++FPos;
  do {
    auto statement = std::make_unique<TErase>();
    statement->Variable = NewName(ExpectName(), FIsExplicit);
    block.push_back(std::move(statement));
  } while (Accept(","));
}

// ---- expressions

std::unique_ptr<TNameAccess> TParser::NewName(std::string name, bool isExplicit) {
  auto access = std::make_unique<TNameAccess>(std::move(name), isExplicit);
  // The position comes from the token just passed, so callers must have moved beyond the name. The
  // pointer stays good while the tree is moved about, but not if the node is destroyed before
  // Bind.
  FNames.push_back({access.get(), FProcedure, FTokens[FPos - 1].Position});
  return access;
}

TExpressionRef TParser::ParseOnOwnLine() {
  TPosition position = Current().Position;
  return std::make_unique<TOnOwnLine>(position, ParseExpression());
}

TExpressionRef TParser::ParseBinary(int least) {
  TNested nested(*this);
  TExpressionRef left = ParseUnary();
  int terms = 0;
  for (const TOperatorInfo* info; (info = FindOperator(Current())) && info->Level >= least;) {
    // A chain of operators grows in this loop and not by recursion, so TNested does not see how
    // deep its tree becomes. This limit does; joining text has a node of its own and is exempt.
    if (++terms > 2000 && info->Operator != TOperator::Concat) Fail(OutOfMemory);
    ++FPos;
    // Set here or by certain names in ParseFirst, and never cleared by the parser.
    FRuntime.LooksAtErrors |= info->Operator == TOperator::Is;
    // One level higher makes equal operators group from the left: in 10 - 4 - 3 the right side
    // stops at 4, giving 6 - 3. In 1 + 2 * 3 it takes 2 * 3, because level 12 is above 10.
    TExpressionRef right = ParseBinary(info->Level + 1);
    if (info->Operator == TOperator::Concat) left = std::make_unique<TConcat>(std::move(left), std::move(right));
    else left = std::make_unique<TBinary>(info->Operator, std::move(left), std::move(right));
  }
  return left;
}

TExpressionRef TParser::ParseUnary() {
  // Not a = b means Not (a = b), while in Not a And b it covers only a.
  if (Accept("not")) return std::make_unique<TUnary>(Not, ParseBinary(kCompare));
  if (Accept("+")) return ParseBinary(kNegative);
  if (!Accept("-")) return ParseOperand();
  // "^" has a lower level than the sign, so -2 ^ 2 is (-2) ^ 2 = 4. A negated literal is folded
  // into a literal at once.
  TExpressionRef operand = ParseBinary(kNegative);
  if (auto* literal = dynamic_cast<TLiteral*>(operand.get())) return std::make_unique<TLiteral>(Negative(literal->Get()));
  return std::make_unique<TUnary>(Negative, std::move(operand));
}

// What an operand begins with.
TExpressionRef TParser::ParseFirst() {
  const TToken& token = Current();
  if (token.Kind == TToken::Literal) return ++FPos, std::make_unique<TLiteral>(token.Value);
  if (Accept("(")) {
    auto inner = std::make_unique<TBracketed>(ParseExpression());
    Expect(")", ExpectedClose);
    return inner;
  }
  if (At(".")) {
    if (FWiths.empty()) Fail(SyntaxError);
    // The dot itself stays unread; ParseOperand then takes it with the member's name.
    return std::make_unique<TWithObject>(FWiths.back());
  }
  if (Accept("true")) return std::make_unique<TLiteral>(TVariant(true));
  if (Accept("false")) return std::make_unique<TLiteral>(TVariant(false));
  if (Accept("empty")) return std::make_unique<TLiteral>(TVariant());
  if (Accept("null")) return std::make_unique<TLiteral>(TVariant::Null());
  if (Accept("nothing")) return std::make_unique<TLiteral>(TVariant(nullptr));
  // The class name is kept as text and does not go through FNames, so Bind does not see it.
  if (Accept("new")) return std::make_unique<TNewObject>(ExpectName());
  if (At("me")) return ++FPos, std::make_unique<TMe>();
  if (token.Kind != TToken::Name || IsReserved(token)) Fail(ExpectedExpression);
  ++FPos;
  // Only the spelling is compared, so a variable of the same name sets the flag too.
  for (const char* name : {"Err", "IsEmpty", "IsObject", "TypeName", "VarType"}) FRuntime.LooksAtErrors |= Text::Same(token.Text, name);
  return NewName(token.Text, FIsExplicit);
}

// Takes (...) behind an operand. A statement may go on with arguments that only begin with a bracket, Foo (a) & b: then nothing is taken.
bool TParser::TakeBrackets(TExpressionRef& operand, bool isStatement) {
  auto* access = dynamic_cast<TAccess*>(operand.get());
  // Only accesses, bracketed expressions and Me can be followed by brackets; behind other operands
  // they stay unread.
  if (!access && !dynamic_cast<TBracketed*>(operand.get()) && !dynamic_cast<TMe*>(operand.get())) return false;
  size_t start = FPos, names = FNames.size();
  ++FPos;
  TArguments arguments = ParseArguments();
  Expect(")", ExpectedClose);
  // A bracket in a statement is an argument list only if the statement ends there or goes on with
  // "=", "(" or ".". In Foo (a), b the comma shows that (a) is just the first argument, so reading
  // starts over at the bracket.
  if (isStatement && !AtStatementEnd() && !At("=") && !At("(") && !At(".")) {
    FPos = start;
    // The arguments read so far are destroyed on return, so their names must leave FNames, or Bind
    // would follow dangling pointers. They are registered again when read anew.
    FNames.resize(names);
    return false;
  }
  // The operand has brackets already, as in a(1)(2), or is no access, as in Me(1). A new access is
  // wrapped around it.
  if (!access || access->HasBrackets) {
    operand = std::make_unique<TIndexAccess>(std::move(operand));
    access = static_cast<TAccess*>(operand.get());
  }
  access->Arguments = std::move(arguments);
  access->HasBrackets = true;
  return true;
}

TExpressionRef TParser::ParseOperand(bool isStatement) {
  TExpressionRef operand = ParseFirst();
  for (int links = 0;; ++links) {
    // Each link wraps the operand once more, again without recursion that TNested could count.
    if (links > 1000) Fail(OutOfMemory);
    // Inside With, the blank in Foo .Bar makes .Bar an argument and not a member of Foo. The With
    // object itself is excepted, because the dot that begins an indented statement follows a blank
    // too.
    if (At("(")) {
      if (!TakeBrackets(operand, isStatement)) return operand;
    } else if (At(".") && !(isStatement && Current().FollowsBlank && !FWiths.empty() && !dynamic_cast<TWithObject*>(operand.get()))) {
      ++FPos;
      // Reserved words are allowed behind a dot, so x.End and x.Next work.
      if (!At(TToken::Name)) Fail(ExpectedIdentifier);
      operand = std::make_unique<TMemberAccess>(std::move(operand), FTokens[FPos++].Text);
    } else {
      return operand;
    }
  }
}

std::unique_ptr<TAccess> TParser::ParseAccess(bool isStatement) {
  TPosition position = Current().Position;
  TExpressionRef operand = ParseOperand(isStatement);
  auto* access = dynamic_cast<TAccess*>(operand.get());
  if (!access) FailAt(position, ExpectedStatement);
  // Ownership passes to the pointer of the derived type in the next line; without the release both
  // would delete the node.
  operand.release();
  return std::unique_ptr<TAccess>(access);
}

// Up to the closing bracket or the end of the statement. An argument may be left out.
TArguments TParser::ParseArguments() {
  TArguments arguments;
  if (At(")") || AtStatementEnd()) return arguments;
  while (true) {
    // Foo a,,b gives three arguments with Missing in the middle, and a comma at the end adds a
    // missing one. The closing bracket is left for the caller.
    bool isMissing = At(",") || At(")") || AtStatementEnd();
    arguments.push_back(isMissing ? std::make_unique<TLiteral>(Missing()) : ParseExpression());
    if (!Accept(",")) return arguments;
  }
}

}  // namespace Brantex::VB
