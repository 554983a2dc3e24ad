#include "Core/Utils/XmlTexts.h"

#include "Core/Utils/Path.h"
#include "Platform/Files.h"
#include "Platform/Text.h"

namespace Brantex {
namespace {

constexpr std::pair<std::string_view, char> kEntities[] = {{"&amp;", '&'}, {"&lt;", '<'}, {"&gt;", '>'}, {"&#39;", '\''}, {"&quot;", '"'}};
constexpr std::string_view kReturn = "&#13;";  // a lone one or one of CR LF would come back as LF

std::string LineOf(const std::string& file, int line) {
  std::vector<std::string> lines = Text::SplitLines(ReadFile(file));
  return line > 0 && size_t(line) <= lines.size() ? std::string(Text::Trim(lines[size_t(line) - 1])) : std::string();
}

// A "]" in front of "]]>" must go too, or it would make a new end of the section with what stays.
std::string WithoutCDataEnd(std::string_view s) {
  std::string out;
  for (char c : s) {
    while (c == '>' && out.ends_with("]]")) out.pop_back();
    out += c;
  }
  return out;
}

}  // namespace

std::string EscapeForXML(std::string_view s, bool escapeQuotes, bool isCData) {
  std::string clean = StripInvalidXML(s);
  if (isCData) return WithoutCDataEnd(clean);
  std::string out;
  for (char c : clean) {
    auto entity = std::find_if(std::begin(kEntities), std::end(kEntities), [&](auto& e) { return e.second == c; });
    bool plain = entity == std::end(kEntities) || (!escapeQuotes && (c == '\'' || c == '"'));
    if (plain) out += c;
    else out += entity->first;
  }
  return out;
}

std::string EscapeWithLineEnds(std::string_view s) { return Text::Replace(EscapeForXML(s, true), "\r", kReturn); }

std::string UnEscapeForXML(std::string_view s, bool keepLineEnds) {
  std::string out;
  for (size_t i = 0; i < s.size();) {
    auto entity = std::find_if(std::begin(kEntities), std::end(kEntities), [&](auto& e) { return s.substr(i, e.first.size()) == e.first; });
    if (entity != std::end(kEntities)) {
      out += entity->second;
      i += entity->first.size();
      continue;
    }
    if (keepLineEnds && s.substr(i, kReturn.size()) == kReturn) {
      out += '\r';
      i += kReturn.size();
      continue;
    }
    if (!keepLineEnds && s[i] == '\n' && (i == 0 || s[i - 1] != '\r')) out += '\r';
    out += s[i++];
  }
  return out;
}

std::string GetNamespacesFromDocumentRootNode(const TXmlDocument& document, std::string_view prefix) {
  std::string out;
  for (auto& [name, value] : document.Root().Attributes()) {
    if (name.rfind("xmlns", 0) != 0) continue;
    out += (name[5] == ':' ? name : "xmlns:" + std::string(prefix)) + "=\"" + EscapeForXML(value, true) + "\" ";
  }
  return out;
}

bool TransformXMLtoHTML(std::string_view outputFile, std::string_view xslFile, const TXmlDocument& document, std::string& errorText) {
  errorText.clear();
  std::string stylesheet = TPathUtils::Native(xslFile);
  const char* step = "Error assigning stylesheet : ";
  try {
    TXslStylesheet transformer(stylesheet);
    step = "Error transforming xml : ";
    ReplaceFile(TPathUtils::Native(outputFile), transformer.Transform(document));
    return true;
  } catch (const EXslError& e) {
    errorText = step + e.Message();
  } catch (const EXmlError& e) {
    errorText = "Error parsing xslt file - reason: " + e.Message() + ", source text: " + LineOf(stylesheet, e.Line) +
                "\r\nXSLT file: " + std::string(xslFile);
  } catch (const EFOpenError& e) {
    errorText = "Error parsing xslt file - reason: " + e.Message() + ", source text: \r\nXSLT file: " + std::string(xslFile);
  } catch (const Exception& e) {
    errorText = step + e.Message();
  }
  return false;
}

}  // namespace Brantex
