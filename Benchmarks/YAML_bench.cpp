#include <benchmark/benchmark.h>

#include <string>

#include "Core/Libraries/YAML/YAML.h"

using namespace Brantex;

namespace {

// An answer of an API, 10 MB of it.
const std::string& LargeAnswer() {
  static const std::string text = [] {
    std::string out = "{\"items\": [\n";
    for (int i = 0; out.size() < 10'000'000; ++i) {
      std::string id = std::to_string(i);
      out += "  {\"id\": " + id + ", \"name\": \"item " + id + "\", \"price\": " + id + ".25, \"active\": true, \"owner\": null,\n" +
             R"(   "note": "Ordered at the \"old\" shop, not paid", "tags": ["new", "sale"], "size": {"width": 10, "height": 20}},)"
             "\n";
    }
    return out + "  {}\n]}\n";
  }();
  return text;
}

void ReadJSON(benchmark::State& state) {
  for (auto _ : state) {
    TYAMLDocument document = TYAML::LoadFromString(LargeAnswer());
    benchmark::DoNotOptimize(document.GetRoot()->GetCount());
    state.PauseTiming();
    document = TYAMLDocument();
    state.ResumeTiming();
  }
  state.SetBytesProcessed(int64_t(state.iterations() * LargeAnswer().size()));
}
BENCHMARK(ReadJSON)->Unit(benchmark::kMillisecond);

void WriteJSON(benchmark::State& state) {
  TYAMLDocument document = TYAML::LoadFromString(LargeAnswer());
  for (auto _ : state) benchmark::DoNotOptimize(TYAML::WriteToJSONString(document));
  state.SetBytesProcessed(int64_t(state.iterations() * LargeAnswer().size()));
}
BENCHMARK(WriteJSON)->Unit(benchmark::kMillisecond);

void WriteYAML(benchmark::State& state) {
  TYAMLDocument document = TYAML::LoadFromString(LargeAnswer());
  for (auto _ : state) benchmark::DoNotOptimize(TYAML::WriteToString(document));
  state.SetBytesProcessed(int64_t(state.iterations() * LargeAnswer().size()));
}
BENCHMARK(WriteYAML)->Unit(benchmark::kMillisecond);

}  // namespace
