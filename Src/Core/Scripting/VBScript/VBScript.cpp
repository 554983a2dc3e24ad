/*
 * Connects the host's calls to the parser and the runtime. Compile parses the sources, binds them
 * together and remembers the starting state; Run, Call and Evaluate then go through Do, which
 * enters the runtime, checks for a stop and has exceptions given their place in the script. All of
 * them share one runtime, so what Run leaves in the globals is what Call and Evaluate see, until
 * Reset.
 */
#include "Core/Scripting/VBScript/VBScript.h"

#include "Core/Scripting/VBScript/Parser.h"

namespace Brantex {

using namespace VB;

class TVBScript::TImpl {
 public:
  explicit TImpl(std::stop_token stop) : Runtime(std::move(stop)) { Scope.IsModule = true; }

  // What the host asks for, with errors in the one form that it knows.
  template <class F>
  auto Do(TPosition position, F action) {
    Runtime.Enter();
    Runtime.CheckStop();
    TFrame frame(Runtime, Scope);
    try {
      return action(frame);
    } catch (const std::exception&) {
      Runtime.Locate(frame, position);
    }
  }

  TRuntime Runtime;
  TProcedure Scope;
  std::vector<const TProcedure*> Modules;
  std::string ExpressionText;
  std::shared_ptr<const TExpression> Expression;  // the last one: a condition in a loop is asked again and again
};

TVBScript::TVBScript(std::stop_token stop) : FImpl(std::make_unique<TImpl>(std::move(stop))) {}
TVBScript::~TVBScript() { FImpl->Runtime.Enter(); }

void TVBScript::AddItem(std::string_view name, const TVariant& object, bool globalMembers) {
  FImpl->Runtime.AddItem(name, object, globalMembers);
}

void TVBScript::OnDoubt(std::function<void(const TDoubtfulName&)> judge) { FImpl->Runtime.OnDoubt = std::move(judge); }

std::vector<TDoubtfulName> TVBScript::Doubts() const {
  std::vector<TDoubtfulName> doubts;
  for (const auto& procedure : FImpl->Runtime.Procedures) doubts.insert(doubts.end(), procedure->Doubts.begin(), procedure->Doubts.end());
  return doubts;
}

void TVBScript::Compile(std::vector<TVBSource> sources) {
  TParser parser(FImpl->Runtime);
  for (const TVBSource& source : sources) {
    try {
      FImpl->Modules.push_back(&parser.ParseSource(source.Name, source.Text, source.FirstLine));
    } catch (EScriptError& error) {
      error.Unit = source.Name;
      throw;
    }
  }
  // Waits for the last source, so that a procedure can call one that a later source declares.
  parser.Bind();
  FImpl->Runtime.RememberStart();
}

void TVBScript::Reset(std::stop_token stop) {
  FImpl->Runtime.Enter();
  FImpl->Runtime.Reset(std::move(stop));
}

void TVBScript::Run() {
  FImpl->Do({}, [&](TFrame&) {
    for (const TProcedure* module : FImpl->Modules) {
      TFrame frame(FImpl->Runtime, *module);
      FImpl->Runtime.Run(frame);
    }
  });
}

bool TVBScript::HasProcedure(std::string_view name) const {
  auto it = FImpl->Runtime.Globals.find(name);
  return it != FImpl->Runtime.Globals.end() && it->second.Procedure;
}

TVariant TVBScript::Call(std::string_view name, std::vector<TVariant>& arguments) {
  return FImpl->Do({}, [&](TFrame&) {
    // Comes first because the next line uses the result of find without looking at it.
    if (!HasProcedure(name)) Fail(TypeMismatch, name);
    return FImpl->Runtime.Call(*FImpl->Runtime.Globals.find(name)->second.Procedure, nullptr, arguments);
  });
}

TVariant TVBScript::Evaluate(std::string_view expression) {
  return FImpl->Do({1, 1}, [&](TFrame& frame) {
    if (!FImpl->Expression || FImpl->ExpressionText != expression) {
      FImpl->Scope.Doubts.clear();
      FImpl->Expression = TParser(frame.Runtime).ParseExpression(expression, frame.Procedure, &FImpl->Scope.Doubts);
      // Set only after the parse: if that throws, the old text still goes with the old expression.
      FImpl->ExpressionText = expression;
    }
    frame.Runtime.Judge(frame.Procedure);
    // The expression may call the host, which may call Evaluate with another text and so replace
    // the member; this copy keeps the tree alive until Take is done.
    const auto held = FImpl->Expression;
    return Take(*held, frame);
  });
}

}  // namespace Brantex
