#pragma once
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "Platform/Exception.h"

// XML documents, XPath and XSLT. Nothing that a document says makes the system read another file or ask the network: a document type definition is
// refused, and with it every entity but the five that XML knows itself.
namespace Brantex {

// What is wrong with a document, an XPath expression or a name. Line and Column are 0 where no document is being read.
struct EXmlError : Exception {
  explicit EXmlError(const std::string& reason, int line = 0, int column = 0);
  std::string Reason;  // without the place
  int Line, Column;
};

enum class TXmlKind { None, Element, Attribute, Text, CData, Comment, Instruction };

struct TXmlTree;

// A place in a document, which it keeps alive. A node that was removed stays usable as long as somebody holds a node of its document. The default
// node stands for "none": questions answer nothing, changes raise EXmlError.
class TXmlNode {
 public:
  TXmlNode() = default;
  explicit operator bool() const { return FNode != nullptr; }
  bool operator==(const TXmlNode& other) const { return FNode == other.FNode; }

  TXmlKind Kind() const;
  bool IsElement() const { return Kind() == TXmlKind::Element; }
  std::string Name() const;              // as it is written, with its prefix
  std::string Value() const;             // the node's own text; of an element, all text below it
  void SetValue(std::string_view text);  // an element loses what it held

  int Line() const;  // where it stands in the text that was read; 0 when it was added

  TXmlNode Parent() const;  // none for the root element
  TXmlNode FirstChild() const;
  TXmlNode NextSibling() const;
  std::vector<TXmlNode> Children() const;
  std::vector<TXmlNode> Elements(std::string_view name = {}) const;  // child elements, all or those of a name
  TXmlNode Child(std::string_view name) const;                       // the first child element of a name
  std::string ChildValue(std::string_view name) const { return Child(name).Value(); }

  bool HasAttribute(std::string_view name) const;
  std::string Attribute(std::string_view name, std::string_view missing = {}) const;
  void SetAttribute(std::string_view name, std::string_view value);  // "xmlns" and "xmlns:p" declare a namespace
  void RemoveAttribute(std::string_view name);
  std::vector<std::pair<std::string, std::string>> Attributes() const;  // namespace declarations first

  // Each adds behind the last child. A character that XML can't carry becomes a blank.
  TXmlNode AddElement(std::string_view name, std::string_view text = {});
  TXmlNode AddText(std::string_view text);
  TXmlNode AddCData(std::string_view text);
  TXmlNode AddComment(std::string_view text);
  void Remove();

  // XPath from this node. Prefixes are those of the root element and of the document's SelectionNamespaces.
  std::vector<TXmlNode> Select(std::string_view xpath) const;
  TXmlNode SelectFirst(std::string_view xpath) const;

  std::string Xml() const;  // the node with all that it holds, as it stands

 private:
  friend class TXmlDocument;
  TXmlNode(std::shared_ptr<TXmlTree> tree, void* node) : FTree(std::move(tree)), FNode(node) {}
  TXmlNode Add(void* node) const;
  void* Changeable() const;
  std::shared_ptr<TXmlTree> FTree;
  void* FNode = nullptr;
};

// A document; copies of the object are the same document. One thread at a time may change it.
class TXmlDocument {
 public:
  // Text made only of white space between elements is layout and is left out unless asked for.
  enum TBlanks { DropBlanks, KeepBlanks };

  TXmlDocument();                                                                      // without a root element
  static TXmlDocument FromText(std::string_view text, TBlanks blanks = DropBlanks);    // UTF-8, whatever the declaration says
  static TXmlDocument FromBytes(std::string_view bytes, TBlanks blanks = DropBlanks);  // in the encoding that the bytes declare
  static TXmlDocument FromFile(const std::string& path, TBlanks blanks = DropBlanks);  // raises EFOpenError too

  TXmlNode Root() const;
  TXmlNode SetRoot(std::string_view name);                                  // a new root element in the place of the old one
  TXmlNode AddInstruction(std::string_view target, std::string_view data);  // in front of the root element
  std::vector<TXmlNode> Select(std::string_view xpath) const;
  TXmlNode SelectFirst(std::string_view xpath) const;
  // Prefixes for XPath, as "xmlns:a='...' xmlns:b='...'".
  void SetSelectionNamespaces(std::string_view declarations);

  std::string ToText(bool indent = false) const;  // UTF-8; the declaration names no encoding
  // In an encoding of the given name, else in the one that the document was read in, else UTF-8. UTF-16 begins with its byte-order mark.
  std::string ToBytes(bool indent = false, const std::string& encoding = {}) const;

 private:
  friend class TXslStylesheet;
  explicit TXmlDocument(std::shared_ptr<TXmlTree> tree) : FTree(std::move(tree)) {}
  static TXmlDocument Read(std::string_view bytes, const char* encoding, TBlanks blanks, const char* name);
  std::shared_ptr<TXmlTree> FTree;
};

// A stylesheet that is no valid XSLT, or whose run failed.
struct EXslError : EXmlError {
  using EXmlError::EXmlError;
};

// An XSLT 1.0 stylesheet with the common extensions. It may include stylesheets and read documents beside it, but neither write files nor use the
// network. Safe to use from several threads at once.
class TXslStylesheet {
 public:
  explicit TXslStylesheet(const std::string& path);  // raises EFOpenError, EXmlError, EXslError
  // The bytes of the result in the encoding that the stylesheet asks for. Parameter values are texts, whatever they hold.
  std::string Transform(const TXmlDocument& document, const std::vector<std::pair<std::string, std::string>>& parameters = {}) const;

 private:
  std::shared_ptr<void> FStylesheet;
};

std::string StripInvalidXML(std::string_view text);  // a blank for each character that XML can't carry

}  // namespace Brantex
