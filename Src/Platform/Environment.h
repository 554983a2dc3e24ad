#pragma once
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// The environment variables of the engine, which every program that it starts gets too. A table of our own, filled from the process's environment
// once: changing the real one would pull it away under a library that reads it on another thread. Names compare exactly.
namespace Brantex::Environment {

// A thread that runs an action sees what that action sees, and so do the programs that it starts.
std::string Get(std::string_view name);  // empty when there is none
bool Has(std::string_view name);
void Set(std::string_view name, std::string_view value);
void Remove(std::string_view name);
std::vector<std::string> All();  // "NAME=value", in the order in which they came

// What the process itself has, whatever the thread does.
std::optional<std::string> Given(std::string_view name);
std::vector<std::string> Given();

// The environment of one action.
class IView {
 public:
  virtual ~IView() = default;
  virtual std::optional<std::string> Find(const std::string& name) = 0;
  virtual void Change(const std::string& name, const std::optional<std::string>& value) = 0;  // none: it goes
  virtual std::vector<std::string> All() = 0;
};

// While it exists, its thread sees that environment; none: the process's own.
class TScope {
 public:
  explicit TScope(std::shared_ptr<IView> view);
  ~TScope();
  TScope(const TScope&) = delete;
  TScope& operator=(const TScope&) = delete;

 private:
  std::shared_ptr<IView> FBefore;
};

}  // namespace Brantex::Environment
