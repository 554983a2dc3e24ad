// Compiles any bytes as a path expression and runs it over a small document.
#include "Core/Libraries/YAML/YAML.h"

using namespace Brantex;

extern "C" int LLVMFuzzerTestOneInput(const unsigned char* data, size_t size) {
  static const TYAMLDocument document = TYAML::LoadFromString(
      "items: [{a: 1, b: x, c: [1, 2.5, yes]}, {a: -3, b: '', c: {}}, null, 2001-12-14]\nset:\n  ? a\n  ? b\nname: x\nlast: [[], [[1]]]\n");
  try {
    document.Query({reinterpret_cast<const char*>(data), size});
  } catch (const Exception&) {  // a path that can't be read, or a comparison that doesn't fit
  }
  return 0;
}
