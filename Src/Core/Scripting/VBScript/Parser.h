#pragma once
#include "Core/Scripting/VBScript/Statements.h"

namespace Brantex::VB {

bool IsReservedWord(std::string_view word);  // which can't name anything of the script

// Turns source text into what the runtime runs. Names get their meaning only when all sources are read: call Bind then. Compile errors are
// EScriptError with a position.
class TParser {
 public:
  explicit TParser(TRuntime& runtime) : FRuntime(runtime) {}

  // Adds the declarations to the global scope and returns the code that stands outside of procedures.
  const TProcedure& ParseSource(const std::string& unit, std::string_view text, int firstLine);
  void Bind();

  // One expression, as the code of a running procedure would read it.
  TExpressionRef ParseExpression(std::string_view text, const TProcedure& procedure, std::vector<TDoubtfulName>* doubts = nullptr);
  // Code that a running procedure executes, as a part of it or in the global scope. It may declare again what there is.
  const TProcedure& ParseExecuted(std::string_view text, const TProcedure& caller, bool isGlobal);

 private:
  struct TNested;
  struct TUsedName {
    TNameAccess* Access = nullptr;
    TProcedure* Procedure = nullptr;
    TPosition Position;
    bool IsOfLoop = false;
  };
  enum class TScope { Public, Private, Default };

  // Tokens
  const TToken& Current() const { return FTokens[FPos]; }
  const TToken& Peek() const { return FTokens[std::min(FPos + 1, FTokens.size() - 1)]; }
  bool At(TToken::TKind kind) const { return Current().Kind == kind; }
  bool At(std::string_view word) const { return Current().Is(word); }
  bool AtStatementEnd() const;
  bool Accept(std::string_view word);
  void Expect(std::string_view word, int error);
  void ExpectEnd(std::string_view word);  // End Sub, ...
  std::string ExpectName();
  [[noreturn]] void Fail(int number) const { FailAt(Current().Position, number); }

  // Declarations
  void ParseDeclaration();
  void ParseVariables(bool isPublic);
  void ParseConstants();
  void ParseProcedure(TScope scope);
  void ParseProperty(TScope scope);
  void ParseClass();
  TProcedure& ParseBody(const std::string& name, std::string_view kind);
  TMember& AddMember(const std::string& name, bool isPublic);
  void MakeDefault(const TMember& member);
  void AddGlobal(const std::string& name, TGlobal global);
  TVariant ParseLiteral();

  // Statements
  TBlock ParseBlock(std::initializer_list<std::string_view> ends);
  TBlock ParseInlineBlock();
  void ParseStatement(TBlock& block);
  std::unique_ptr<TStatement> ParseKeyword();
  std::unique_ptr<TStatement> ParseCallOrAssignment();
  std::unique_ptr<TStatement> ParseSet();
  std::unique_ptr<TStatement> ParseCall();
  std::unique_ptr<TStatement> ParseIf();
  std::unique_ptr<TStatement> ParseSelect();
  std::unique_ptr<TStatement> ParseDo();
  std::unique_ptr<TStatement> ParseWhile();
  std::unique_ptr<TStatement> ParseFor();
  std::unique_ptr<TStatement> ParseForEach();
  std::unique_ptr<TStatement> ParseWith();
  std::unique_ptr<TStatement> ParseOnError();
  std::unique_ptr<TStatement> ParseExit();
  void ParseReDim(TBlock& block);
  void ParseErase(TBlock& block);

  // Expressions
  TExpressionRef ParseExpression() { return ParseBinary(1); }
  TExpressionRef ParseOnOwnLine();
  TExpressionRef ParseBinary(int least);
  TExpressionRef ParseUnary();
  TExpressionRef ParseOperand(bool isStatement = false);
  TExpressionRef ParseFirst();
  std::unique_ptr<TAccess> ParseAccess(bool isStatement);
  bool TakeBrackets(TExpressionRef& operand, bool isStatement);
  TArguments ParseArguments();
  std::unique_ptr<TNameAccess> NewName(std::string name, bool isExplicit);
  std::unique_ptr<TNameAccess> ParseLoopVariable();
  TBlock ParseLoopBody();
  static void NoteDoubt(const TUsedName& name, bool isDeclared, std::vector<TDoubtfulName>& doubts);

  TRuntime& FRuntime;
  std::string FUnit;
  std::vector<TToken> FTokens;
  size_t FPos = 0;
  TPosition FLastName;  // of the name that ExpectName took
  bool FIsExplicit = false, FIsExecuted = false;
  TProcedure* FProcedure = nullptr;
  TClassInfo* FClass = nullptr;
  std::vector<size_t> FWiths;  // the slots of the With blocks around the current place
  int FForDepth = 0, FDoDepth = 0, FDepth = 0;
  std::vector<TUsedName> FNames;
};

}  // namespace Brantex::VB
