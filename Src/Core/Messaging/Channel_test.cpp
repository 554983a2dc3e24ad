#include "Core/Messaging/Channel.h"

#include "Core/Messaging/Messages.h"

namespace Brantex {
namespace {

struct TRecorder : IMessageTarget {
  std::vector<std::string> Titles;
  std::thread::id Thread;
  int Milliseconds = 0;
  std::function<void()> Also;
  bool Rests = true;
  void HandleRest() override { Rests = true; }
  void HandleMessage(const IMessage& message) override {
    Rests = false;
    Thread = std::this_thread::get_id();
    if (auto m = message.As<TCoreBuildSetLogTitleMessage>()) Titles.push_back(m->LogTitle);
    if (Also) Also();
    if (Milliseconds) std::this_thread::sleep_for(std::chrono::milliseconds(Milliseconds));
    if (!Titles.empty() && Titles.back() == "bad") throw Exception("broken handler");
    if (!Titles.empty() && Titles.back() == "worse") throw 1;
  }
};

// Takes the target away before it dies, as every consumer must.
struct TSubscription {
  std::shared_ptr<TMessageDispatcher> Dispatcher = TMessageDispatcherFactory::CreateDispatcher();
  ~TSubscription() {
    Dispatcher->SetChannel(nullptr);
    Dispatcher->SetTarget(nullptr);
  }
};

struct TFixture : ::testing::Test {
  std::shared_ptr<IMessageChannel> Channel = TMessageChannelFactory::CreateChannel();
  std::unique_ptr<TSubscription> Subscribe(TRecorder& target) {
    auto subscription = std::make_unique<TSubscription>();
    subscription->Dispatcher->SetTarget(&target);
    subscription->Dispatcher->SetChannel(Channel);
    return subscription;
  }
  auto SubscribeOnHost(TRecorder& target) {
    MainThread::Adopt();
    MainThread::Open();
    auto dispatcher = TMessageDispatcherFactory::CreateUIDispatcher();
    dispatcher->SetTarget(&target);
    dispatcher->SetChannel(Channel);
    return dispatcher;
  }
};
using Messaging = TFixture;

TEST_F(Messaging, DeliversEveryMessageInOrderToEachSubscriberPastTheBrake) {
  TRecorder one, two;
  auto a = Subscribe(one), b = Subscribe(two);
  b->Dispatcher->SetChannel(Channel);  // a second time changes nothing
  std::jthread poster([&] {
    for (int i = 0; i < 3000; ++i) Channel->Send(TCoreBuildSetLogTitleMessage{.LogTitle = std::to_string(i)});
  });
  poster.join();
  ASSERT_TRUE(Channel->Flush({}, 5000));
  ASSERT_EQ(one.Titles.size(), 3000u);
  EXPECT_EQ(one.Titles.back(), "2999");
  EXPECT_EQ(one.Titles, two.Titles);
  EXPECT_TRUE(one.Rests && two.Rests);
  EXPECT_EQ(TMessagingControl::GetGlobalQueueDepth(), 0);
}

TEST_F(Messaging, MessagesOutliveTheThreadsThatPostedThem) {
  struct : IMessageTarget {
    int Right = 0;
    void HandleMessage(const IMessage& message) override {
      auto m = message.As<TCoreActionSetLogTitleMessage>();
      Right += m && m->ActionID == m->LogTitle && !m->ActionID.empty();
    }
  } target;
  TSubscription d;
  d.Dispatcher->SetTarget(&target);
  d.Dispatcher->SetChannel(Channel);
  constexpr int kThreads = 20, kMessages = 1500;
  for (int t = 0; t < kThreads; t += 4) {  // four at a time, and the next ones free what they leave
    std::vector<std::jthread> posters;
    for (int n = 0; n < 4; ++n) {
      posters.emplace_back([&, n] {
        for (int i = 0; i < kMessages; ++i) {
          const std::string id(size_t(1 + i % 80), char('a' + n));  // some are longer than any ID
          Channel->Send(TCoreActionSetLogTitleMessage{.ActionID = id, .LogTitle = id});
        }
      });
    }
  }
  ASSERT_TRUE(Channel->Flush({}, 20000));
  EXPECT_EQ(target.Right, kThreads * kMessages);
}

TEST_F(Messaging, AFailedHandlerIsReportedAndDeliveryGoesOn) {
  TRecorder target;
  auto d = Subscribe(target);
  std::vector<std::string> errors;
  Channel->SetOnError([&](const std::string& text) { errors.push_back(text); });
  Channel->Send(TCoreBuildSetLogTitleMessage{.LogTitle = "bad"});
  Channel->Send(TCoreBuildSetLogTitleMessage{.LogTitle = "worse"});
  Channel->Send(TCoreBuildSetLogTitleMessage{.LogTitle = "good"});
  ASSERT_TRUE(Channel->Flush({}, 5000));
  EXPECT_THAT(errors, testing::ElementsAre("broken handler", "Unknown failure in a message handler"));
  EXPECT_EQ(target.Titles.back(), "good");
}

TEST_F(Messaging, AHandlerThatPostsDoesNotWaitForItself) {
  TRecorder target;
  auto d = Subscribe(target);
  bool first = true;
  target.Also = [&] {
    if (!std::exchange(first, false)) return;
    for (int i = 0; i < 300; ++i) Channel->Send(TCoreBuildPauseMessage{});
  };
  Channel->Send(TCoreBuildPauseMessage{});
  EXPECT_TRUE(Channel->Flush({}, 5000));
}

TEST_F(Messaging, TheDepthIsZeroOnlyAfterTheLastHandler) {
  TRecorder target;
  target.Milliseconds = 10;
  auto d = Subscribe(target);
  for (const char* title : {"1", "2", "3"}) Channel->Send(TCoreBuildSetLogTitleMessage{.LogTitle = title});
  while (TMessagingControl::GetGlobalQueueDepth() > 0) std::this_thread::yield();
  EXPECT_EQ(target.Titles.size(), 3u);
}

TEST_F(Messaging, ADestroyedDispatcherGivesItsCountBack) {
  TRecorder target;
  target.Milliseconds = 5;
  auto d = Subscribe(target);
  for (int i = 0; i < 60; ++i) Channel->Send(TCoreBuildPauseMessage{});
  d.reset();
  EXPECT_EQ(TMessagingControl::GetGlobalQueueDepth(), 0);
}

TEST_F(Messaging, AHostDispatcherDeliversOnThePumpingThread) {
  TRecorder target;
  auto d = SubscribeOnHost(target);
  Channel->SetOnError([](const std::string& text) { ADD_FAILURE() << text; });
  Channel->Send(TCoreBuildSetLogTitleMessage{.LogTitle = "bad"});
  Channel->Send(TCoreBuildSetLogTitleMessage{.LogTitle = "good"});
  EXPECT_TRUE(Channel->Flush({}, 5000));
  EXPECT_EQ(target.Titles.back(), "good");
  EXPECT_EQ(target.Thread, std::this_thread::get_id());
  d->SetTarget(nullptr);
}

TEST_F(Messaging, AHostDispatcherNeverKeepsItsHostWaiting) {
  TRecorder target;
  auto d = SubscribeOnHost(target);
  auto post = [&] {
    for (int i = 0; i < 150; ++i) Channel->Send(TCoreBuildSetLogTitleMessage{.LogTitle = std::to_string(i)});
    std::this_thread::sleep_for(std::chrono::milliseconds(20));  // the first of them wait for this thread by now
  };
  post();
  d->SetEnabled(false);
  EXPECT_TRUE(Channel->Flush({}, 5000));
  EXPECT_LE(TMessagingControl::GetGlobalQueueDepth(), 20);  // those that it has taken already
  d->SetEnabled(true);
  EXPECT_TRUE(Channel->Flush({}, 5000));
  EXPECT_EQ(target.Titles.back(), "149");
  post();
  d->SetChannel(nullptr);
  d.reset();
  EXPECT_EQ(TMessagingControl::GetGlobalQueueDepth(), 0);
}

TEST_F(Messaging, AProxyNamesItsParentWhenTold) {
  Channel->SetOwnerID("P");
  auto proxy = CreateChannelProxy(Channel);
  proxy->SetOwnerID("C");
  EXPECT_EQ(proxy->GetOwnerID(), "C");
  proxy->SetIncludeParentID(true);
  EXPECT_EQ(proxy->GetOwnerID(), "P,C");
}

}  // namespace
}  // namespace Brantex
