#pragma once
#include "Core/Options/Store.h"
#include "Platform/Environment.h"

namespace Brantex::Test {

// Settings of a test's own, in place of the user's and the machine's.
struct TTestSettings {
  TTestSettings() {
    Environment::Set("XDG_CONFIG_HOME", Folder / "user");
    Environment::Set("CORVANE_MACHINE_DIR", Folder / "machine");
    TMwOptionsStore::CloseFiles();
  }
  ~TTestSettings() { TMwOptionsStore::CloseFiles(); }
  TTempDir Folder;
  std::string UserFile = Folder / "user/Corvane5/Corvane5.ini";
  std::string MachineFile = Folder / "machine/Brantex/Corvane5/Corvane5.ini";
};

}  // namespace Brantex::Test
