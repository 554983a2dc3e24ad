#pragma once
#include <tuple>

#include "Core/Interfaces.h"

namespace Brantex {

struct TWantedText {
  std::string Text;
  bool MatchesCase = false, IsWholeWord = false;
};

// One place where a project holds the text.
struct TFoundText {
  std::string ActionID;       // none: something else has it
  std::string Property;       // of the action, or its script; without an action the name of what has it
  int Number = 0;             // of the places in the same property
  bool Stays = false;         // it is no text to replace: a number, or only the name of a variable, which is renamed with all that uses it
  std::string Whole = {};     // the text around it
  size_t Start = 0, End = 0;  // in that, in bytes, to the one behind
  std::string Language = {};  // of a script
  std::string Name = {};      // the variable's that stays
  bool operator==(const TFoundText& other) const {
    return std::tie(ActionID, Property, Number, Stays) == std::tie(other.ActionID, other.Property, other.Number, other.Stays);
  }
};

// In all that the project's file holds, but for secrets; what actions have comes first.
std::vector<TFoundText> FindText(const PProject& project, const TWantedText& wanted);

// Puts another text into all of them, or into the one at an index of that list. Returns how many were replaced.
int ReplaceText(const PProject& project, const TWantedText& wanted, const std::string& with, std::optional<size_t> at = {});

}  // namespace Brantex
