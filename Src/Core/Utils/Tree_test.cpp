#include "Core/Utils/Tree.h"

namespace Brantex {
namespace {

using testing::ElementsAre;
using TNode = TTreeNode<std::string>;
constexpr auto kHead = TRecursionMethod::HeadRecursion, kTail = TRecursionMethod::TailRecursion;
constexpr auto kChildren = TVisitorDirection::VisitChildren, kParents = TVisitorDirection::VisitParents;

class Tree : public testing::Test {
 protected:
  void SetUp() override {
    A = Root->AddChild("a");
    B = Root->AddChild("b");
    C = A->AddChild("c");
  }
  std::shared_ptr<TNode> Root = std::make_shared<TNode>("root"), A, B, C;
};

struct TRecorder : ITreeVisitor<std::string> {
  bool EnterNode(const std::string& s) override { return Log += "<" + s, true; }
  bool VisitNode(const std::string& s, bool& visitChildren) override {
    Log += "." + s;
    if (s == StopBelow) visitChildren = false;
    return s != StopAt;
  }
  bool LeaveNode(const std::string&) override { return Log += ">", true; }
  void EndAccept(const std::string&) override { Log += "|"; }
  std::string Log, StopBelow, StopAt;
};

TEST_F(Tree, FlattensChildrenFirst) {
  EXPECT_THAT(Root->Flattern(), ElementsAre("c", "a", "b", "root"));
  B->AddChild("c");
  EXPECT_THAT(Root->Flattern(TNode::Unique | TNode::ExcludeRoot), ElementsAre("c", "a", "b"));
  Root->SortChildren(std::greater<>());
  EXPECT_THAT(Root->Flattern(TNode::Unique), ElementsAre("c", "b", "a", "root"));
}

TEST_F(Tree, WalksWithAVisitor) {
  auto walk = [&](std::shared_ptr<TNode> from, TRecursionMethod method, TVisitorDirection direction, const char* below = "",
                  const char* at = "") {
    TRecorder recorder;
    recorder.StopBelow = below, recorder.StopAt = at;
    from->Accept(recorder, method, direction);
    return recorder.Log;
  };
  EXPECT_EQ(walk(Root, kHead, kChildren), "<root.root<a.a<c.c>><b.b>>|");
  EXPECT_EQ(walk(Root, kTail, kChildren), "<root<a<c.c>.a><b.b>.root>|");
  EXPECT_EQ(walk(C, kTail, kParents), "<c<a<root.root>.a>.c>|");
  EXPECT_EQ(walk(Root, kHead, kChildren, "a"), "<root.root<a.a><b.b>>|");
  EXPECT_EQ(walk(Root, kHead, kChildren, "", "c"), "<root.root<a.a<c.c|");
  EXPECT_THROW(walk(Root, kTail, kChildren, "a"), Exception);
  EXPECT_THROW(walk(C, kHead, kParents, "a"), Exception);
}

TEST_F(Tree, NamesTheTwoOfACircle) {
  auto check = [](TNode& from, TVisitorDirection direction) {
    from.CheckForDuplicates(std::equal_to<>(), direction, [](const std::string& s) { return s; });
  };
  EXPECT_NO_THROW(check(*Root, kChildren));
  try {
    check(*C->AddChild("a"), kParents);
    FAIL();
  } catch (const ETreeNodeAlreadyExists& e) {
    EXPECT_EQ(e.Message(), "Item [a] and [c] reference each other.");
  }
}

TEST_F(Tree, AChildKnowsThatItsParentIsGone) {
  EXPECT_EQ(A->Parent(), Root);
  Root.reset();
  EXPECT_EQ(A->Parent(), nullptr);
}

}  // namespace
}  // namespace Brantex
