#include "Core/Utils/ErrorReport.h"

#include "Platform/Exception.h"

namespace Brantex {
namespace {
TGlobalErrorReportingProcedure report;
}

void AssignGlobalErrorReportingProcedure(TGlobalErrorReportingProcedure procedure) { report = std::move(procedure); }

void ReportGlobalError(const std::string& message) {
  if (!report) throw Exception("Unable to report global error : " + message);
  report(message);
}

}  // namespace Brantex
