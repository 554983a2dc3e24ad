#pragma once
#include <memory>

#include "Platform/Threads.h"

namespace Brantex {

// Tells an operation on another thread to give up. Who waits for other things too polls the handle, which is readable while the token is
// cancelled.
class ICancellationToken {
 public:
  virtual ~ICancellationToken() = default;
  virtual int GetHandle() const = 0;  // the same for the token's whole life
  virtual bool IsCancelled() const = 0;
  virtual bool WaitFor(int milliseconds = kForever) = 0;  // true when it was cancelled within the time
};

// The owner's side of a token.
class ICancellationTokenManage : public ICancellationToken {
 public:
  virtual void Reset() = 0;
  virtual void Cancel() = 0;
};

// What a class of tokens derives from to be registered.
class TCancellationTokenBase {
 public:
  virtual ~TCancellationTokenBase() = default;
};

class TCancellationToken : public TCancellationTokenBase, public ICancellationTokenManage {
 public:
  ~TCancellationToken() override { FEvent.Set(); }  // wakes who still waits on the bare handle
  int GetHandle() const override { return FEvent.Handle(); }
  bool IsCancelled() const override { return FEvent.IsSet(); }
  bool WaitFor(int milliseconds = kForever) override { return FEvent.Wait(milliseconds); }
  void Reset() override { FEvent.Reset(); }
  void Cancel() override { FEvent.Set(); }

 private:
  TEvent FEvent{TEvent::ManualReset};
};

// Makes a token, cancels it and hands out its read side:
//
//   TCancellationTokenSource source = TCancellationTokenSourceFactory::Create();
//   std::stop_callback stopping(stop, [&] { source.Cancel(); });
//   client->Get(request, source.Token());
class TCancellationTokenSource {
 public:
  explicit TCancellationTokenSource(std::shared_ptr<ICancellationTokenManage> token) : FToken(std::move(token)) {}
  void Reset() { FToken->Reset(); }
  void Cancel() { FToken->Cancel(); }
  std::shared_ptr<ICancellationToken> Token() const { return FToken; }

 private:
  std::shared_ptr<ICancellationTokenManage> FToken;
};

namespace TCancellationTokenSourceFactory {

using TCancellationTokenClass = std::shared_ptr<TCancellationTokenBase> (*)();  // makes a token of its class

void RegisterTokenClass(TCancellationTokenClass value);  // at start-up, in place of TCancellationToken
TCancellationTokenSource Create();                       // raises Exception when the registered class lacks one of the interfaces

}  // namespace TCancellationTokenSourceFactory
}  // namespace Brantex
