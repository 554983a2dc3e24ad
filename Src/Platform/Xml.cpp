#include "Platform/Xml.h"

#include <iconv.h>
#include <libxml/parserInternals.h>
#include <libxml/xmlsave.h>
#include <libxml/xpathInternals.h>

#include <cstdarg>

#include "Platform/Files.h"
#include "Platform/LibXml.h"
#include "Platform/Module.h"
#include "Platform/Regex.h"
#include "Platform/Text.h"
#include "Platform/Threads.h"
#include "Platform/Xslt/Module.h"

namespace Brantex {

using namespace LibXml;

struct TXmlTree {
  xmlDoc* Document = nullptr;
  std::vector<xmlNode*> Removed;  // kept until the end, since somebody may still hold them
  std::vector<std::pair<std::string, std::string>> Prefixes;

  explicit TXmlTree(xmlDoc* document) : Document(document) {}
  TXmlTree(const TXmlTree&) = delete;
  TXmlTree& operator=(const TXmlTree&) = delete;
  ~TXmlTree() {
    for (xmlNode* node : Removed) {
      if (node->type == XML_ATTRIBUTE_NODE) xmlFreeProp(reinterpret_cast<xmlAttr*>(node));
      else xmlFreeNode(node);
    }
    xmlFreeDoc(Document);
  }

