#include "Core/Metrics/Registry.h"

#include "Platform/Text.h"

namespace Brantex {

TMwMetricsRegistry& MwMetricsRegistry() {
  static TMwMetricsRegistry registry;
  return registry;
}

const TMwMetricsRegistry::TCategory* TMwMetricsRegistry::Find(std::string_view category) const {
  auto it = std::find_if(FCategories.begin(), FCategories.end(), [&](const TCategory& item) { return Text::Same(item.Name, category); });
  return it == FCategories.end() ? nullptr : &*it;
}

void TMwMetricsRegistry::RegisterConstant(const char* prefix, const std::string& name) const {
  if (FRegisterConstant) FRegisterConstant(prefix + GetDisplayName(name), name);
}

TMwMetricsRegistry::TCategory& TMwMetricsRegistry::FindOrAdd(const std::string& category) {
  if (const TCategory* found = Find(category)) return FCategories[size_t(found - FCategories.data())];
  RegisterConstant("mc", category);
  return FCategories.emplace_back(TCategory{category, {}});
}

void TMwMetricsRegistry::RegisterMetric(const std::string& category, const std::string& name, TMwMetricsValueType valueType) {
  TCategory& owner = FindOrAdd(category);
  if (!MetricExists(category, name)) owner.Metrics.push_back({name, valueType});
  RegisterConstant("mn", name);
}

bool TMwMetricsRegistry::MetricExists(std::string_view category, std::string_view name) const {
  const TCategory* found = Find(category);
  return found &&
         std::any_of(found->Metrics.begin(), found->Metrics.end(), [&](const TMetric& metric) { return Text::Same(metric.Name, name); });
}

std::vector<std::string> TMwMetricsRegistry::GetCategories() const {
  std::vector<std::string> names;
  for (const TCategory& category : FCategories) names.push_back(category.Name);
  return names;
}

std::vector<TMwMetricsRegistry::TMetric> TMwMetricsRegistry::GetMetrics(std::string_view category, bool displayNames) const {
  const TCategory* found = Find(category);
  std::vector<TMetric> metrics = found ? found->Metrics : std::vector<TMetric>();
  for (TMetric& metric : metrics) {
    if (displayNames) metric.Name = GetDisplayName(metric.Name);
  }
  return metrics;
}

std::string TMwMetricsRegistry::GetDisplayName(std::string_view name) { return Text::Replace(name, "_", ""); }

std::string TMwMetricsRegistry::GetMetricName(std::string_view displayName) {
  std::string name;
  for (char c : displayName) {
    if (c >= 'A' && c <= 'Z' && !name.empty()) name += '_';
    name += c;
  }
  return name;
}

void RegisterMetrics() {
  using enum TMwMetricsValueType;
  const struct {
    const char* Category;
    TMwMetricsValueType ValueType;
    std::vector<const char*> Names;
  } catalogue[] = {
      {"Build_Duration", vtString, {"BuildDuration"}},
      {"Compiler", vtInteger, {"Hints", "Warnings", "Errors", "Lines"}},
      {"Help_Compilers",
       vtInteger,
       {"Warnings", "Topics", "Graphics", "Notes", "Local_Links", "Internet_Links", "File_Size", "Keywords", "Files_Indexed",
        "Files_Skipped", "Files_Filtered", "Files_Downloaded", "Unique_Words", "Total_Words", "Ave_Unique_Words_Per_Page",
        "Ave_Words_Per_Page", "Errors", "Total_Bytes"}},
      {"Unit_Tests", vtInteger, {"Tests_Successful", "Tests_Failed", "Tests_Not_Run", "Tests_Run_Time"}},
      {"Static_Analysis", vtInteger, {"Messages"}},
      {"Variables", vtString, {}},
      {"Artifacts",
       vtString,
       {"File", "Folder", "URL", "Installer", "Exe_File", "Zip_File", "Rar_File", "Jar_File", "War_File", "Html_File", "Txt_File"}},
      {"Build_Info", vtString, {"Custom_Message", "Build_Version", "Download_Url", "Website"}},
  };
  for (const auto& entry : catalogue) {
    MwMetricsRegistry().RegisterCategory(entry.Category);
    for (const char* name : entry.Names) MwMetricsRegistry().RegisterMetric(entry.Category, name, entry.ValueType);
  }
}

}  // namespace Brantex
