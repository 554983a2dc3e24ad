#include "PlugIns/CDBurner2/CDOptions.h"

#include "Core/Options/Service.h"

namespace Brantex {

std::shared_ptr<TMwCDOptions> CDOptions() { return OptionsService().Find<TMwCDOptions>(); }

void TMwCDOptions::LoadOptions(const TMwOptionsStore& reader) {
  TMwOptionsObject::LoadOptions(reader);
  BurnerAliases->Clear();
  BurnerList->Clear();
  for (int i = 0;; ++i) {
    const std::string number = std::to_string(i);
    const std::string alias = reader.ReadString("BurnerAlias" + number, ""), burner = reader.ReadString("Burner" + number, "");
    if (alias.empty() || burner.empty()) break;
    BurnerAliases->Add(alias);
    BurnerList->Add(burner);
  }
  ClearModified();
}

TMwOptionsObject::TEntries TMwCDOptions::Entries() {
  TEntries entries = TMwOptionsObject::Entries();
  for (int i = 0; i < std::min(BurnerAliases->Count(), BurnerList->Count()); ++i) {
    const std::string number = std::to_string(i);
    entries.emplace_back("BurnerAlias" + number, BurnerAliases->Get(i));
    entries.emplace_back("Burner" + number, BurnerList->Get(i));
  }
  return entries;
}

std::string TMwCDOptions::AliasToBurner(const std::string& alias) const {
  if (alias.empty()) return "ERROR! No CD Burner alias selected";
  const int index = BurnerAliases->IndexOf(alias);
  if (index < 0 || index >= BurnerList->Count()) {
    return "ERROR! CD Burner not found for alias: " + alias + "\r\nPlease make sure the alias is defined in the CD Burner Options";
  }
  return BurnerList->Get(index);
}

// clang-format off
const TClass& TMwCDOptions::Class() {
  static const TClass& info = Describe<TMwCDOptions, TMwOptionsObject>("TMwCDOptions")
      .Published<&TMwCDOptions::CaptureAllDebugMsgs>("CaptureAllDebugMsgs")
      .Published<&TMwCDOptions::DefaultMaxImageSize>("DefaultMaxImageSize").Help("Megabytes; of every new action that makes an image")
      .Public<&TMwCDOptions::BurnerAliases>("BurnerAliases").ScriptMember()
      .Public<&TMwCDOptions::BurnerList>("BurnerList").ScriptMember()
          .Help("The recorder of each alias, in the machine's file Burner0, Burner1 ...: \"/dev/sr0 DVD-RW DRIVE\", its device and "
                "product. \"stdio:/path/disc.img\" is a file that serves as a disc");
  return info;
}

}  // namespace Brantex
