#pragma once
#include <cstddef>
#include <ostream>
#include <string>
#include <string_view>
#include <utility>

#include "Platform/Encoding.h"

namespace Brantex {

// Where the YAML and the JSON writer put their text. It takes no more than YAMLMaxTextSize: a few lines of aliases could fill any disk.
class TYAMLWriter {
 public:
  virtual ~TYAMLWriter() = default;
  void Write(std::string_view value);
  void WriteLine(std::string_view value = {});
  std::string NewLine = "\r\n";

 protected:
  virtual void Put(std::string_view value) = 0;

 private:
  size_t FSize = 0;
};

class TYAMLStringWriter : public TYAMLWriter {
 public:
  std::string Take() { return std::exchange(FText, {}); }

 protected:
  void Put(std::string_view value) override { FText += value; }

 private:
  std::string FText;
};

// Encodes the text into a stream of the caller's. The byte order mark comes only at the start of a stream. A failed write raises.
class TYAMLStreamWriter : public TYAMLWriter {
 public:
  explicit TYAMLStreamWriter(std::ostream& stream, TEncoding encoding = TEncoding::UTF8, bool writeBOM = false);
  void Flush();  // to be sure that all of it was written

 protected:
  void Put(std::string_view value) override;

 private:
  std::ostream& FStream;
  TEncoding FEncoding;
};

}  // namespace Brantex
