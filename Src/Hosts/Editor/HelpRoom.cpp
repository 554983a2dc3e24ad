#include "Hosts/Editor/HelpRoom.h"

namespace Brantex {

THelpRoom::THelpRoom(TWorkspace& space) : TRoom(space), FPane(new THelpPane(*space.Window.menuBar())) {
  FSpace.Window.addDockWidget(Qt::RightDockWidgetArea, FPane);
  FSpace.AddItem(FSpace.HelpMenu, "&About this action", QKeySequence::HelpContents, [this] { FPane->Open(); });
  FSpace.HelpMenu->addSeparator();
  constexpr std::pair<const char*, const char*> kTopics[] = {
      {"What &scripts know", "scripts"}, {"&Variables", "variables"}, {"&Functions in texts", "functions"}};
  for (const auto& [text, topic] : kTopics) {
    if (std::ranges::count(HelpTopics(), topic)) FSpace.AddItem(FSpace.HelpMenu, text, {}, [this, topic] { FPane->Open(topic); });
  }
  FSpace.HelpMenu->addSeparator();
  FSpace.AddItem(FSpace.HelpMenu, "&Keys", {}, [this] { FPane->Open("keys"); });
}

}  // namespace Brantex
