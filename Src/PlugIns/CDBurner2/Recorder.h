#pragma once
#include <optional>
#include <string>
#include <vector>

namespace Brantex {

class TMwCDBurnerBaseAction;

struct TRecorder {
  std::string Device, Product;
  std::string Name() const { return Device + " " + Product; }
};

// How the settings call a recorder: "/dev/sr0 DVD-RW DRIVE", or "stdio:/path/disc.img" for a file that serves as a disc. A name from a
// machine with drive letters is known as one, but no recorder has it.
namespace TRecorders {
bool IsName(const std::string& text);
std::vector<TRecorder> Find(TMwCDBurnerBaseAction& action);  // those of this machine
// What the burning program takes. None when nothing answers to the name. It would write over any device that it is told to, so only
// recorders and plain files are let through.
std::optional<std::string> AddressOf(const std::string& name, const std::vector<TRecorder>& recorders);
}  // namespace TRecorders

}  // namespace Brantex
