#include "Core/Scripting/Python/RunThread.h"

namespace Brantex::Python {

void TRunThread::Serve(const std::stop_token& stop) {
  while (!stop.stop_requested()) {
    auto call = FCalls.Pop(stop);
    if (!call) return;
    std::vector<std::shared_ptr<TObject>> dropped;
    {
      std::lock_guard lock(FLock);
      dropped.swap(FDropped);
    }
    (*call)();
  }
}

void TRunThread::Leave() {
  FCalls.Close();
  FCalls.Clear();
  TKeptObjects objects;
  std::vector<std::shared_ptr<TObject>> dropped;
  std::lock_guard lock(FLock);
  FHasLeft = true;
  objects.Swap(FObjects);
  dropped.swap(FDropped);
}

void TRunThread::Call(std::function<void()> function) {
  if (IsInCopy()) throw Exception("A copy of the process, made by fork, can't reach the run");
  std::packaged_task<void()> task(std::move(function));
  auto done = task.get_future();
  FCalls.Push(std::move(task));
  try {
    done.get();
  } catch (const std::future_error&) {  // nobody will make the call
    throw HasEnded();
  }
}

int TRunThread::Keep(std::shared_ptr<TObject> object) {
  std::lock_guard lock(FLock);
  return FHasLeft ? 0 : FObjects.Keep(std::move(object));
}

std::shared_ptr<TObject> TRunThread::Find(int number) {
  std::lock_guard lock(FLock);
  return FObjects.Find(number);
}

void TRunThread::Drop(int number) {
  std::lock_guard lock(FLock);
  if (auto object = FObjects.Drop(number)) FDropped.push_back(std::move(object));
}

}  // namespace Brantex::Python
