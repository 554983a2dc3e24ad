#include "Hosts/Editor/FindRoom.h"

namespace Brantex {

TFindRoom::TFindRoom(TWorkspace& space) : TRoom(space) {
  FSpace.Middle->insertWidget(1, FBar);
  FSpace.AddItem(FSpace.EditMenu, "&Find…", QKeySequence::Find, [this] {
    if (FSpace.Document) FBar->Begin();
  });
  FSpace.AddItem(FSpace.EditMenu, "Find ne&xt", QKeySequence("F3"), [this] {
    if (FSpace.Document) FBar->Go(1);
  });
  FSpace.AddItem(FSpace.EditMenu, "Find pre&vious", QKeySequence("Shift+F3"), [this] {
    if (FSpace.Document) FBar->Go(-1);
  });
  FBar->Project = [this] { return FSpace.StoreField(), FSpace.Document->Project(); };
  FBar->OnShow = [this](const TFoundText& place, size_t number, const QString& text) {
    FSpace.ChooseAnywhere(place.first);
    if (!place.first.empty()) FSpace.Pages->ShowFound(place.second, number, text);
  };
}

}  // namespace Brantex
