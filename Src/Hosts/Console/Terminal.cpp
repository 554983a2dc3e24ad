#include "Hosts/Console/Terminal.h"

#include <unistd.h>

#include <cstdio>

namespace Brantex {
namespace {

void WriteToTerminal(int terminal, std::string_view text) {
  while (!text.empty()) {
    const ssize_t written = write(terminal, text.data(), text.size());
    if (written < 0 && errno != EINTR) return;
    if (written > 0) text.remove_prefix(size_t(written));
  }
}

struct TGuardedTerminal {
  int File;
  TTerminalFilter Filter;
};

ssize_t WriteGuarded(void* cookie, const char* text, size_t size) {
  auto& terminal = *static_cast<TGuardedTerminal*>(cookie);
  WriteToTerminal(terminal.File, terminal.Filter.Pass({text, size}));
  return ssize_t(size);
}

void Guard(FILE*& stream, TGuardedTerminal& terminal, int buffering) {
  if (!isatty(terminal.File)) return;
  std::fflush(stream);
  FILE* const guarded = fopencookie(&terminal, "w", {.read = nullptr, .write = WriteGuarded, .seek = nullptr, .close = nullptr});
  if (!guarded) return;
  std::setvbuf(guarded, nullptr, buffering, BUFSIZ);
  stream = guarded;
}

}  // namespace

std::string TTerminalFilter::Pass(std::string_view text) {
  const std::string all = std::exchange(FRest, {}) + std::string(text);
  std::string out;
  for (size_t i = 0; i < all.size(); ++i) {
    const auto c = static_cast<unsigned char>(all[i]);
    if (c == '\033') {
      size_t end = i + 1;
      if (end < all.size() && all[end] == '[') end = all.find_first_not_of("0123456789;", end + 1);
      if (end >= all.size() && all.size() - i < 32) return FRest = all.substr(i), out;
      if (end < all.size() && end > i + 1 && all[end] == 'm') {
        out.append(all, i, end + 1 - i);
        i = end;
        continue;
      }
    }
    if (c == 0xC2) {  // control signs of another set have two bytes
      if (i + 1 == all.size()) return FRest = all.substr(i), out;
      const auto next = static_cast<unsigned char>(all[i + 1]);
      if (next < 0xA0) {
        out.append("^[").append(1, char(next - 0x40));
        ++i;
        continue;
      }
    }
    if (c == 0x7F || (c < ' ' && c != '\n' && c != '\t')) out.append("^").append(1, char(c ^ 0x40));
    else out += all[i];
  }
  return out;
}

void GuardTerminals() {
  static auto& output = *new TGuardedTerminal{STDOUT_FILENO, {}};  // never freed: the last lines come when all else is gone
  static auto& errors = *new TGuardedTerminal{STDERR_FILENO, {}};
  Guard(stdout, output, _IOLBF);
  Guard(stderr, errors, _IONBF);
}

void EraseTerminalLine() {
  std::fflush(stdout);
  WriteToTerminal(STDOUT_FILENO, "\r\033[K");
}

}  // namespace Brantex
