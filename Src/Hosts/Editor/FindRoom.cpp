#include "Hosts/Editor/FindRoom.h"

#include "Hosts/Editor/ProjectDialog.h"
#include "Hosts/Editor/ProjectTexts.h"

namespace Brantex {

TFindRoom::TFindRoom(TWorkspace& space) : TRoom(space) {
  FSpace.Middle->insertWidget(1, FBar);
  const auto add = [this](const QString& text, const QKeySequence& keys, const std::function<void()>& run) {
    FSpace.AddItem(FSpace.EditMenu, text, keys, [this, run] {
      if (FSpace.Document) run();
    });
  };
  add("&Find…", QKeySequence::Find, [this] { FBar->Begin(false); });
  add("&Replace…", QKeySequence("Ctrl+H"), [this] { FBar->Begin(true); });
  add("Find ne&xt", QKeySequence("F3"), [this] { FBar->Go(1); });
  add("Find pre&vious", QKeySequence("Shift+F3"), [this] { FBar->Go(-1); });
  FBar->Project = [this] { return FSpace.StoreField(), FSpace.Document->Project(); };
  FBar->OnShow = [this](const TFoundText& place, size_t field, const TWantedText& wanted) {
    if (!place.ActionID.empty()) {
      FSpace.ChooseAnywhere(place.ActionID);
      FSpace.Pages->ShowFound(place, field, wanted);
    } else if (place.Property.starts_with(kProjectSettings)) {
      const size_t comma = std::min(place.Property.find(", "), place.Property.size() - 2);
      EditProject(FSpace, Q(wanted.Text), place.Property.substr(comma + 2));
    }
  };
  FBar->OnReplace = [this](const TWantedText& wanted, const std::string& with, std::optional<size_t> at) {
    const std::string chosen = FSpace.ChosenID();
    int count = 0;
    FSpace.Change([&] {
      FSpace.Pages->Show(nullptr);  // its action is about to go
      count = FSpace.Document->Replace(wanted, with, at);
    });
    FSpace.ShowProject(chosen);
    return count;
  };
}

}  // namespace Brantex
