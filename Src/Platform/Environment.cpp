#include "Platform/Environment.h"

#include <unistd.h>

#include <mutex>

namespace Brantex::Environment {
namespace {

struct TTable {
  std::mutex Lock;
  std::vector<std::string> Lines;
  TTable() {
    for (char** entry = environ; entry && *entry; ++entry) {
      if (std::strchr(*entry, '=')) Lines.emplace_back(*entry);
    }
  }
  auto Find(std::string_view name) {
    return std::find_if(Lines.begin(), Lines.end(), [&](const std::string& line) {
      return line.size() > name.size() && line[name.size()] == '=' && line.compare(0, name.size(), name) == 0;
    });
  }
};
TTable& Table() {
  static auto* table = new TTable;  // outlives every thread
  return *table;
}

}  // namespace

std::string Get(std::string_view name) {
  TTable& table = Table();
  std::lock_guard lock(table.Lock);
  auto line = table.Find(name);
  return line == table.Lines.end() ? std::string() : line->substr(name.size() + 1);
}

bool Has(std::string_view name) {
  TTable& table = Table();
  std::lock_guard lock(table.Lock);
  return table.Find(name) != table.Lines.end();
}

void Set(std::string_view name, std::string_view value) {
  std::string entry = std::string(name).append("=").append(value);
  TTable& table = Table();
  std::lock_guard lock(table.Lock);
  auto line = table.Find(name);
  if (line == table.Lines.end()) table.Lines.push_back(std::move(entry));
  else *line = std::move(entry);
}

void Remove(std::string_view name) {
  TTable& table = Table();
  std::lock_guard lock(table.Lock);
  auto line = table.Find(name);
  if (line != table.Lines.end()) table.Lines.erase(line);
}

std::vector<std::string> All() {
  TTable& table = Table();
  std::lock_guard lock(table.Lock);
  return table.Lines;
}

}  // namespace Brantex::Environment
