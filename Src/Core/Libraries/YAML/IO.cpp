#include "Core/Libraries/YAML/IO.h"

#include <filesystem>
#include <utility>

#include "Core/Libraries/YAML/Utils.h"
#include "Platform/Encoding.h"
#include "Platform/Files.h"
#include "Platform/Text.h"

namespace Brantex {
namespace {

std::string Decode(std::string bytes) {
  if (bytes.size() > YAMLMaxTextSize) throw Exception("Maximum document size exceeded");
  for (TEncoding encoding : {TEncoding::UTF16, TEncoding::UTF16BE}) {
    if (bytes.starts_with(encoding.Preamble())) return encoding.Decode(std::string_view(bytes).substr(2));
  }
  if (bytes.starts_with(TEncoding::UTF8.Preamble())) bytes.erase(0, 3);
  return Text::IsValidUtf8(bytes) ? std::move(bytes) : Text::Repair(bytes);
}

}  // namespace

TInputReader::TInputReader(std::string bytes) : FText(Decode(std::move(bytes))) {}

TInputReader::TPlace TInputReader::PlaceOf(size_t position) const {
  int line = 1;
  size_t start = 0;
  for (size_t i = 0; i < position; ++i) {
    if (FText[i] == '\n' || (FText[i] == '\r' && (i + 1 == FText.size() || FText[i + 1] != '\n'))) ++line, start = i + 1;
  }
  return {line, int(Text::Length(std::string_view(FText).substr(start, position - start))) + 1};
}

TInputReader TInputReaderFactory::CreateFromStream(std::istream& stream) {
  std::string text;
  char chunk[65536];
  while (stream.read(chunk, sizeof chunk), stream.gcount() > 0 && text.size() <= YAMLMaxTextSize) {
    text.append(chunk, size_t(stream.gcount()));
  }
  if (stream.bad()) throw Exception("Stream read error");
  return TInputReader(std::move(text));
}

TInputReader TInputReaderFactory::CreateFromFile(const std::string& fileName) {
  std::error_code unknown;
  auto size = std::filesystem::file_size(fileName, unknown);
  if (!unknown && size > YAMLMaxTextSize) throw Exception("Maximum document size exceeded");
  return TInputReader(ReadFile(fileName));
}

}  // namespace Brantex
