#pragma once
#include <functional>
#include <string>
#include <string_view>
#include <vector>

namespace Brantex {

enum class TMwMetricsValueType { vtInteger, vtString };

// The catalogue of the metrics that a run can record: names in categories, both looked up without case. It is filled at start-up; after
// that it is only read. Names are stored with "_" between their words and shown without.
class TMwMetricsRegistry {
 public:
  struct TMetric {
    std::string Name;
    TMwMetricsValueType ValueType;  // as it was first registered
  };
  // Told of each name that scripts may use as a constant: "mc" and "mn" go before the shown form of categories and metrics.
  using TRegisterConstant = std::function<void(const std::string& name, const std::string& value)>;
  void SetRegisterConstant(TRegisterConstant value) { FRegisterConstant = std::move(value); }

  void RegisterCategory(const std::string& category) { FindOrAdd(category); }
  void RegisterMetric(const std::string& category, const std::string& name, TMwMetricsValueType valueType);
  bool MetricExists(std::string_view category, std::string_view name) const;
  std::vector<std::string> GetCategories() const;
  std::vector<TMetric> GetMetrics(std::string_view category, bool displayNames) const;

  static std::string GetDisplayName(std::string_view name);
  static std::string GetMetricName(std::string_view displayName);  // "_" before each capital but the first character

 private:
  struct TCategory {
    std::string Name;
    std::vector<TMetric> Metrics;
  };
  const TCategory* Find(std::string_view category) const;
  TCategory& FindOrAdd(const std::string& category);
  void RegisterConstant(const char* prefix, const std::string& name) const;

  std::vector<TCategory> FCategories;
  TRegisterConstant FRegisterConstant;
};

TMwMetricsRegistry& MwMetricsRegistry();  // the process's one
void RegisterMetrics();                   // the system's own metrics

}  // namespace Brantex
