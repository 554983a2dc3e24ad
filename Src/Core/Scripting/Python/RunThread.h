#pragma once
#include <unistd.h>

#include <future>

#include "Core/Scripting/KeptObjects.h"
#include "Platform/Threads.h"

namespace Brantex::Python {

// The thread of a run as its script sees it. Python works on a thread of its own, so that a stop ends the run whatever Python is doing. But
// the objects of the engine belong to the run: its thread keeps them for the script and makes all calls on them.
class TRunThread {
 public:
  // Makes the calls of the script until it has ended or a stop is requested.
  void Serve(const std::stop_token& stop);
  void EndServing() { FCalls.Close(); }  // from the script's thread
  void Leave();                          // refuses all calls from now on and lets go of the objects

  bool IsInCopy() const { return getpid() != FProcess; }  // made by fork: it can't reach the run

  // From any thread. Call raises what the function raises; it and Find also raise once the run has left.
  void Call(std::function<void()> function);
  int Keep(std::shared_ptr<TObject> object);  // under a number
  std::shared_ptr<TObject> Find(int number);
  void Drop(int number);

 private:
  const int FProcess = getpid();
  TMessageQueue<std::packaged_task<void()>> FCalls;
  std::mutex FLock;  // guards the rest
  bool FHasLeft = false;
  TKeptObjects FObjects;
  std::vector<std::shared_ptr<TObject>> FDropped;  // until the run's thread has time to free them
};

}  // namespace Brantex::Python
