#include "Core/Metrics/Registry.h"

namespace Brantex {
namespace {

TEST(MetricsRegistry, KeepsNamesInTheirOrderAndTellsScriptsOfThem) {
  std::string constants;
  TMwMetricsRegistry registry;
  registry.SetRegisterConstant([&](const std::string& name, const std::string& value) { constants += name + "=" + value + " "; });
  registry.RegisterMetric("Help_Compilers", "Local_Links", TMwMetricsValueType::vtInteger);
  registry.RegisterMetric("HELP_COMPILERS", "URL", TMwMetricsValueType::vtString);
  registry.RegisterMetric("Help_Compilers", "local_links", TMwMetricsValueType::vtString);
  registry.RegisterCategory("Variables");
  registry.RegisterCategory("variables");
  EXPECT_EQ(registry.GetCategories(), (std::vector<std::string>{"Help_Compilers", "Variables"}));
  EXPECT_EQ(constants, "mcHelpCompilers=Help_Compilers mnLocalLinks=Local_Links mnURL=URL mnlocallinks=local_links mcVariables=Variables ");
  const auto metrics = registry.GetMetrics("help_compilers", true);
  ASSERT_EQ(metrics.size(), 2);
  EXPECT_EQ(metrics[0].Name + " " + metrics[1].Name, "LocalLinks URL");
  EXPECT_EQ(metrics[0].ValueType, TMwMetricsValueType::vtInteger) << "the first registration counts";
  EXPECT_TRUE(registry.MetricExists("Help_Compilers", "url"));
  EXPECT_FALSE(registry.MetricExists("Variables", "url"));
  EXPECT_EQ(TMwMetricsRegistry::GetMetricName("FilesIndexed"), "Files_Indexed");
}

}  // namespace
}  // namespace Brantex
