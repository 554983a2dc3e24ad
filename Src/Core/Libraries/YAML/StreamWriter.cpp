#include "Core/Libraries/YAML/StreamWriter.h"

#include "Core/Libraries/YAML/Utils.h"

namespace Brantex {

void TYAMLWriter::Write(std::string_view value) {
  FSize += value.size();
  if (FSize > YAMLMaxTextSize) throw Exception("Maximum document size exceeded");
  Put(value);
}

void TYAMLWriter::WriteLine(std::string_view value) {
  Write(value);
  Write(NewLine);
}

TYAMLStreamWriter::TYAMLStreamWriter(std::ostream& stream, TEncoding encoding, bool writeBOM) : FStream(stream), FEncoding(encoding) {
  if (writeBOM && stream.tellp() <= 0) stream << encoding.Preamble();
}

void TYAMLStreamWriter::Put(std::string_view value) {
  if (FEncoding == TEncoding::UTF8) FStream << value;
  else FStream << FEncoding.Encode(value);
  if (!FStream) throw Exception("Stream write error");
}

void TYAMLStreamWriter::Flush() {
  if (!FStream.flush()) throw Exception("Stream write error");
}

}  // namespace Brantex
