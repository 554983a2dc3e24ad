/*
 * Checks that a token wakes a waiter on another thread, stays cancelled until it is reset, and
 * that Create refuses a class without the owner's side.
 */
#include "Core/Libraries/CancellationToken.h"

using namespace Brantex;

TEST(CancellationToken, WakesAWaiterAndCanBeUsedAgain) {
  TCancellationTokenSource source = TCancellationTokenSourceFactory::Create();
  auto token = source.Token();
  EXPECT_FALSE(token->IsCancelled());
  EXPECT_FALSE(token->WaitFor(0));
  std::thread other([&] { source.Cancel(); });
  // Cancel may run before or after this wait begins; the event stays set, so both orders give
  // true.
  EXPECT_TRUE(token->WaitFor(10000));
  other.join();
  EXPECT_TRUE(token->WaitFor(0)) << "a cancelled token wakes every later waiter too";
  EXPECT_TRUE(token->IsCancelled());
  source.Reset();
  EXPECT_FALSE(token->IsCancelled());
  EXPECT_FALSE(token->WaitFor(0));
}

TEST(CancellationToken, ARegisteredClassMustBeManageable) {
  struct THalfToken : TCancellationTokenBase, ICancellationToken {
    int GetHandle() const override { return -1; }
    bool IsCancelled() const override { return false; }
    bool WaitFor(int) override { return false; }
  };
  using namespace TCancellationTokenSourceFactory;
  using TBase = std::shared_ptr<TCancellationTokenBase>;
  RegisterTokenClass([]() -> TBase { return std::make_shared<THalfToken>(); });
  // The registered maker outlives the test, so without this later calls of Create would go on
  // failing.
  TFinally restoring([] { RegisterTokenClass([]() -> TBase { return std::make_shared<TCancellationToken>(); }); });
  EXPECT_THROW(Create(), Exception);
}
