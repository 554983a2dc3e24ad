#pragma once
#include <libxml/parser.h>

#include <string>
#include <string_view>

// How Xml.cpp and the module for stylesheets call libxml2.
namespace Brantex::LibXml {

inline const xmlChar* Bytes(const std::string& s) { return reinterpret_cast<const xmlChar*>(s.c_str()); }

inline std::string Taken(xmlChar* text) {  // frees it
  std::string out = text ? reinterpret_cast<char*>(text) : "";
  xmlFree(text);
  return out;
}

// The first failure of a call into the library; a fatal one goes before others.
struct TFailure {
  std::string Reason;
  int Level = 0, Line = 0, Column = 0;
  void Note(const xmlError* error);
};

// Null when it can't be read, which `failure` explains.
xmlDoc* ReadDocument(std::string_view bytes, const char* name, const char* encoding, int options, xmlDict* dictionary, TFailure& failure);

// Collects the library's messages on this thread while it lives.
class TMessages {
 public:
  TMessages();
  ~TMessages();
  std::string Text;

 private:
  xmlStructuredErrorFunc FOldHandler;
  void* FOldContext;
  xmlGenericErrorFunc FOldPrinter;
  void* FOldTarget;
};
void NoteMessage(void*, const char* format, ...);

}  // namespace Brantex::LibXml
