#pragma once
#include <string>
#include <string_view>
#include <vector>

// The environment variables of the engine, which every program that it starts gets too. A table of our own, filled from the process's environment
// once: changing the real one would pull it away under a library that reads it on another thread. Names compare exactly.
namespace Brantex::Environment {

std::string Get(std::string_view name);  // empty when there is none
bool Has(std::string_view name);
void Set(std::string_view name, std::string_view value);
void Remove(std::string_view name);
std::vector<std::string> All();  // "NAME=value", in the order in which they came

}  // namespace Brantex::Environment
