#include "Core/Logging/Figures.h"

#include <gtest/gtest.h>

namespace Brantex {
namespace {

TEST(LogFigures, PeopleSeeTheLastYearUpToNow) {
  const TDateTime now = EncodeDateTime(2027, 1, 2, 8);  // Saturday of week 53
  std::vector<TMwBuildHistoryItem> builds;
  for (const TDateTime start : {EncodeDateTime(2027, 1, 1, 2), EncodeDateTime(2026, 2, 1), EncodeDateTime(2026, 1, 31, 23)})
    builds.push_back({.StartTime = start, .EndTime = start, .Result = true});
  builds.push_back({.StartTime = now});  // still runs
  const auto text = [&](TBuildStatsType type) {
    std::string line;
    const TStatsList figures = CountForPeople(builds, type, now);
    for (const TStatsObj& figure : {figures.front(), figures.back()}) line += figure.Item + " " + std::to_string(figure.Success) + "; ";
    return std::to_string(figures.size()) + ": " + line;
  };
  EXPECT_EQ(text(TBuildStatsType::bsByMonth), "12: February 1; January 1; ");
  EXPECT_EQ(text(TBuildStatsType::bsByWeek), "53: Week 1 0; Week 53 1; ");
  EXPECT_EQ(text(TBuildStatsType::bsByDay), "3: 2026-01-31 1; 2027-01-01 1; ");
}

}  // namespace
}  // namespace Brantex
