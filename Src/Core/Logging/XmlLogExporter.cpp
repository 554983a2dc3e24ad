#include "Core/Logging/LogExporter.h"
#include "Core/Utils/SystemInfo.h"
#include "Core/Utils/XmlTexts.h"
#include "Platform/Guid.h"

namespace Brantex {
namespace {

std::string Number(int value, int digits) {
  std::string text = std::to_string(value);
  return text.size() < size_t(digits) ? std::string(size_t(digits) - text.size(), '0') + text : text;
}

// yyyymmddhhnnss; a duration is written as if it were a date.
std::string TimeText(TDateTime value) {
  TDateParts p = DecodeDateTime(value);
  return Number(p.Year, 4) + Number(p.Month, 2) + Number(p.Day, 2) + Number(p.Hour, 2) + Number(p.Minute, 2) + Number(p.Second, 2);
}

std::string TagText(TStatusTag tag) {
  std::string name = EnumName(tag);
  return name.empty() ? "Unknown" : name;
}

// One element for each action list and action, nested as they ran.
class TXmlLogExporter : public TLogExporter {
 public:
  using TLogExporter::TLogExporter;

 protected:
  // One level higher: the lists that ran beside it come along.
  const char* StartOfActionList() const override { return "ParentID"; }

  void WriteHeader() override {
    FOut += "<?xml version = \"1.0\" encoding=\"UTF-8\"?>\r\n<mw6log";
    Attribute("computerName", TOSInfo::GetComputerName());
    Attribute("ipAddress", TOSInfo::GetIPAddress());
    Times(FBuild.StartTime, FEndTime);
    Attribute("elapsedtime", FWasKilled ? "" : Number(FHours, 2) + "h" + Number(FMinutes, 2) + "m" + Number(FSeconds, 2) + "s");
    Attribute("result", FBuild.Result && !FWasKilled && !Has(TMwLogExportOption::eoRunFails));
    Attribute("filename", FRequest.ProjectFileName);
    Attribute("projectname", FRequest.LogTitle.empty() ? FBuild.BuildTitle : FRequest.LogTitle);
    FOut += " >\r\n";
  }

  void WriteFooter() override { FOut += "</mw6log>\r\n"; }

  void StartRow(const TLogRow& row, int indent) override {
    Indent(indent);
    if (row.IsAction()) ActionTag(row);
    else ActionListTag(row);
    Attribute("result", row.Result && (row.HasEnded || !FWasKilled));
    Attribute("childerrors", row.HasChildErrors);
    FOut += " >\r\n";
  }

  void EndRow(const TLogRow& row, int indent) override {
    Indent(indent);
    FOut += row.IsAction() ? "</action>\r\n" : "</actionlist>\r\n";
  }

  // Consecutive texts share one element, which says the tag of the first.
  void WriteMessages(TStatement& messages, int indent) override {
    int groups = 0, texts = 0;
    auto closeMessage = [&] {
      if (texts > 0) EndMessage(indent + 2 * (groups + 1), texts);
      texts = 0;
    };
    auto closeGroup = [&] {
      Indent(indent + 2 * groups--);
      FOut += "</messagegroup>\r\n";
    };
    while (messages.Next()) {
      std::string_view text = messages.View(0);
      TStatusTag tag = TStatusTag(messages.Int(1));
      if (text == cEndGroup) {
        closeMessage();
        if (groups > 0) closeGroup();
      } else if (text.substr(0, cStartGroup.size()) == cStartGroup) {
        closeMessage();
        StartGroup(indent + 2 * ++groups, text.substr(std::min(cStartGroupLength, text.size())), tag);
      } else {
        if (texts++ == 0) StartMessage(indent + 2 * (groups + 1), tag);
        else FOut += "\r\n";
        FOut += EscapeForXML(text, false, true);
      }
      Flush(cBufferSize);
    }
    closeMessage();
    while (groups > 0) closeGroup();
  }

 private:
  void Indent(int indent) { FOut.append(size_t(indent), ' '); }
  void Attribute(const char* name, std::string_view value) {
    FOut.append(" ").append(name).append("=\"").append(EscapeForXML(value, true)).append("\"");
  }
  void Attribute(const char* name, const std::string& value) { Attribute(name, std::string_view(value)); }
  void Attribute(const char* name, const char* value) { Attribute(name, std::string_view(value)); }
  void Attribute(const char* name, bool value) { Attribute(name, value ? "1" : "0"); }

  void DateOnly(TDateTime start) { Attribute("datetime", TimeText({std::floor(start.Value)})); }
  void StartAndEnd(TDateTime start, TDateTime end) {
    Attribute("starttime", TimeText(start));
    Attribute("endtime", TimeText(end));
    Attribute("runtime", TimeText(TimeBetween(start, end)));
  }
  void Times(TDateTime start, TDateTime end) {
    DateOnly(start);
    StartAndEnd(start, end);
  }

  void ActionListTag(const TLogRow& row) {
    FOut += "<actionlist";
    Attribute("name", row.ItemName);
    Times(row.StartTime, row.EndTime);
    InstanceID(row);
  }

  void ActionTag(const TLogRow& row) {
    FOut += "<action";
    Attribute("name", row.ItemName);
    Attribute("actionname", row.ActionName);
    if (Has(TMwLogExportOption::eoIncludeActionType)) Attribute("actiontype", row.ActionType);
    DateOnly(row.StartTime);
    if (Has(TMwLogExportOption::eoIncludeActionStartTime)) StartAndEnd(row.StartTime, row.EndTime);
    Attribute("status", std::to_string(int(row.Status)));
    Attribute("statusText", StatusText(row.Status));
    Attribute("actionid", row.ActionID);
    Attribute("originalactionid", row.OriginalActionID);
    InstanceID(row);
  }

  void InstanceID(const TLogRow& row) { Attribute("instanceid", std::string(row.ActionID) + std::to_string(row.Instance)); }

  void Tag(TStatusTag tag) {
    Attribute("status", std::to_string(int(tag)));
    Attribute("statusText", TagText(tag));
  }

  void StartGroup(int indent, std::string_view title, TStatusTag tag) {
    Indent(indent);
    FOut += "<messagegroup";
    Attribute("title", title);
    Tag(tag);
    FOut += ' ';
    Attribute("id", NewGUIDString());
    FOut += " >\r\n";
  }

  void StartMessage(int indent, TStatusTag tag) {
    Indent(indent);
    FOut += "<message";
    Tag(tag);
    FOut += "  ><![CDATA[";
  }

  void EndMessage(int indent, int texts) {
    FOut += "]]>";
    if (texts > 1) {
      FOut += "\r\n";
      Indent(indent);
    }
    FOut += "</message>\r\n";
  }
};

}  // namespace

std::unique_ptr<TLogExporter> NewXmlLogExporter(TDatabase& database, const TLogExportRequest& request) {
  return std::make_unique<TXmlLogExporter>(database, request);
}

}  // namespace Brantex
