#pragma once
#include "Core/Actions/Base.h"

namespace Brantex {

enum class TNameKind {
  GroupVariable,
  Parameter,
  ProjectVariable,
  FileSet,
  PropertySet,
  SystemVariable,
  EnvironmentVariable,
  Function,
  Constant,
  Object,
  Method,
  Property
};

// A name that fits where somebody writes.
struct TOfferedName {
  TNameKind Kind;
  std::string Name;    // as it is shown, and as further letters narrow it
  std::string Detail;  // beside it: a variable's value or comment, a method's parameters; never of a secret
  std::string Help;    // a sentence: what it does for the reader
  std::string Insert;  // what takes the place of the piece before the cursor: right in this language, signs around it included
  size_t Back = 0;     // how far before the end of Insert the cursor belongs: between the parentheses of a call with arguments
};

struct TNameQuestion {
  std::string Text;   // of the whole field
  size_t Cursor = 0;  // in it, as all positions in UTF-16 units
  PProject Project;
  PAction Action;           // whose field it is; null in a field of the project's own
  std::string Language;     // of a script; empty: a text with expressions
  std::string Script;       // the event that a script is for, which gives its parameters; the condition is one of them
  bool IsAskedFor = false;  // by Ctrl+Space or the field's button: also where nothing says yet that a name is meant
};

struct TOfferedNames {
  // The piece of the text that a taken name replaces. It begins behind "%", "$(" and ".", so that what stands there up to the cursor is what was typed of
  // the name, and ends behind the closing sign where there is one.
  size_t From = 0, To = 0;
  std::vector<TOfferedName> Names;  // that begin with what stands there, then those that have it; the nearest first
  std::string Call;  // of the function in whose parentheses the cursor stands: "GetValueFromIniFile(FileName, Section, Name, Default)"
  std::string CallHelp;
  int Argument = -1;  // of Call, at which the cursor stands
};

// Of variables and sets those kinds that the options choose (TMwVariableOptions). At most 10 ms in a project of 10,000 variables and 5,000 actions.
TOfferedNames OfferNames(const TNameQuestion& question);

}  // namespace Brantex