  void Discard(xmlNode* node) {
    if (!node->parent) return;  // was removed before
    xmlUnlinkNode(node);
    Removed.push_back(node);
  }
};

namespace {

// The library must have started before several threads use it.
[[maybe_unused]] const bool kHasStarted = (xmlInitParser(), true);

xmlNode* Node(void* node) { return static_cast<xmlNode*>(node); }

// ---- Errors ----------------------------------------------------------------------------------------------------------------------------

thread_local std::string* messages = nullptr;  // what the library reports while this thread evaluates an XPath or a stylesheet

void NoteStructured(void*, xmlError* error) { NoteMessage(nullptr, "%s", error->message ? error->message : ""); }

}  // namespace

void LibXml::TFailure::Note(const xmlError* error) {
  if (error->level < XML_ERR_ERROR || error->level <= Level) return;
  Level = error->level, Line = error->line, Column = error->int2;
  Reason = Text::Trim(error->message ? error->message : "Unknown error");
}

void LibXml::NoteMessage(void*, const char* format, ...) {
  if (!messages) return;
  char text[2048];
  va_list arguments;
  va_start(arguments, format);
  vsnprintf(text, sizeof text, format, arguments);
  va_end(arguments);
  messages->append(text);
}

LibXml::TMessages::TMessages()
    : FOldHandler(xmlStructuredError),
      FOldContext(xmlStructuredErrorContext),
      FOldPrinter(xmlGenericError),
      FOldTarget(xmlGenericErrorContext) {
  messages = &Text;
  xmlSetStructuredErrorFunc(nullptr, NoteStructured);
  xmlSetGenericErrorFunc(nullptr, NoteMessage);
}

LibXml::TMessages::~TMessages() {
  messages = nullptr;
  xmlSetStructuredErrorFunc(FOldContext, FOldHandler);
  xmlSetGenericErrorFunc(FOldTarget, FOldPrinter);
}

namespace {

// ---- Reading ---------------------------------------------------------------------------------------------------------------------------

constexpr int kParseOptions = XML_PARSE_NONET | XML_PARSE_HUGE | XML_PARSE_BIG_LINES;

TFailure& FailureOf(void* context) { return *static_cast<TFailure*>(static_cast<xmlParserCtxt*>(context)->_private); }

void RefuseTypeDefinition(void* context, const xmlChar*, const xmlChar*, const xmlChar*) {
  auto* parser = static_cast<xmlParserCtxt*>(context);
  FailureOf(context) = {"DTD is prohibited.", XML_ERR_FATAL, xmlSAX2GetLineNumber(context), xmlSAX2GetColumnNumber(context)};
  xmlStopParser(parser);
}

void NoteParseError(void* context, xmlError* error) { FailureOf(context).Note(error); }

}  // namespace

xmlDoc* LibXml::ReadDocument(std::string_view bytes, const char* name, const char* encoding, int options, xmlDict* dictionary,
                             TFailure& failure) {
  if (bytes.size() > size_t(INT_MAX)) return failure.Reason = "The document is too large", nullptr;
  std::unique_ptr<xmlParserCtxt, decltype(&xmlFreeParserCtxt)> parser(xmlNewParserCtxt(), xmlFreeParserCtxt);
  if (dictionary) {
    xmlDictFree(parser->dict);
    parser->dict = dictionary;
    xmlDictReference(dictionary);
  }
  parser->_private = &failure;
  parser->sax->internalSubset = RefuseTypeDefinition;
  parser->sax->serror = NoteParseError;
  xmlDoc* document =
      xmlCtxtReadMemory(parser.get(), bytes.data() ? bytes.data() : "", int(bytes.size()), name, encoding, kParseOptions | options);
  if (document && failure.Level < XML_ERR_FATAL) return document;
  xmlFreeDoc(document);
  if (failure.Reason.empty()) failure.Reason = "The document is empty";
  return nullptr;
}

namespace {

xmlNode* NextInDocument(xmlNode* node, const xmlNode* top) {
  if (node->children && node->type == XML_ELEMENT_NODE) return node->children;
  while (node != top && !node->next) node = node->parent;
  return node == top ? nullptr : node->next;
}

void DropLayout(xmlDoc* document) {
  xmlNode* root = xmlDocGetRootElement(document);
  for (xmlNode *node = root, *next; node; node = next) {
    next = NextInDocument(node, root);
    bool layout =
        node->type == XML_TEXT_NODE && (node->prev || node->next) && xmlIsBlankNode(node) && xmlNodeGetSpacePreserve(node->parent) != 1;
    if (!layout) continue;
    xmlUnlinkNode(node);
    xmlFreeNode(node);
  }
}

// ---- Names and namespaces --------------------------------------------------------------------------------------------------------------

// The library keeps the address of a namespace in the form in which it writes it.
std::string StoredAddress(std::string_view plain) { return Text::Replace(Text::Replace(plain, "&", "&#38;"), "<", "&#60;"); }
std::string PlainAddress(const xmlChar* stored) {
  return stored ? Text::Replace(Text::Replace(reinterpret_cast<const char*>(stored), "&#60;", "<"), "&#38;", "&") : std::string();
}

std::string QualifiedName(const xmlChar* name, const xmlNs* space) {
  std::string own = reinterpret_cast<const char*>(name ? name : Bytes("")), prefix;
  if (space && space->prefix) prefix = reinterpret_cast<const char*>(space->prefix);
  return prefix.empty() ? own : prefix + ":" + own;
}

void CheckName(const std::string& name) {
  if (xmlValidateQName(Bytes(name), 0) != 0) throw EXmlError("\"" + name + "\" is no XML name");
}

bool IsDeclaration(std::string_view name) { return name == "xmlns" || name.substr(0, 6) == "xmlns:"; }

xmlNs* FindDeclaration(xmlNode* element, std::string_view name) {
  std::string_view prefix = name.size() > 6 ? name.substr(6) : std::string_view();
  for (xmlNs* space = element->nsDef; space; space = space->next) {
    if ((space->prefix ? reinterpret_cast<const char*>(space->prefix) : std::string_view()) == prefix) return space;
  }
  return nullptr;
}

xmlAttr* FindAttribute(xmlNode* element, std::string_view name) {
  for (xmlAttr* attribute = element->properties; attribute; attribute = attribute->next) {
    if (QualifiedName(attribute->name, attribute->ns) == name) return attribute;
  }
  return nullptr;
}

std::string AttributeValue(const xmlAttr* attribute) { return Taken(xmlNodeListGetString(attribute->doc, attribute->children, 1)); }

// A new element whose prefix, or the default namespace, is the one that holds at its parent.
xmlNode* NewElement(xmlDoc* document, xmlNode* parent, const std::string& name) {
  CheckName(name);
  size_t colon = name.find(':');
  std::string prefix = colon == name.npos ? "" : name.substr(0, colon);
  xmlNs* space = parent ? xmlSearchNs(document, parent, prefix.empty() ? nullptr : Bytes(prefix)) : nullptr;
  return xmlNewDocNode(document, space, Bytes(space && !prefix.empty() ? name.substr(colon + 1) : name), nullptr);
}

// ---- XPath -----------------------------------------------------------------------------------------------------------------------------

// The first thing reported, without the name of the library's function in front.
std::string XPathFailure(std::string_view reported) {
  reported = Text::Trim(reported);
  reported = reported.substr(0, reported.find('\n'));
  if (reported.starts_with("xmlXPath")) reported.remove_prefix(std::min(reported.find(": "), reported.size() - 2) + 2);
  return reported.empty() ? "it can't be evaluated" : std::string(reported);
}

std::vector<xmlNode*> Evaluate(const TXmlTree& tree, xmlNode* from, std::string_view xpath) {
  TMessages reported;
  std::unique_ptr<xmlXPathContext, decltype(&xmlXPathFreeContext)> context(xmlXPathNewContext(tree.Document), xmlXPathFreeContext);
  context->node = from;
  auto add = [&](const xmlChar* prefix, const xmlChar* uri) { xmlXPathRegisterNs(context.get(), prefix, uri); };
  xmlNode* root = xmlDocGetRootElement(tree.Document);
  for (xmlNs* space = root ? root->nsDef : nullptr; space; space = space->next) {
    if (space->prefix) add(space->prefix, space->href);
  }
  for (auto& [prefix, uri] : tree.Prefixes) add(Bytes(prefix), Bytes(uri));
  std::unique_ptr<xmlXPathObject, decltype(&xmlXPathFreeObject)> result(xmlXPathEval(Bytes(std::string(xpath)), context.get()),
                                                                        xmlXPathFreeObject);
  if (!result) throw EXmlError("Invalid XPath \"" + std::string(xpath) + "\": " + XPathFailure(reported.Text));
  if (result->type != XPATH_NODESET) throw EXmlError("The XPath \"" + std::string(xpath) + "\" does not select nodes");
  std::vector<xmlNode*> nodes;
  for (int i = 0; result->nodesetval && i < result->nodesetval->nodeNr; ++i) {
    xmlNode* node = result->nodesetval->nodeTab[i];
    if (node->type != XML_NAMESPACE_DECL && node->type != XML_DOCUMENT_NODE) nodes.push_back(node);
  }
  return nodes;
}

bool CanWrite(const char* encoding, const xmlChar* text) {
  iconv_t converter = iconv_open(encoding, "UTF-8");
  if (converter == iconv_t(-1)) return true;  // one that only the XML library knows
  TFinally closing([&] { iconv_close(converter); });
  char *in = reinterpret_cast<char*>(const_cast<xmlChar*>(text)), bytes[4096];
  for (size_t left = strlen(in); left > 0;) {
    char* out = bytes;
    size_t room = sizeof bytes;
    if (iconv(converter, &in, &left, &out, &room) == size_t(-1) && errno != E2BIG) return false;
  }
  return true;
}

// A character that the encoding lacks is written as a reference, which means nothing inside a CDATA section.
std::vector<xmlNode*> UnwritableSections(xmlDoc* document, const char* encoding) {
  std::vector<xmlNode*> sections;
  xmlNode* root = xmlDocGetRootElement(document);
  for (xmlNode* node = root; node; node = NextInDocument(node, root)) {
    if (node->type == XML_CDATA_SECTION_NODE && node->content && !CanWrite(encoding, node->content)) sections.push_back(node);
  }
  return sections;
}

std::string Saved(xmlDoc* document, xmlNode* node, const char* encoding, int options) {
  std::unique_ptr<xmlBuffer, decltype(&xmlBufferFree)> buffer(xmlBufferCreate(), xmlBufferFree);
  xmlSaveCtxt* saver = xmlSaveToBuffer(buffer.get(), encoding, options);
  if (!saver) throw EXmlError("Unknown text encoding " + std::string(encoding));
  long written = node ? xmlSaveTree(saver, node) : xmlSaveDoc(saver, document);
  if (xmlSaveClose(saver) < 0 || written < 0) throw EXmlError("The document can't be written as " + std::string(encoding));
  return {reinterpret_cast<const char*>(xmlBufferContent(buffer.get())), size_t(xmlBufferLength(buffer.get()))};
}

}  // namespace

EXmlError::EXmlError(const std::string& reason, int line, int column)
    : Exception(line == 0 ? reason : reason + " (line " + std::to_string(line) + ", column " + std::to_string(column) + ")"),
      Reason(reason),
      Line(line),
      Column(column) {}

std::string StripInvalidXML(std::string_view text) {
  std::string out = Text::Repair(text);
  for (size_t i = 0; i < out.size(); ++i) {
    auto c = static_cast<unsigned char>(out[i]);
    if (c < 0x20 && c != '\t' && c != '\n' && c != '\r') out[i] = ' ';
    else if (c == 0xEF && (out.compare(i, 3, "\xEF\xBF\xBE") == 0 || out.compare(i, 3, "\xEF\xBF\xBF") == 0)) out.replace(i, 3, " ");
  }
  return out;
}

// ---- TXmlNode --------------------------------------------------------------------------------------------------------------------------

void* TXmlNode::Changeable() const {
  if (!FNode) throw EXmlError("There is no XML node to change");
  return FNode;
}

TXmlKind TXmlNode::Kind() const {
  if (!FNode) return TXmlKind::None;
  switch (Node(FNode)->type) {
    case XML_ELEMENT_NODE: return TXmlKind::Element;
    case XML_ATTRIBUTE_NODE: return TXmlKind::Attribute;
    case XML_TEXT_NODE: return TXmlKind::Text;
    case XML_CDATA_SECTION_NODE: return TXmlKind::CData;
    case XML_COMMENT_NODE: return TXmlKind::Comment;
    case XML_PI_NODE: return TXmlKind::Instruction;
    default: return TXmlKind::None;
  }
}

std::string TXmlNode::Name() const {
  if (!FNode) return {};
  bool attribute = Kind() == TXmlKind::Attribute;
  if (!attribute && !IsElement()) return Kind() == TXmlKind::Instruction ? QualifiedName(Node(FNode)->name, nullptr) : "";
  return QualifiedName(Node(FNode)->name, attribute ? static_cast<xmlAttr*>(FNode)->ns : Node(FNode)->ns);
}

std::string TXmlNode::Value() const { return FNode ? Taken(xmlNodeGetContent(Node(FNode))) : std::string(); }

void TXmlNode::SetValue(std::string_view text) {
  xmlNode* node = Node(Changeable());
  std::string clean = StripInvalidXML(text);
  if (node->type == XML_ATTRIBUTE_NODE) {
    if (node->parent) xmlSetNsProp(node->parent, static_cast<xmlAttr*>(FNode)->ns, node->name, Bytes(clean));
  } else if (node->type == XML_ELEMENT_NODE) {
    while (node->children) FTree->Discard(node->children);
    if (!clean.empty()) AddText(clean);
  } else {
    xmlNodeSetContent(node, Bytes(clean));
  }
}

int TXmlNode::Line() const { return FNode ? int(std::max(xmlGetLineNo(Node(FNode)), 0L)) : 0; }

TXmlNode TXmlNode::Parent() const {
  xmlNode* parent = FNode ? Node(FNode)->parent : nullptr;
  return parent && parent->type == XML_ELEMENT_NODE ? TXmlNode(FTree, parent) : TXmlNode();
}

TXmlNode TXmlNode::FirstChild() const {
  xmlNode* child = IsElement() ? Node(FNode)->children : nullptr;
  return child ? TXmlNode(FTree, child) : TXmlNode();
}

TXmlNode TXmlNode::NextSibling() const {
  xmlNode* next = FNode && Kind() != TXmlKind::Attribute ? Node(FNode)->next : nullptr;
  return next ? TXmlNode(FTree, next) : TXmlNode();
}

std::vector<TXmlNode> TXmlNode::Children() const {
  std::vector<TXmlNode> all;
  for (TXmlNode child = FirstChild(); child; child = child.NextSibling()) all.push_back(child);
  return all;
}

std::vector<TXmlNode> TXmlNode::Elements(std::string_view name) const {
  std::vector<TXmlNode> all;
  for (TXmlNode child = FirstChild(); child; child = child.NextSibling()) {
    if (child.IsElement() && (name.empty() || child.Name() == name)) all.push_back(child);
  }
  return all;
}

TXmlNode TXmlNode::Child(std::string_view name) const {
  for (TXmlNode child = FirstChild(); child; child = child.NextSibling()) {
    if (child.IsElement() && child.Name() == name) return child;
  }
  return {};
}

bool TXmlNode::HasAttribute(std::string_view name) const {
  if (!IsElement()) return false;
  return IsDeclaration(name) ? FindDeclaration(Node(FNode), name) != nullptr : FindAttribute(Node(FNode), name) != nullptr;
}

std::string TXmlNode::Attribute(std::string_view name, std::string_view missing) const {
  if (!HasAttribute(name)) return std::string(missing);
  if (!IsDeclaration(name)) return AttributeValue(FindAttribute(Node(FNode), name));
  return PlainAddress(FindDeclaration(Node(FNode), name)->href);
}

void TXmlNode::SetAttribute(std::string_view name, std::string_view value) {
  xmlNode* node = Node(Changeable());
  if (!IsElement()) throw EXmlError("Only an element has attributes");
  std::string key(name), clean = StripInvalidXML(value);
  CheckName(key);
  if (!IsDeclaration(name)) {
    xmlSetProp(node, Bytes(key), Bytes(clean));
  } else if (xmlNs* space = FindDeclaration(node, name)) {
    xmlFree(const_cast<xmlChar*>(space->href));
    space->href = xmlStrdup(Bytes(StoredAddress(clean)));
  } else {
    space = xmlNewNs(node, Bytes(StoredAddress(clean)), key == "xmlns" ? nullptr : Bytes(key) + 6);
    if (key == "xmlns" && !node->ns) node->ns = space;
  }
}

void TXmlNode::RemoveAttribute(std::string_view name) {
  xmlAttr* attribute = IsElement() ? FindAttribute(Node(FNode), name) : nullptr;
  if (attribute) FTree->Discard(reinterpret_cast<xmlNode*>(attribute));
}

std::vector<std::pair<std::string, std::string>> TXmlNode::Attributes() const {
  std::vector<std::pair<std::string, std::string>> all;
  if (!IsElement()) return all;
  for (xmlNs* space = Node(FNode)->nsDef; space; space = space->next) {
    std::string name = space->prefix ? "xmlns:" + std::string(reinterpret_cast<const char*>(space->prefix)) : "xmlns";
    all.emplace_back(name, Attribute(name));
  }
  for (xmlAttr* attribute = Node(FNode)->properties; attribute; attribute = attribute->next) {
    all.emplace_back(QualifiedName(attribute->name, attribute->ns), AttributeValue(attribute));
  }
  return all;
}

// Behind the last child, without the library's joining of neighbouring texts, which would free the new node.
TXmlNode TXmlNode::Add(void* added) const {
  xmlNode *parent = Node(Changeable()), *node = Node(added);
  if (!IsElement()) {
    xmlFreeNode(node);
    throw EXmlError("Only an element has children");
  }
  node->parent = parent;
  node->prev = parent->last;
  (parent->last ? parent->last->next : parent->children) = node;
  parent->last = node;
  return TXmlNode(FTree, node);
}

TXmlNode TXmlNode::AddElement(std::string_view name, std::string_view text) {
  TXmlNode element = Add(NewElement(FTree ? FTree->Document : nullptr, Node(Changeable()), std::string(name)));
  if (!text.empty()) element.AddText(text);
  return element;
}

TXmlNode TXmlNode::AddText(std::string_view text) { return Add(xmlNewDocText(Node(Changeable())->doc, Bytes(StripInvalidXML(text)))); }

TXmlNode TXmlNode::AddCData(std::string_view text) {
  std::string clean = StripInvalidXML(text);
  return Add(xmlNewCDataBlock(Node(Changeable())->doc, Bytes(clean), int(clean.size())));
}

TXmlNode TXmlNode::AddComment(std::string_view text) {
  std::string clean = Text::Replace(StripInvalidXML(text), "--", "- -");  // would end the comment
  if (!clean.empty() && clean.back() == '-') clean += ' ';
  return Add(xmlNewDocComment(Node(Changeable())->doc, Bytes(clean)));
}

void TXmlNode::Remove() { FTree->Discard(Node(Changeable())); }

std::vector<TXmlNode> TXmlNode::Select(std::string_view xpath) const {
  std::vector<TXmlNode> all;
  if (!FNode) return all;
  for (xmlNode* node : Evaluate(*FTree, Node(FNode), xpath)) all.push_back(TXmlNode(FTree, node));
  return all;
}

TXmlNode TXmlNode::SelectFirst(std::string_view xpath) const {
  std::vector<TXmlNode> all = Select(xpath);
  return all.empty() ? TXmlNode() : all.front();
}

std::string TXmlNode::Xml() const { return FNode ? Saved(FTree->Document, Node(FNode), "UTF-8", XML_SAVE_NO_DECL) : std::string(); }

// ---- TXmlDocument ----------------------------------------------------------------------------------------------------------------------

TXmlDocument::TXmlDocument() : FTree(std::make_shared<TXmlTree>(xmlNewDoc(Bytes("1.0")))) {}

TXmlDocument TXmlDocument::Read(std::string_view bytes, const char* encoding, TBlanks blanks, const char* name) {
  TFailure failure;
  xmlDoc* document = ReadDocument(bytes, name, encoding, 0, nullptr, failure);
  if (!document) throw EXmlError(failure.Reason, failure.Line, failure.Column);
  if (blanks == DropBlanks) DropLayout(document);
  return TXmlDocument(std::make_shared<TXmlTree>(document));
}

TXmlDocument TXmlDocument::FromText(std::string_view text, TBlanks blanks) { return Read(text, "UTF-8", blanks, nullptr); }
TXmlDocument TXmlDocument::FromBytes(std::string_view bytes, TBlanks blanks) { return Read(bytes, nullptr, blanks, nullptr); }
TXmlDocument TXmlDocument::FromFile(const std::string& path, TBlanks blanks) { return Read(ReadFile(path), nullptr, blanks, path.c_str()); }

TXmlNode TXmlDocument::Root() const {
  xmlNode* root = xmlDocGetRootElement(FTree->Document);
  return root ? TXmlNode(FTree, root) : TXmlNode();
}

TXmlNode TXmlDocument::SetRoot(std::string_view name) {
  xmlNode* root = NewElement(FTree->Document, nullptr, std::string(name));
  if (TXmlNode old = Root()) old.Remove();
  xmlAddChild(reinterpret_cast<xmlNode*>(FTree->Document), root);
  return TXmlNode(FTree, root);
}

TXmlNode TXmlDocument::AddInstruction(std::string_view target, std::string_view data) {
  CheckName(std::string(target));
  xmlNode* node = xmlNewDocPI(FTree->Document, Bytes(std::string(target)), Bytes(Text::Replace(StripInvalidXML(data), "?>", "? >")));
  if (xmlNode* root = xmlDocGetRootElement(FTree->Document)) xmlAddPrevSibling(root, node);
  else xmlAddChild(reinterpret_cast<xmlNode*>(FTree->Document), node);
  return TXmlNode(FTree, node);
}

std::vector<TXmlNode> TXmlDocument::Select(std::string_view xpath) const { return TXmlNode(FTree, FTree->Document).Select(xpath); }
TXmlNode TXmlDocument::SelectFirst(std::string_view xpath) const { return TXmlNode(FTree, FTree->Document).SelectFirst(xpath); }

void TXmlDocument::SetSelectionNamespaces(std::string_view declarations) {
  static const TRegex declaration(R"re(xmlns:([^\s=]+)\s*=\s*(["'])(.*?)\2)re");
  FTree->Prefixes.clear();
  std::vector<TRegex::TSpan> found;
  for (size_t from = 0; declaration.Search(declarations, found, from); from = found[0].End) {
    auto part = [&](size_t group) { return std::string(declarations.substr(found[group].Start, found[group].End - found[group].Start)); };
    FTree->Prefixes.emplace_back(part(1), StoredAddress(Text::Replace(part(3), "&amp;", "&")));
  }
}

std::string TXmlDocument::ToText(bool indent) const {
  return "<?xml version=\"1.0\"?>\n" + Saved(FTree->Document, nullptr, "UTF-8", XML_SAVE_NO_DECL | (indent ? XML_SAVE_FORMAT : 0));
}

std::string TXmlDocument::ToBytes(bool indent, const std::string& encoding) const {
  const char* own = reinterpret_cast<const char*>(FTree->Document->encoding);
  const char* name = !encoding.empty() ? encoding.c_str() : own ? own : "UTF-8";
  const std::vector<xmlNode*> sections = UnwritableSections(FTree->Document, name);
  auto writeAs = [&](xmlElementType type) {
    for (xmlNode* section : sections) section->type = type;
  };
  writeAs(XML_TEXT_NODE);
  TFinally restoring([&] { writeAs(XML_CDATA_SECTION_NODE); });
  return Saved(FTree->Document, nullptr, name, indent ? XML_SAVE_FORMAT : 0);
}

// ---- TXslStylesheet --------------------------------------------------------------------------------------------------------------------

TXslStylesheet::TXslStylesheet(const std::string& path) : FStylesheet(Module<TXsltModule>().Load(path)) {}

std::string TXslStylesheet::Transform(const TXmlDocument& document,
                                      const std::vector<std::pair<std::string, std::string>>& parameters) const {
  return Module<TXsltModule>().Transform(FStylesheet.get(), document.FTree->Document, parameters);
}

}  // namespace Brantex
