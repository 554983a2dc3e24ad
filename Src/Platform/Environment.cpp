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

thread_local std::shared_ptr<IView> tView;

// Calls the thread's own environment, which reads that of the process meanwhile. False: there is none.
template <class TCall>
bool WithView(const TCall& call) {
  if (!tView) return false;
  const std::shared_ptr<IView> view = tView;
  const TScope none(nullptr);
  call(*view);
  return true;
}

std::optional<std::string> Find(std::string_view name) {
  std::optional<std::string> value;
  return WithView([&](IView& view) { value = view.Find(std::string(name)); }) ? value : Given(name);
}

}  // namespace

TScope::TScope(std::shared_ptr<IView> view) : FBefore(std::exchange(tView, std::move(view))) {}

TScope::~TScope() { tView = std::move(FBefore); }

std::string Get(std::string_view name) { return Find(name).value_or(""); }

bool Has(std::string_view name) { return Find(name).has_value(); }

void Set(std::string_view name, std::string_view value) {
  if (WithView([&](IView& view) { view.Change(std::string(name), std::string(value)); })) return;
  std::string entry = std::string(name).append("=").append(value);
  TTable& table = Table();
  std::lock_guard lock(table.Lock);
  auto line = table.Find(name);
  if (line == table.Lines.end()) table.Lines.push_back(std::move(entry));
  else *line = std::move(entry);
}

void Remove(std::string_view name) {
  if (WithView([&](IView& view) { view.Change(std::string(name), {}); })) return;
  TTable& table = Table();
  std::lock_guard lock(table.Lock);
  auto line = table.Find(name);
  if (line != table.Lines.end()) table.Lines.erase(line);
}

std::vector<std::string> All() {
  std::vector<std::string> lines;
  return WithView([&](IView& view) { lines = view.All(); }) ? lines : Given();
}

std::optional<std::string> Given(std::string_view name) {
  TTable& table = Table();
  std::lock_guard lock(table.Lock);
  auto line = table.Find(name);
  return line == table.Lines.end() ? std::nullopt : std::optional(line->substr(name.size() + 1));
}

std::vector<std::string> Given() {
  TTable& table = Table();
  std::lock_guard lock(table.Lock);
  return table.Lines;
}

}  // namespace Brantex::Environment
