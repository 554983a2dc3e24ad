#pragma once
#include <string>
#include <vector>

#include "Core/UnitTestXML.h"
#include "Platform/ClassTable.h"

namespace Brantex {

enum class TNUnitVersion { Version26, Version30 };
CORVANE_ENUM(TNUnitVersion, "Version26", "Version30")

// Reads what a runner of unit tests has written. A test that was left out while running, or that came to no conclusion, was not executed.
namespace TNUnitUtils {
// The tests count from `start` on, one after the other, and without it from the time in the file. A file that is missing or no XML holds no
// tests.
std::vector<TMwUnitTestResult> LoadNUnitResultsFile(TNUnitVersion version, const std::string& path, TDateTime start = {});
std::vector<TMwUnitTestResult> LoadNUnitResultsFile(const std::string& path);  // of either version; raises for any other document
std::vector<std::string> WhyNotRun(const std::string& path);                   // of assemblies, classes and tests that should have run
}  // namespace TNUnitUtils

}  // namespace Brantex
