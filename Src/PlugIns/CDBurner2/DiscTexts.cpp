#include "PlugIns/CDBurner2/DiscTexts.h"

#include "Platform/Text.h"

namespace Brantex {
namespace {

constexpr const char* kPhases[] = {"Validating Media",  "Formatting Media", "Initializing Hardware",
                                   "Calibrating Power", "Writing Data",     "Finalization",
                                   "Completed",         "Verifying"};

struct TMediaType {
  const char* Name;
  const char* Profile;  // how the burning program's name for it begins
};
constexpr TMediaType kMediaTypes[] = {
    {"Unknown Media Type", "?"},
    {"CD-ROM", "CD-ROM"},
    {"CD-R", "CD-R"},
    {"CD-RW", "CD-RW"},
    {"DVD ROM", "DVD-ROM"},
    {"DVD-RAM", "DVD-RAM"},
    {"DVD+R", "DVD+R"},
    {"DVD+RW", "DVD+RW"},
    {"DVD+R Dual Layer", "DVD+R/DL"},
    {"DVD-R", "DVD-R"},
    {"DVD-RW", "DVD-RW"},
    {"DVD-R Dual Layer", "DVD-R/DL"},
    {"Disk", "stdio file"},
    {"DVD+RW DL", "DVD+RW/DL"},
    {"HD DVD-ROM", "HD-DVD-ROM"},
    {"HD DVD-R", "HD-DVD-R"},
    {"HD DVD-RAM", "HD-DVD-RAM"},
    {"Blu-ray DVD (BD-ROM)", "BD-ROM"},
    {"Blu-ray media", "BD-R"},
    {"Blu-ray Rewritable media", "BD-RE"},
};

}  // namespace

std::string FormatDataWriteActionToString(int phase) { return phase < 0 || phase >= int(std::size(kPhases)) ? "" : kPhases[phase]; }

std::string GetMediaTypeString(int type) { return kMediaTypes[type < 0 || type >= int(std::size(kMediaTypes)) ? 0 : type].Name; }

int MediaTypeOf(const std::string& profile) {
  int found = 0;
  for (int i = 0; i < int(std::size(kMediaTypes)); ++i) {
    const std::string_view known = kMediaTypes[i].Profile, best = kMediaTypes[found].Profile;
    if (profile.starts_with(known) && (found == 0 || known.size() > best.size())) found = i;
  }
  return found;
}

}  // namespace Brantex
