#include "Core/Logging/LogExporter.h"
#include "Core/Serialization/ProjectFile.h"
#include "Core/Utils/TextParts.h"
#include "Platform/Text.h"

namespace Brantex {
namespace {

// One line for each action list, action and logged line, indented by its depth.
class TTextLogExporter : public TLogExporter {
 public:
  using TLogExporter::TLogExporter;

 protected:
  const char* StartOfActionList() const override { return "LogID"; }

  void WriteHeader() override {
    Line("Corvane Project : " + FRequest.ProjectFileName);
    Line("Start Time : " + DateToStr(FBuild.StartTime) + " " + TimeToStr(FBuild.StartTime));
    if (FRequest.Part == TLogExportRequest::Build) WriteMessages(FMessages.Open(FBuild.LogID), 0);  // warnings about the project
  }

  void WriteFooter() override {
    Line("Result : " + OutcomeText() + (FBuild.Failure.empty() ? "" : ": " + FBuild.Failure));
    Line("");
    if (FWasKilled) return Line("Elapsed Time :");  // nobody knows
    Line("Elapsed Time : " + std::to_string(FHours) + " hrs, " + std::to_string(FMinutes) + " min, " + std::to_string(FSeconds) + " sec.");
  }

  void StartRow(const TLogRow& row, int indent) override {
    const std::string name = TitleInOneLine(std::string(row.ItemName));
    const bool isSameDay = std::floor(row.StartTime.Value) == std::floor(FBuild.StartTime.Value);
    Line(FormatDateTime(isSameDay ? "[hh:nn:ss]" : "[yyyy-mm-dd hh:nn:ss]", row.StartTime) + std::string(size_t(indent), ' ') +
         (row.IsAction() ? "Action : " + name + " [" + StatusText(row.Status) + "]" : "Action List : " + name));
  }

  void WriteMessages(TStatement& messages, int indent) override {
    const std::string margin(size_t(indent) + 10, ' ');
    while (messages.Next()) {
      std::string_view text = messages.View(0);
      if (text == cEndGroup) continue;
      if (text.substr(0, cStartGroup.size()) == cStartGroup) text.remove_prefix(std::min(cStartGroupLength, text.size()));
      for (const std::string& line : Text::SplitLines(text)) Line(margin + line);
      Flush(cBufferSize);
    }
  }

 private:
  void Line(const std::string& text) { FOut.append(text).append(FBreak); }

  const std::string FBreak = GetProjectBreaks(FRequest.ProjectFileName);
};

}  // namespace

std::unique_ptr<TLogExporter> NewTextLogExporter(TDatabase& database, const TLogExportRequest& request) {
  return std::make_unique<TTextLogExporter>(database, request);
}

}  // namespace Brantex
