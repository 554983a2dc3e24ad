#include <fcntl.h>
#include <unistd.h>

#include <cstdio>
#include <iostream>

#include "Core/Logging/Figures.h"
#include "Core/Logging/Search.h"
#include "Core/Logging/Tables.h"
#include "Core/ReturnCodes.h"
#include "Core/Utils/OwnFolder.h"
#include "Core/Utils/TextParts.h"
#include "Hosts/Console/Commands.h"
#include "Hosts/Console/HistoryPage.h"
#include "Hosts/Console/Runs.h"
#include "Platform/FileHandle.h"

namespace Brantex {
namespace {

constexpr size_t kOnScreen = 25, kLinesOnScreen = 5;
constexpr const char* kOnlyResult = "Only the result of this run is kept. The setting LogHistoryCount says how many runs keep all.";

bool IsOnScreen() { return isatty(STDOUT_FILENO); }
const char* Colour(const char* colour) { return IsOnScreen() ? colour : ""; }
std::string Many(size_t count, const char* one) { return std::to_string(count) + " " + one + (count == 1 ? "" : "s"); }

// What the database says of a damaged file ends with a long statement.
std::string ReasonOf(const EDatabaseError& e) { return e.Kind == EDatabaseError::Damaged ? "it is damaged" : e.what(); }

std::string RunTimeText(TDateTime time) {
  const int seconds = int(std::lround(time.Value * 86400));
  char text[32];
  std::snprintf(text, sizeof text, "%d:%02d:%02d", seconds / 3600, seconds / 60 % 60, seconds % 60);
  return text;
}

void Export(const TProjectRun& run, const std::string& project, const std::string& fileName, TExportFormat format) {
  using enum TMwLogExportOption;
  std::error_code none;
  if (std::filesystem::equivalent(fileName, run.Log->Name(), none))
    throw EExit(rcInvalidArgs, "The exported log would take the place of " + fileName);
  TLogExportSettings settings;
  settings.FileName = fileName;
  settings.Format = format;
  settings.Options = {eoIncludeActionOutput, eoIncludeActionType, eoIncludeActionStartTime, eoIncludeActionRunTime,
                      eoIncludeXMLRoot,      eoIncludeSummary,    eoIncludeHeading,         eoIncludeSearch};
  if (!run.IsAtWork) settings.Options.Include(eoNobodyRuns);
  std::string error = "the log cannot be written";
  try {
    const bool isWritten = WriteLog(settings, [&](TExportFormat kind, std::string& file, TMwLogExportOptions options) {
      return run.Log->Ask([&](TMwLogArchive& log) {
        return log.ExportBuildLog(kind, run.Item.BuildID, NameOf(project), std::filesystem::absolute(project).lexically_normal().string(),
                                  file, options);
      });
    });
    if (isWritten) return;
  } catch (const EDatabaseError&) {
    throw;  // it is the log that can't be read
  } catch (const std::exception& e) {
    error = e.what();
  }
  throw EExit(rcLogFileProblem, fileName + ": " + error);
}

void ShowRun(const TProjectRun& shown) {
  const TMwBuildHistoryItem& run = shown.Item;
  std::printf("%4d  %s  %8s  %s%s%s", shown.Number, FormatDateTime("yyyy-mm-dd hh:nn:ss", run.StartTime).c_str(),
              shown.HasEnd() ? RunTimeText(run.GetRunTime()).c_str() : "",
              Colour(shown.IsAtWork                 ? ""
                     : run.Result && shown.HasEnd() ? "\033[32m"
                                                    : "\033[31m"),
              shown.Result(), Colour("\033[0m"));
  if (!run.Failure.empty()) std::printf(": %s", run.Failure.c_str());
  if (run.Incomplete && shown.HasEnd()) std::printf(" (its log is incomplete)");
  if (!shown.Title.empty()) std::printf("  \"%s\"", shown.Title.c_str());
  std::printf("\n");
}

// Its reader may take hours, as in "| less". Nobody may hold the log as long as that.
void ShowText(const TProjectRun& run, const std::string& project) {
  const TOwnFolder folder;
  const std::string file = folder / "log.txt";
  Export(run, project, file, TExportFormat::efText);
  const TFileHandle text(open(file.c_str(), O_RDONLY | O_CLOEXEC));
  if (!text.IsOpen()) throw EOSError(errno);
  std::string block(1 << 16, '\0');
  size_t mark = 3;  // the byte-order mark
  for (ssize_t count; (count = read(text.Get(), block.data(), block.size())) > 0; mark = 0) {
    std::string part = block.substr(mark, size_t(count) - mark);
    std::erase(part, '\r');
    std::fwrite(part.data(), 1, part.size(), stdout);
  }
}

void ShowWhatIsLeft(size_t shown, size_t all) {
  if (shown < all) std::printf("These are the last %zu of %zu. With \"| less\" behind the command you see all.\n", shown, all);
}

// ---- Search ----------------------------------------------------------------------------------------------------------------------------

struct TFoundStep {
  std::string Title;
  TDateTime Time;
  std::vector<std::string> Lines;
};

std::vector<TFoundStep> Find(const TProjectRun& run, const std::string& text) {
  const TLogSearch search(text);
  const std::string& id = run.Item.BuildID;
  return run.Log->Ask([&](TMwLogArchive& log) {
    std::vector<TFoundStep> steps;
    for (const TMwLogItem& item : log.FindActionsWithDescription(id, text)) {
      const bool isRun = item.LogID == run.Item.LogID;  // what it says itself, such as warnings about its project
      TFoundStep step{isRun ? "About the run" : TitleInOneLine(item.LogTitle), item.StartTime, {}};
      for (const TMwLogMessageItem& message : search.InMessages ? log.GetMessagesForLogItem(id, item.LogID) : TMwLogMessagesCollection()) {
        std::string_view line = message.Text;
        if (line.starts_with(cStartGroup)) line.remove_prefix(std::min(cStartGroupLength, line.size()));
        if (line != cEndGroup && Text::ContainsNoCase(line, search.Text)) step.Lines.emplace_back(line);
      }
      const bool isItsTitle = search.InTitles && !isRun && Text::ContainsNoCase(item.LogTitle, search.Text);
      if (isItsTitle || !step.Lines.empty()) steps.push_back(std::move(step));
    }
    return steps;
  });
}

void ShowFound(const std::vector<TFoundStep>& steps, size_t most) {
  size_t shown = 0, left = 0;
  for (const TFoundStep& step : steps) {
    if (shown < most) std::printf("      %s  %s\n", TimeToStr(step.Time).c_str(), step.Title.c_str());
    for (const std::string& line : step.Lines) {
      if (shown++ < most) std::printf("                %s\n", line.c_str());
      else ++left;
    }
    shown += step.Lines.empty();
  }
  if (left) std::printf("                %s more: the run's number behind the project shows all\n", Many(left, "line").c_str());
}

void ShowAsJson(const TProjectRun& run, const std::vector<TFoundStep>& steps) {
  const auto json = AsJson(run);
  const auto found = json->AddOrSetSequence("found");
  for (const TFoundStep& step : steps) {
    const auto item = found->AddMapping();
    item->SetObjectValue("time", TimeToStr(step.Time));
    item->SetObjectValue("step", step.Title);
    const auto lines = item->AddOrSetSequence("lines");
    for (const std::string& line : step.Lines) lines->AddValue(line);
  }
  std::printf("%s\n", InOneLine(*json).c_str());
}

// The text that is looked for isn't shown: it may be a password.
int FindIn(const std::vector<TProjectRun>& runs, const TArguments& arguments) {
  const size_t most = IsOnScreen() ? kOnScreen : runs.size();
  size_t found = 0, read = 0;
  for (const TProjectRun& run : runs) {
    if (!run.HasLines()) continue;
    ++read;
    const std::vector<TFoundStep> steps = Find(run, arguments.Find);
    if (steps.empty()) continue;
    ++found;
    if (arguments.AsJson) {
      ShowAsJson(run, steps);
    } else if (found <= most) {
      ShowRun(run);
      ShowFound(steps, IsOnScreen() && !arguments.IsOneRun() ? kLinesOnScreen : std::string::npos);
    }
  }
  if (arguments.AsJson) return rcOK;
  ShowWhatIsLeft(std::min(found, most), found);
  if (arguments.IsOneRun()) {
    if (!read) std::printf("%s\n", kOnlyResult);
    else if (!found) std::printf("Run %d doesn't have this text.\n", runs[0].Number);
    return rcOK;
  }
  std::printf("%s of %s %s this text.", found ? std::to_string(found).c_str() : "None", Many(read, "run").c_str(),
              found < 2 ? "has" : "have");
  if (read < runs.size())
    std::printf(" %s can't be searched: only the result is kept. The setting LogHistoryCount says how many keep all (corvane help log).",
                Many(runs.size() - read, "more run").c_str());
  if (!found && read) std::printf(" Steps that delete name their files only with logfilesdeleted or logdeletedfiles = true.");
  std::printf("\n");
  return rcOK;
}

// ---- Figures ---------------------------------------------------------------------------------------------------------------------------

void ShowBar(int count, int most, const char* colour) {
  constexpr int kWidest = 40;
  std::string bar;
  for (int i = 0; i < (count * kWidest + most - 1) / most; ++i) bar += "\u2588";
  std::printf("%s%s\033[0m", colour, bar.c_str());
}

int ShowFigures(const std::vector<TProjectRun>& runs, TBuildStatsType type) {
  std::vector<TMwBuildHistoryItem> builds;
  for (const TProjectRun& run : runs) builds.push_back(run.Item);
  TStatsList figures = CountForPeople(builds, type, Now());
  const size_t all = figures.size();
  if (IsOnScreen() && type == TBuildStatsType::bsByDay && all > kOnScreen) figures.erase(figures.begin(), figures.end() - kOnScreen);
  size_t width = 0;
  int most = 1;
  for (const TStatsObj& figure : figures) {
    width = std::max(width, figure.Item.size());
    most = std::max(most, figure.Success + figure.Fail);
  }
  for (const TStatsObj& figure : figures) {
    std::printf("%-*s  %5d succeeded  %5d failed", int(width), figure.Item.c_str(), figure.Success, figure.Fail);
    if (IsOnScreen()) {
      std::printf("  ");
      ShowBar(figure.Success, most, "\033[32m");
      ShowBar(figure.Fail, most, "\033[31m");
    }
    std::printf("\n");
  }
  ShowWhatIsLeft(figures.size(), all);
  return rcOK;
}

// On a terminal, below the list.
void ShowRatio(const std::vector<TProjectRun>& runs) {
  const auto good = std::ranges::count_if(runs, [](const TProjectRun& run) { return run.HasEnd() && run.Item.Result && !run.Item.IsPart; });
  const auto ended = std::ranges::count_if(runs, [](const TProjectRun& run) { return !run.IsAtWork && !run.Item.IsPart; });
  if (ended > 1) std::printf("%zu of %zu runs succeeded.\n", size_t(good), size_t(ended));
}

// ---- Deletion --------------------------------------------------------------------------------------------------------------------------

// The log isn't open meanwhile.
bool IsMeant(const TProjectRun& run, const TArguments& arguments) {
  if (arguments.IsSure || !LogOptions()->ConfirmDeleteRunLog) return true;
  ShowRun(run);
  std::printf("Delete the log of this run? Its result stays. (y/n) ");
  std::fflush(stdout);
  std::string answer;
  if (!std::getline(std::cin, answer)) throw EExit(rcInvalidArgs, "\nNothing was deleted. With -yes nobody is asked.");
  return Text::Same(Text::Trim(answer), "y") || Text::Same(Text::Trim(answer), "yes");
}

int DeleteLog(const TProjectRun& run, const TArguments& arguments) {
  if (!run.HasLines()) return std::printf("%s\n", kOnlyResult), rcOK;
  if (!IsMeant(run, arguments)) return std::printf("Nothing was deleted.\n"), rcOK;
  try {
    run.Log->DeleteRun(run.Item.BuildID);
  } catch (const EDatabaseError& e) {
    const bool isHeld = e.Kind == EDatabaseError::Locked;
    throw EExit(rcLogFileProblem, "Nothing was deleted: " + (isHeld ? "a run holds the log at the moment" : ReasonOf(e)));
  }
  std::printf("The log of run %d is deleted.\n", run.Number);
  return rcOK;
}

// ---- The command -----------------------------------------------------------------------------------------------------------------------

std::vector<TProjectRun> ChosenRuns(const TArguments& arguments) {
  const bool isOneNeeded = !arguments.Logs.empty() || !arguments.History.empty() || arguments.Delete;
  std::vector<TProjectRun> runs = RunsOf(arguments.ProjectFile, isOneNeeded);
  if (arguments.Run > int(runs.size())) throw EExit(rcInvalidArgs, "The log has only " + Many(runs.size(), "run"));
  if (arguments.Run) runs = {runs[size_t(arguments.Run) - 1]};
  if (!arguments.RunID.empty()) {
    std::erase_if(runs, [&](const TProjectRun& run) { return !Text::Same(run.Item.BuildID, arguments.RunID); });
    if (runs.empty()) throw EExit(rcInvalidArgs, "There is no such run");
  }
  if (arguments.OnlyFailed) std::erase_if(runs, [](const TProjectRun& run) { return run.Item.Result; });
  return runs;
}

int ShowList(const std::vector<TProjectRun>& runs, const TArguments& arguments) {
  const size_t count = IsOnScreen() ? std::min(runs.size(), kOnScreen) : runs.size();
  for (size_t i = 0; i < count; ++i) ShowRun(runs[i]);
  ShowWhatIsLeft(count, runs.size());
  if (runs.empty() && arguments.IsOneRun()) std::printf("Run %d has not failed.\n", arguments.Run);
  else if (runs.empty()) std::printf("%s\n", arguments.OnlyFailed ? "No run has failed." : "The log is empty.");
  else if (arguments.IsOneRun() && runs[0].HasLines()) ShowText(runs[0], arguments.ProjectFile);
  else if (arguments.IsOneRun()) std::printf("%s\n", kOnlyResult);
  else if (IsOnScreen() && !arguments.OnlyFailed) ShowRatio(runs);
  return rcOK;
}

}  // namespace

int ShowLog(const TArguments& arguments) try {
  const std::vector<TProjectRun> runs = ChosenRuns(arguments);
  if (arguments.CountBy) return ShowFigures(runs, *arguments.CountBy);
  if (!arguments.History.empty()) return WriteHistoryPage(runs, arguments.ProjectFile, arguments.History), rcOK;
  if (!arguments.Find.empty()) return FindIn(runs, arguments);
  if (arguments.Logs.empty() && !arguments.Delete) {
    if (!arguments.AsJson) return ShowList(runs, arguments);
    for (const TProjectRun& run : runs) std::printf("%s\n", InOneLine(*AsJson(run)).c_str());
    return rcOK;
  }
  if (runs.empty()) throw EExit(rcInvalidArgs, "There is no such run");
  if (arguments.Delete) return DeleteLog(runs[0], arguments);
  if (!runs[0].HasLines()) throw EExit(rcLogFileProblem, kOnlyResult);
  for (const auto& [format, file] : arguments.Logs) Export(runs[0], arguments.ProjectFile, file, format);
  return rcOK;
} catch (const EDatabaseError& e) {
  throw EExit(rcLogFileProblem, "The log of " + arguments.ProjectFile + " can't be read: " + ReasonOf(e));
}

}  // namespace Brantex
