/*
 * Checks which object a name and a kind lead to in the list of project objects, and how threads
 * share one. AcquireObject() makes the calling thread the holder, and other threads wait until it
 * has called ReleaseObject() as often as it acquired. The threaded tests use flags, a barrier and
 * short sleeps to make the threads meet at the wanted moment.
 */
#include "Core/ProjectObjects/List.h"

#include <barrier>

#include "Core/ProjectObjects/Service.h"
#include "Platform/StopScope.h"

namespace Brantex {
namespace {

struct TNamed : TObject, IProjectObject {
  TNamed(std::string name, std::string category) : Name(std::move(name)), Category(std::move(category)) {}
  std::string GetCategory() const override { return Category; }
  std::string GetName() const override { return Name; }
  void SetName(const std::string& name) override { Name = name; }
  void Reset() override { ++Resets; }
  std::string Name, Category;
  int Resets = 0;
};

TEST(ProjectObjectList, TheFirstObjectOfANameAndKindStays) {
  auto list = New<TMwProjectObjectList>();
  auto files = New<TNamed>("fs1", "FileSetObject"), again = New<TNamed>("FS1", "FileSetObject"),
       values = New<TNamed>("fs1", "PropertySetObject");
  list->AddObject(files);
  list->AddObject(again);
  list->AddObject(values);
  // FS1 and fs1 count as the same name, so the second file set is not added; the third object has
  // the same name but another kind.
  EXPECT_EQ(list->GetCount(), 2);
  EXPECT_EQ(list->GetObjectByName("FS1", "filesetobject"), files);
  EXPECT_FALSE(list->IsDuplicateObject("", "FileSetObject"));
  EXPECT_EQ(list->AcquireObject("none", "FileSetObject"), nullptr);
  list->DeleteObject("fs1", "FileSetObject");
  EXPECT_EQ(list->FindObjectByName("fs1"), values);
  EXPECT_THROW(list->ProjectObjects(1), Exception);
}

TEST(ProjectObjectList, OneThreadAtATimeHoldsAnObjectEvenWhenItIsDeletedMeanwhile) {
  auto list = New<TMwProjectObjectList>();
  list->AddObject(New<TNamed>("a", "ListObject"));
  PProjectObject object = list->AcquireObject("a", "ListObject");
  ASSERT_EQ(list->AcquireObject("a", "ListObject"), object);  // the holder gets it again
  std::atomic<bool> asking = false, held = false;
  std::jthread other([&] {
    EXPECT_FALSE(list->ReleaseObject(object));  // not this thread's to release
    asking = true;
    list->AcquireObject("a", "ListObject");
    held = true;
    EXPECT_TRUE(list->ReleaseObject(object));
  });
  while (!asking) std::this_thread::yield();
  // The flag is set just before the other thread asks, so the pause gives it time to be really
  // waiting when the object is deleted.
  std::this_thread::sleep_for(std::chrono::milliseconds(100));
  list->DeleteObject("a", "ListObject");
  EXPECT_TRUE(list->ReleaseObject(object));
  EXPECT_FALSE(held);
  // The object was acquired twice, so only this second release lets the other thread go on.
  EXPECT_TRUE(list->ReleaseObject(object));
  other.join();
  EXPECT_TRUE(held);
  EXPECT_FALSE(list->ReleaseObject(object));
}

TEST(ProjectObjectList, TwoThreadsNeverWaitForEachOther) {
  auto list = New<TMwProjectObjectList>(), otherList = New<TMwProjectObjectList>();
  list->AddObject(New<TNamed>("a", "ListObject"));
  otherList->AddObject(New<TNamed>("b", "ListObject"));
  std::barrier bothHoldOne(2);
  std::atomic<int> users = 0, most = 0, done = 0;
  const auto branch = [&](TMwProjectObjectList& first, const char* firstName, TMwProjectObjectList& second, const char* secondName) {
    PProjectObject held = first.AcquireObject(firstName, "ListObject");
    // Without the barrier one thread could take and release both objects before the other holds
    // its first, and nothing would be tested.
    bothHoldOne.arrive_and_wait();
    PProjectObject wanted = second.AcquireObject(secondName, "ListObject");
    most = std::max<int>(most, ++users);
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
    --users;
    // The sum calls both releases even if one fails; two threads with two releases each give 4.
    done += second.ReleaseObject(wanted) + first.ReleaseObject(held);
  };
  {
    std::jthread other([&] { branch(*otherList, "b", *list, "a"); });
    branch(*list, "a", *otherList, "b");
  }
  EXPECT_EQ(done, 4);
  EXPECT_EQ(most, 1);  // one lends its object and goes on after the other one
}

TEST(ProjectObjectList, AStopEndsTheWaitForAnObjectThatStaysInUse) {
  auto list = New<TMwProjectObjectList>();
  list->AddObject(New<TNamed>("a", "ListObject"));
  PProjectObject object = list->AcquireObject("a", "ListObject");
  std::jthread other([&](const std::stop_token& stop) {
    const TStopScope scope(stop);
    EXPECT_THROW(list->AcquireObject("a", "ListObject"), EStopped);
  });
  std::this_thread::sleep_for(std::chrono::milliseconds(20));
  // Assigning an empty jthread asks the old one to stop and joins it, so the wait has ended before
  // the object is released.
  other = {};
  EXPECT_TRUE(list->ReleaseObject(object));
  EXPECT_FALSE(list->ReleaseObject(object));
}

TEST(ProjectObjectList, ParallelRegistrationsLoseNothing) {
  auto list = New<TMwProjectObjectList>();
  {
    // The vector goes out of scope before the count is checked, which joins all branches.
    std::vector<std::jthread> branches;
    for (int branch = 0; branch < 4; ++branch) {
      branches.emplace_back([&, branch] {
        // Names run from 0 to 99 twice, and branch / 2 gives 0, 0, 1, 1: of 800 objects added, 100
        // times 2 names are different.
        for (int i = 0; i < 200; ++i)
          list->AddObject(New<TNamed>(std::to_string(i % 100) + "/" + std::to_string(branch / 2), "ListObject"));
      });
    }
  }
  EXPECT_EQ(list->GetCount(), 200);
}

}  // namespace
}  // namespace Brantex
