#pragma once
#include <memory>
#include <stop_token>
#include <string>

#include "Core/Scripting/TextStream.h"

namespace Brantex {

// A program that a script started with Exec: its streams, its end.
class TScriptProgram : public TScriptObject {
 public:
  CORVANE_CLASS(TScriptProgram)
  class TProgram;
  TScriptProgram(const std::string& command, std::stop_token stop);
  int GetStatus();  // 0 while it runs, then 1
  int GetExitCode();
  int GetProcessID();
  void Terminate();
  std::shared_ptr<TTextStream> GetStdIn() { return FStdIn; }
  std::shared_ptr<TTextStream> GetStdOut() { return FStdOut; }
  std::shared_ptr<TTextStream> GetStdErr() { return FStdErr; }

 private:
  std::shared_ptr<TProgram> FProgram;
  std::shared_ptr<TTextStream> FStdIn, FStdOut, FStdErr;
};

// The environment that the programs of the engine get. Names are found without case where none is written so.
class TScriptEnvironment : public TScriptObject {
 public:
  CORVANE_CLASS(TScriptEnvironment)
  int GetCount();
  std::string GetItem(std::string name);
  void SetItem(std::string name, std::string value);
  void Remove(std::string name);
  bool Enumerate(std::vector<TVariant>& items) override;  // "NAME=value"
};

// "WScript.Shell": runs programs. A command that uses what only a shell knows, such as pipes, goes through /bin/sh; any other starts
// directly.
class TScriptShell : public TScriptObject {
 public:
  CORVANE_CLASS(TScriptShell)
  explicit TScriptShell(std::stop_token stop) : FStop(std::move(stop)) {}
  TVariant Run(std::vector<TVariant>& arguments);  // command [, window style [, wait]]; the exit code when it waits, else 0
  TVariant Exec(std::string command) { return New<TScriptProgram>(command, FStop); }
  TVariant Environment(std::vector<TVariant>& arguments);  // [kind]; there is only one
  std::string ExpandEnvironmentStrings(std::string text);  // %NAME%; an unknown name stays
  std::string GetCurrentDirectory();
  void SetCurrentDirectory(std::string path);  // of the whole engine

 private:
  std::stop_token FStop;
};

}  // namespace Brantex
