#include "Core/Logging/Figures.h"

namespace Brantex {
namespace {

// ISO 8601: weeks start on Monday, week 1 holds the first Thursday.
int WeekOfYear(TDateTime date) {
  double day = std::floor(date.Value);
  int fromMonday = (DecodeDateTime(date).DayOfWeek + 6) % 7;
  TDateTime thursday{day - fromMonday + 3};
  return int(thursday.Value - EncodeDateTime(DecodeDateTime(thursday).Year, 1, 1).Value) / 7 + 1;
}

TStatsList Entries(std::initializer_list<const char*> labels) {
  TStatsList list;
  for (const char* label : labels) list.push_back({label});
  return list;
}

TStatsList EntriesOf(TBuildStatsType type) {
  TStatsList list;
  switch (type) {
    case TBuildStatsType::bsTimeOfDay:
      for (int hour = 0; hour < 24; ++hour) list.push_back({std::to_string(hour) + ":00"});
      break;
    case TBuildStatsType::bsDayOfWeek: return Entries({"Monday", "Tuesday", "Wednesday", "Thursday", "Friday", "Saturday", "Sunday"});
    case TBuildStatsType::bsByDay: break;
    case TBuildStatsType::bsByWeek:
      for (int week = 1; week <= 53; ++week) list.push_back({std::to_string(week)});
      break;
    case TBuildStatsType::bsByMonth:
      return Entries(
          {"January", "February", "March", "April", "May", "June", "July", "August", "September", "October", "November", "December"});
  }
  return list;
}

}  // namespace

TBuildCounter::TBuildCounter(TBuildStatsType type) : Entries(EntriesOf(type)), FType(type) {}

void TBuildCounter::Count(TDateTime start, bool result) {
  TStatsObj& entry = EntryOf(start);
  ++(result ? entry.Success : entry.Fail);
}

TStatsObj& TBuildCounter::EntryOf(TDateTime start) {
  TDateParts parts = DecodeDateTime(start);
  switch (FType) {
    case TBuildStatsType::bsTimeOfDay: return Entries[size_t(parts.Hour)];
    case TBuildStatsType::bsDayOfWeek: return Entries[size_t(parts.DayOfWeek + 6) % 7];
    case TBuildStatsType::bsByWeek: return Entries[size_t(WeekOfYear(start) - 1)];
    case TBuildStatsType::bsByMonth: return Entries[size_t(parts.Month - 1)];
    case TBuildStatsType::bsByDay: break;
  }
  std::string day = DateToStr(start);
  if (Entries.empty() || Entries.back().Item != day) Entries.push_back({day});
  return Entries.back();
}

TStatsList CountForPeople(const std::vector<TMwBuildHistoryItem>& builds, TBuildStatsType type, TDateTime now) {
  const TDateParts today = DecodeDateTime(now);
  TDateTime from;
  size_t present = 0;
  if (type == TBuildStatsType::bsByWeek) {
    from.Value = std::floor(now.Value) - (today.DayOfWeek + 6) % 7 - 51 * 7;
    present = size_t(WeekOfYear(now));
    if (WeekOfYear({from.Value - 7}) != int(present)) from.Value -= 7;  // of a year that has 53
  } else if (type == TBuildStatsType::bsByMonth) {
    from = IncMonth(EncodeDateTime(today.Year, today.Month, 1), -11);
    present = size_t(today.Month);
  }
  std::vector<std::pair<double, bool>> ended;
  for (const TMwBuildHistoryItem& build : builds) {
    if (build.EndTime.Value && !build.IsPart && build.StartTime.Value >= from.Value)
      ended.emplace_back(build.StartTime.Value, build.Result);
  }
  std::ranges::sort(ended);
  TBuildCounter counter(type);
  for (const auto& [start, result] : ended) counter.Count({start}, result);
  std::ranges::rotate(counter.Entries, counter.Entries.begin() + std::ptrdiff_t(present));
  if (type != TBuildStatsType::bsByWeek) return std::move(counter.Entries);
  std::erase_if(counter.Entries, [](const TStatsObj& week) { return week.Item == "53" && !week.Success && !week.Fail; });
  for (TStatsObj& week : counter.Entries) week.Item.insert(0, "Week ");
  return std::move(counter.Entries);
}

}  // namespace Brantex
