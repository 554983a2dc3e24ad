#pragma once
#include <optional>
#include <string>
#include <vector>

#include "Core/Packages/ActionService.h"

namespace Brantex {

class TMwAction;

// A piece of what people read of actions and of what else a project may hold. The runner prints it, the editor shows it beside the work.
struct THelpPart {
  enum TKind { Title, Heading, Text, Rows, Object, Sample } Kind;
  using TRows = std::vector<std::pair<std::string, std::string>>;
  std::string Words = {};  // of an object its stored name, of a sample the lines of a project
  TRows Names = {};        // each with what it is; a text may have several lines
  std::string About = {};  // of an object
};
using THelp = std::vector<THelpPart>;  // a page, from top to bottom

THelp HelpOnType(const TMwActionTypeData& type);
std::string SummaryOf(const TMwActionTypeData& type);
// For who writes an event script of the action: when it runs, and what follows from what it changes. Empty for an event that nobody knows.
std::string HelpOfEvent(TMwAction& action, std::string_view event);
std::string StoredNameOf(const TMwActionTypeData& type);  // empty when its package doesn't make one

std::vector<std::string> HelpTopics();  // what there is beside action types: "filters", "functions" ...
// By its name; else all about an object that stands in an action, by its stored name. None when there is nothing called so.
std::optional<THelp> HelpOnTopic(const std::string& name);

}  // namespace Brantex
