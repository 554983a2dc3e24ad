#include "Core/Process/DialogFinder.h"

#include <signal.h>
#include <unistd.h>
#include <xcb/xcb.h>

#include "Platform/Environment.h"
#include "Platform/Process.h"

namespace Brantex {
namespace {

// Run by the test below as a program of its own: shows a dialog that closes when it is asked to.
TEST(DialogFinder, DISABLED_ShowsADialog) {
  xcb_connection_t* server = xcb_connect(nullptr, nullptr);
  ASSERT_EQ(xcb_connection_has_error(server), 0);
  xcb_screen_t* screen = xcb_setup_roots_iterator(xcb_get_setup(server)).data;
  xcb_window_t window = xcb_generate_id(server);
  xcb_create_window(server, XCB_COPY_FROM_PARENT, window, screen->root, 0, 0, 50, 50, 0, XCB_WINDOW_CLASS_INPUT_OUTPUT, screen->root_visual,
                    0, nullptr);
  auto set = [&](std::string_view property, xcb_atom_t type, uint8_t bits, const void* value, uint32_t count) {
    auto* atom = xcb_intern_atom_reply(server, xcb_intern_atom(server, false, uint16_t(property.size()), property.data()), nullptr);
    xcb_change_property(server, XCB_PROP_MODE_REPLACE, window, atom->atom, type, bits, count, value);
    free(atom);
  };
  int id = getpid();
  if (getenv("AS_MAIN_WINDOW")) set("_NET_WM_PID", XCB_ATOM_CARDINAL, 32, &id, 1);  // the dialog doesn't name its process
  else set("WM_TRANSIENT_FOR", XCB_ATOM_WINDOW, 32, &screen->root, 1);
  auto* protocols = xcb_intern_atom_reply(server, xcb_intern_atom(server, false, 16, "WM_DELETE_WINDOW"), nullptr);
  set("WM_PROTOCOLS", XCB_ATOM_ATOM, 32, &protocols->atom, 1);
  set("WM_NAME", XCB_ATOM_STRING, 8, "Disk full", 9);
  xcb_map_window(server, window);
  xcb_flush(server);
  while (xcb_generic_event_t* event = xcb_wait_for_event(server)) {
    if ((event->response_type & 0x7F) == XCB_CLIENT_MESSAGE) break;
  }
}

TEST(DialogFinder, ReadsAndClosesADialogOnTheScreen) {
  ASSERT_EQ(access("/usr/bin/Xvfb", X_OK), 0) << "the package xvfb is needed";
  const std::string display = ":" + std::to_string(1000 + getpid() % 50000);
  TChild server({.Arguments = {"/usr/bin/Xvfb", display, "-nolisten", "tcp"}});
  Environment::Set("DISPLAY", display);
  auto soon = [](const auto& condition) {
    for (int i = 0; i < 1000 && !condition(); ++i) std::this_thread::sleep_for(std::chrono::milliseconds(10));
    return condition();
  };
  std::unique_ptr<IDialogFinder> finder;
  ASSERT_TRUE(soon([&] { return finder || (finder = NewDialogFinder()); }));
  const std::vector<std::string> arguments = {"/proc/self/exe", "--gtest_also_run_disabled_tests", "--gtest_filter=*ShowsADialog"};
  TChild program({.Arguments = arguments, .Environment = Environment::All()});
  ASSERT_TRUE(soon([&] { return finder->Find(program.Id()).has_value(); }));
  auto window = *finder->Find(program.Id());
  EXPECT_FALSE(finder->Find(getpid()));
  EXPECT_EQ(finder->ReadText(window), "Disk full\r\n");
  finder->AskToClose(window);
  EXPECT_TRUE(soon([&] { return program.ExitCode().has_value(); }));
  EXPECT_FALSE(finder->IsDialog(window));
  Environment::Set("AS_MAIN_WINDOW", "1");
  TChild editor({.Arguments = arguments, .Environment = Environment::All()});
  EXPECT_TRUE(soon([&] { return finder->FindMain(editor.Id()).has_value(); }));
  EXPECT_FALSE(finder->Find(editor.Id()));
  finder->AskToClose(*finder->FindMain(editor.Id()));
  EXPECT_TRUE(soon([&] { return editor.ExitCode().has_value(); }));
  Environment::Remove("AS_MAIN_WINDOW");
  finder = nullptr;
  Environment::Remove("DISPLAY");
  kill(server.Id(), SIGTERM);  // it removes its socket
  EXPECT_TRUE(soon([&] { return server.ExitCode().has_value(); }));
}

}  // namespace
}  // namespace Brantex
