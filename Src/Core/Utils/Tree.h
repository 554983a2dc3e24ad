#pragma once
#include <functional>
#include <memory>
#include <set>
#include <vector>

#include "Platform/Exception.h"
#include "Platform/Object.h"

namespace Brantex {

struct ETreeNodeAlreadyExists : Exception {
  using Exception::Exception;
};

enum class TVisitorDirection { VisitChildren, VisitParents };
enum class TRecursionMethod { HeadRecursion, TailRecursion };  // a node before or after those that it leads to

// Watches a walk. Every answer false ends the walk.
template <class T>
class ITreeVisitor {
 public:
  virtual ~ITreeVisitor() = default;
  virtual bool ContinueWalk() { return true; }
  virtual bool EnterNode(const T&) { return true; }
  virtual bool VisitNode(const T&, bool& visitChildren) = 0;  // may leave out what is below, in head recursion over children
  virtual bool LeaveNode(const T&) { return true; }
  virtual void BeginAccept(const T&) {}
  virtual void EndAccept(const T&) {}
};

// A node with one data item; it owns its children. T must be comparable with "<". Made with std::make_shared.
template <class T>
class TTreeNode : public std::enable_shared_from_this<TTreeNode<T>> {
 public:
  using TNode = std::shared_ptr<TTreeNode<T>>;
  enum TFlatternOption : unsigned { Unique = 1, ExcludeRoot = 2 };

  explicit TTreeNode(T data = {}) : Data(std::move(data)) {}
  T Data;

  TNode Parent() const { return FParent.Data(); }  // null for a root and when the parent is gone
  const std::vector<TNode>& Children() const { return FChildren; }
  bool HasChildren() const { return !FChildren.empty(); }
  TNode AddChild(TNode child) {
    child->FParent = this->shared_from_this();
    FChildren.push_back(child);
    return child;
  }
  TNode AddChild(T data) { return AddChild(std::make_shared<TTreeNode>(std::move(data))); }

  // Both answer false when the walk was ended.
  bool Accept(ITreeVisitor<T>& visitor, TRecursionMethod method, TVisitorDirection direction) {
    visitor.BeginAccept(Data);
    struct TEnd {
      ITreeVisitor<T>& Visitor;
      const T& Data;
      ~TEnd() { Visitor.EndAccept(Data); }
    } end{visitor, Data};
    return Walk(visitor, method, direction);
  }
  bool Accept(const std::function<bool(TTreeNode&)>& visit, TRecursionMethod method, TVisitorDirection direction) {
    if (method == TRecursionMethod::HeadRecursion && !visit(*this)) return false;
    for (const TNode& next : Next(direction)) {
      if (!next->Accept(visit, method, direction)) return false;
    }
    return method == TRecursionMethod::HeadRecursion || visit(*this);
  }

  // Raises ETreeNodeAlreadyExists when a data item stands twice on the way; `nameOf` gives the texts for the message.
  void CheckForDuplicates(const std::function<bool(const T&, const T&)>& same, TVisitorDirection direction,
                          const std::function<std::string(const T&)>& nameOf) {
    std::vector<T> seen;
    Accept(
        [&](TTreeNode& node) {
          if (std::any_of(seen.begin(), seen.end(), [&](const T& old) { return same(old, node.Data); })) {
            throw ETreeNodeAlreadyExists("Item [" + nameOf(node.Data) + "] and [" + nameOf(seen.back()) + "] reference each other.");
          }
          seen.push_back(node.Data);
          return true;
        },
        TRecursionMethod::HeadRecursion, direction);
  }

  template <class Less>
  void SortChildren(Less less) {
    std::stable_sort(FChildren.begin(), FChildren.end(), [&](const TNode& a, const TNode& b) { return less(a->Data, b->Data); });
  }

  // All data items, children before their parent.
  std::vector<T> Flattern(unsigned options = 0) {
    std::vector<T> all;
    std::set<T> seen;
    Accept(
        [&](TTreeNode& node) {
          if (!(options & ExcludeRoot && !node.Parent()) && (seen.insert(node.Data).second || !(options & Unique)))
            all.push_back(node.Data);
          return true;
        },
        TRecursionMethod::TailRecursion, TVisitorDirection::VisitChildren);
    return all;
  }

 private:
  std::vector<TNode> Next(TVisitorDirection direction) const {
    if (direction == TVisitorDirection::VisitChildren) return FChildren;
    TNode parent = Parent();
    return parent ? std::vector<TNode>{parent} : std::vector<TNode>();
  }

  bool Walk(ITreeVisitor<T>& visitor, TRecursionMethod method, TVisitorDirection direction) {
    bool head = method == TRecursionMethod::HeadRecursion, children = direction == TVisitorDirection::VisitChildren, goOn = true;
    auto visit = [&] {
      if (!visitor.VisitNode(Data, goOn)) return false;
      if (!goOn && !children) throw Exception("Can not stop children call when recursing parents!");
      if (!goOn && !head) throw Exception("Can not stop children call when using tail recursion!");
      return true;
    };
    if (!visitor.ContinueWalk() || !visitor.EnterNode(Data) || (head && !visit())) return false;
    if (goOn) {
      for (const TNode& next : Next(direction)) {
        if (!next->Walk(visitor, method, direction)) return false;
      }
    }
    return (head || visit()) && visitor.LeaveNode(Data);
  }

  TWeakReference<TTreeNode> FParent;
  std::vector<TNode> FChildren;
};

}  // namespace Brantex
