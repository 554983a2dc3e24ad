#include "Hosts/Copy/Robocopy.h"
#include "Hosts/Copy/Xcopy.h"
#include "Platform/Threads.h"

// The program that the robocopy and xcopy actions run. Its name says which of the two it is.
int main(int argc, char** argv) {
  using namespace Brantex;
  std::setvbuf(stdout, nullptr, _IOFBF, 1 << 16);  // one write for each of many small files would take longer than the files
  const std::jthread showing([](std::stop_token stop) {
    for (TEvent never; !stop.stop_requested(); never.Wait(stop, 50)) std::fflush(stdout);
  });
  const std::vector<std::string> arguments(argv + 1, argv + argc);
  const bool isXcopy = FileOps::NameOf(argv[0]) == "xcopy";
  StopOnSignals();
  try {
    return isXcopy ? Xcopy(arguments) : TRobocopy(arguments).Run();
  } catch (TStopped) {
    return isXcopy ? 2 : TRobocopy::Fatal;
  } catch (const std::exception& e) {
    std::puts((std::string("ERROR : ") + e.what()).c_str());
    return isXcopy ? 4 : TRobocopy::Fatal;
  }
}
