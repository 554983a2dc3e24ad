#include "Core/Process/Pipe.h"

#include <fcntl.h>
#include <poll.h>
#include <signal.h>
#include <sys/ioctl.h>
#include <unistd.h>

#include "Platform/Process.h"

namespace Brantex {

using TClock = std::chrono::steady_clock;
constexpr int kMoment = 60;  // milliseconds

namespace {

// A program of its own reads the rest, since this one may end before.
void ReadOn(const TFileHandle& pipe) {
  try {
    TChild({.Arguments = {"cat"}, .Environment = {"PATH=/usr/bin:/bin"}, .Input = pipe.Get()});
  } catch (const EOSError&) {  // who writes has to live without a reader
  }
}

}  // namespace

TMwPipe::TMwPipe() {
  int ends[2];
  if (pipe2(ends, O_CLOEXEC) != 0) throw EOSError("Could not create pipe handles for redirect : " + SystemMessage(errno), errno);
  Read = TFileHandle(ends[0]);
  Write = TFileHandle(ends[1]);
}

TMwPipeReader::TMwPipeReader(std::vector<TOutput> outputs, TEncoding encoding, std::function<void()> onQuiet)
    : FOnQuiet(std::move(onQuiet)) {
  for (TOutput& output : outputs)
    FSources.push_back({std::move(output.Pipe), {std::move(output.Handler), std::move(output.OnProgress), encoding}});
  FThread = std::thread([this] { Run(); });
}

TMwPipeReader::~TMwPipeReader() {
  FStop.Set();
  FThread.join();
}

void TMwPipeReader::ShutDown(int patience) {
  FPatience = patience;
  FStop.Set();
}

bool TMwPipeReader::IsOpen() const {
  return std::ranges::any_of(FSources, [](const TSource& source) { return source.Pipe.IsOpen(); });
}

void TMwPipeReader::Run() {
  SetThreadName("Program output");
  std::vector<char> buffer(65536);
  std::optional<TClock::time_point> end;  // once the program has ended
  int owed = 0;                           // what was in the pipes then
  bool hasNews = false;
  while (IsOpen() && (!end || owed > 0 || TClock::now() < *end)) {
    std::vector<pollfd> events;
    for (const TSource& source : FSources) events.push_back({source.Pipe.Get(), POLLIN, 0});
    events.push_back({end ? -1 : FStop.Handle(), POLLIN, 0});
    const int ready = poll(events.data(), events.size(), end ? FPatience.load() : hasNews ? kMoment : -1);
    if (ready < 0) continue;
    if (ready == 0 && !end) {
      FOnQuiet();
      hasNews = false;
      continue;
    }
    if (ready == 0) break;
    if (events.back().revents) {
      owed = 0;  // what was read before doesn't count
      for (const TSource& source : FSources) {
        int waiting = 0;
        if (source.Pipe.IsOpen() && ioctl(source.Pipe.Get(), FIONREAD, &waiting) == 0) owed += waiting;
      }
      end = TClock::now() + std::chrono::milliseconds(10 * FPatience);
      continue;
    }
    for (size_t i = 0; i < FSources.size(); ++i) {
      if (!events[i].revents) continue;
      const ssize_t count = read(events[i].fd, buffer.data(), buffer.size());
      if (count <= 0) {
        FSources[i].Pipe.Close();
        continue;
      }
      owed -= int(count);
      FSources[i].Lines.Add({buffer.data(), size_t(count)});
      hasNews = FOnQuiet != nullptr;
    }
  }
  for (TSource& source : FSources) {
    source.Lines.Finish();
    if (source.Pipe.IsOpen()) ReadOn(source.Pipe);
  }
}

void TProgramLines::Finish() {
  Split(FEncoding.Decode(std::exchange(FBytes, {})));
  if (!FCurrentLine.empty()) EndLine();
}

// Decodes whole lines only, since a character may be cut between two pieces of output.
void TProgramLines::Add(std::string_view bytes) {
  const bool big = FEncoding == TEncoding::UTF16BE;
  const size_t width = big || FEncoding == TEncoding::UTF16 ? 2 : 1;
  auto unit = [&](size_t at) {
    auto first = static_cast<unsigned char>(FBytes[at]), last = static_cast<unsigned char>(FBytes[at + width - 1]);
    return width == 1 ? first : big ? first << 8 | last : last << 8 | first;
  };
  size_t searched = FBytes.size() / width * width;
  FBytes += bytes;
  size_t end = FBytes.size() / width * width;
  while (end > searched && unit(end - width) != '\n' && unit(end - width) != '\r') end -= width;
  if (end == searched) return;
  Split(FEncoding.Decode(std::string_view(FBytes).substr(0, end)));
  FBytes.erase(0, end);
}

// Where a terminal's command such as ESC [ 3 2 m ends, of which `start` is the first sign.
static size_t EndOfCommand(std::string_view text, size_t start) {
  const char kind = start + 1 < text.size() ? text[start + 1] : 0;
  size_t end = start + 2;
  if (kind == '[') {
    while (end < text.size() && text[end] >= ' ' && text[end] < '@') ++end;
    return end + 1;
  }
  if (kind == ']') {  // a title or a link, up to BEL or ESC "\"
    while (end < text.size() && uint8_t(text[end]) >= ' ') ++end;
    if (end < text.size() && text[end] == '\x1b') return end + 2;
    return end < text.size() && text[end] == '\a' ? end + 1 : end;
  }
  while (kind >= ' ' && kind < '0' && end < text.size() && text[end] >= ' ' && text[end] < '0') ++end;
  return kind >= ' ' && kind < '0' ? end + 1 : kind >= '0' ? end : start + 1;
}

void TProgramLines::Split(std::string_view text) {
  size_t start = 0;
  for (size_t i = 0; i < text.size(); ++i) {
    const char c = text[i];
    if (static_cast<unsigned char>(c) >= ' ' || c == '\t') {
      if (FAfterCR) Overwrite();
      continue;
    }
    if (i > start) FCurrentLine.append(text, start, i - start);
    if (c == '\0') FCurrentLine += ' ';
    if (c == '\n') EndLine();
    if (c == '\r' && !FCurrentLine.empty()) FAfterCR = true;
    if (c == '\x1b') i = std::min(EndOfCommand(text, i), text.size()) - 1;
    start = i + 1;
  }
  FCurrentLine.append(text, std::min(start, text.size()));
}

void TProgramLines::EndLine() {
  FAfterCR = false;
  FOnLine(std::exchange(FCurrentLine, {}));
}

void TProgramLines::Overwrite() {
  FAfterCR = false;
  const std::string line = std::exchange(FCurrentLine, {});
  if (FOnProgress) FOnProgress(line);
}

TMwPipeWriter::TMwPipeWriter(TFileHandle pipe, TEncoding encoding)
    : FPipe(std::move(pipe)), FEncoding(encoding), FThread([this] { Run(); }) {}

TMwPipeWriter::~TMwPipeWriter() {
  FQueue.Close();
  FStop.Set();
  FThread.join();
}

void TMwPipeWriter::Run() {
  SetThreadName("Program input");
  sigset_t broken;  // a program that has ended makes the write fail, not the engine end
  sigemptyset(&broken);
  sigaddset(&broken, SIGPIPE);
  pthread_sigmask(SIG_BLOCK, &broken, nullptr);
  fcntl(FPipe.Get(), F_SETFL, O_NONBLOCK);
  while (std::optional<std::string> text = FQueue.Pop()) {
    std::string bytes = FEncoding.Encode(*text);
    for (std::string_view rest = bytes; !rest.empty();) {
      ssize_t count = write(FPipe.Get(), rest.data(), rest.size());
      if (count >= 0) {
        rest.remove_prefix(size_t(count));
        continue;
      }
      if (errno != EAGAIN && errno != EINTR) return;
      pollfd events[2] = {{FPipe.Get(), POLLOUT, 0}, {FStop.Handle(), POLLIN, 0}};
      poll(events, 2, -1);
      if (events[1].revents) return;
    }
  }
}

}  // namespace Brantex
