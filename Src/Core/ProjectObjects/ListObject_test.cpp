/*
 * Checks in which order a shared list takes in and gives out its items, which of them it drops,
 * the texts of its failures, and how Pop() waits for a push from another thread.
 */
#include "Core/ProjectObjects/ListObject.h"

namespace Brantex {
namespace {

std::string Items(const TMwListObject& list) { return Text::Join(list.GetListItems()->Lines(), ","); }

std::string Failure(const std::function<void()>& call) {
  try {
    call();
    return {};
  } catch (const EListException& e) {
    return e.Message();
  }
}

TEST(ListObject, AQueueGivesTheOldestItemFirstAndAStackTheNewest) {
  auto list = New<TMwListObject>();
  const TStrings lines({"a", "", "b"});
  list->Push(lines);
  list->AddListItems("c\r\n\r\nd");
  list->Push({""});
  // Push() drops empty items, so the three lines give only a and b; AddListItems() keeps the empty
  // line between c and d.
  EXPECT_EQ(Items(*list), "a,b,c,,d");
  list->SetListType(TMwListType::ltStack);
  list->Push(lines);
  EXPECT_EQ(list->Peek().Value.Text(), "b");
  EXPECT_EQ(list->Pop().Value.Text(), "b");
  list->Insert({"last"}, list->GetCount());
  // The stack puts a and then b in front and Pop() takes that b; index 6, equal to the count, adds
  // at the end.
  EXPECT_EQ(Items(*list), "a,a,b,c,,d,last");
  EXPECT_EQ(Failure([&] { list->Insert({"x"}, 8); }), "List index out of bounds (8)");
  EXPECT_EQ(Failure([&] { list->Insert({"x"}, -1); }), "List index out of bounds (-1)");
  list->Reset();
  EXPECT_EQ(Failure([&] { list->Peek(); }), "No items in the list");
  EXPECT_EQ(Failure([&] { list->Pop(); }), "No items in the list.");
}

TEST(ListObject, APopWaitsForTheNextPush) {
  auto list = New<TMwListObject>();
  std::jthread other([&] {
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
    list->Push({"late"});
  });
  EXPECT_EQ(list->Pop(30).Value.Text(), "late");
  EXPECT_EQ(Failure([&] { list->Pop(1); }), "No items in the list. Timed out after 1 seconds.");
}

}  // namespace
}  // namespace Brantex
