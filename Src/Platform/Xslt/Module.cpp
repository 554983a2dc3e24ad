#include "Platform/Xslt/Module.h"

#include <libexslt/exslt.h>
#include <libxml/uri.h>
#include <libxslt/documents.h>
#include <libxslt/security.h>
#include <libxslt/transform.h>
#include <libxslt/variables.h>
#include <libxslt/xsltutils.h>

#include "Platform/Files.h"
#include "Platform/LibXml.h"
#include "Platform/Text.h"
#include "Platform/Threads.h"

namespace Brantex {
namespace {

using namespace LibXml;

// What a stylesheet includes or asks for with document().
xmlDoc* LoadForStylesheet(const xmlChar* uri, xmlDict* dictionary, int, void*, xsltLoadType) {
  std::string path = reinterpret_cast<const char*>(uri);
  if (path.rfind("file://", 0) == 0) path.erase(0, 7);
  if (path.find("://") != path.npos) return nullptr;
  TFailure failure;
  try {
    std::string plain = Taken(reinterpret_cast<xmlChar*>(xmlURIUnescapeString(path.c_str(), 0, nullptr)));
    xmlDoc* document = ReadDocument(ReadFile(plain), reinterpret_cast<const char*>(uri), nullptr, XML_PARSE_NOCDATA, dictionary, failure);
    if (!document) NoteMessage(nullptr, "%s, line %d: %s\n", plain.c_str(), failure.Line, failure.Reason.c_str());
    return document;
  } catch (const Exception& e) {
    NoteMessage(nullptr, "%s\n", e.what());
    return nullptr;
  }
}

[[noreturn]] void Fail(const TMessages& reported, const char* otherwise) {
  std::string_view text = Text::Trim(reported.Text);
  throw EXslError(text.empty() ? otherwise : std::string(text));
}

xsltSecurityPrefs* PrepareXslt() {
  static xsltSecurityPrefs* security = [] {
    exsltRegisterAll();
    xsltSetLoaderFunc(LoadForStylesheet);
    xsltSetGenericErrorFunc(nullptr, NoteMessage);
    xsltSecurityPrefs* rules = xsltNewSecurityPrefs();
    for (auto what : {XSLT_SECPREF_WRITE_FILE, XSLT_SECPREF_CREATE_DIRECTORY, XSLT_SECPREF_READ_NETWORK, XSLT_SECPREF_WRITE_NETWORK}) {
      xsltSetSecurityPrefs(rules, what, xsltSecurityForbid);
    }
    xsltSetDefaultSecurityPrefs(rules);
    return rules;
  }();
  return security;
}

std::shared_ptr<void> Load(const std::string& path) {
  PrepareXslt();
  TFailure failure;
  std::string uri = Taken(xmlURIEscapeStr(Bytes(path), Bytes("/")));
  xmlDoc* document = ReadDocument(ReadFile(path), uri.c_str(), nullptr, XML_PARSE_NOCDATA, nullptr, failure);
  if (!document) throw EXmlError(failure.Reason, failure.Line, failure.Column);
  TMessages reported;
  xsltStylesheet* stylesheet = xsltParseStylesheetDoc(document);
  if (!stylesheet) {
    xmlFreeDoc(document);
    Fail(reported, "This is no stylesheet");
  }
  return std::shared_ptr<void>(stylesheet, [](void* s) { xsltFreeStylesheet(static_cast<xsltStylesheet*>(s)); });
}

std::string Transform(void* loaded, xmlDoc* document, const std::vector<std::pair<std::string, std::string>>& parameters) {
  auto* stylesheet = static_cast<xsltStylesheet*>(loaded);
  TMessages reported;
  std::unique_ptr<xsltTransformContext, decltype(&xsltFreeTransformContext)> context(xsltNewTransformContext(stylesheet, document),
                                                                                     xsltFreeTransformContext);
  xsltSetCtxtSecurityPrefs(PrepareXslt(), context.get());
  std::vector<const char*> values;
  for (auto& [name, value] : parameters) values.insert(values.end(), {name.c_str(), value.c_str()});
  values.push_back(nullptr);
  xsltQuoteUserParams(context.get(), values.data());
  std::unique_ptr<xmlDoc, decltype(&xmlFreeDoc)> result(
      xsltApplyStylesheetUser(stylesheet, document, nullptr, nullptr, nullptr, context.get()), xmlFreeDoc);
  if (!result || context->state != XSLT_STATE_OK) Fail(reported, "The transformation failed");
  xmlChar* text = nullptr;
  int length = 0;
  if (xsltSaveResultToString(&text, &length, result.get(), stylesheet) != 0) Fail(reported, "The result can't be written");
  TFinally freeing([&] { xmlFree(text); });
  return text ? std::string(reinterpret_cast<char*>(text), size_t(length)) : std::string();
}

}  // namespace

extern "C" const TXsltModule CorvaneModule;
const TXsltModule CorvaneModule{Load, Transform};

}  // namespace Brantex
