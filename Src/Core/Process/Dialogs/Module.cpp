#include "Core/Process/Dialogs/Module.h"

#include <xcb/res.h>
#include <xcb/xcb.h>

#include "Platform/Text.h"

namespace Brantex {
namespace {

template <class T>
std::unique_ptr<T, decltype(&std::free)> Own(T* reply) {
  return {reply, &std::free};
}

class TX11DialogFinder : public IDialogFinder {
 public:
  explicit TX11DialogFinder(const std::string& display) : FServer(xcb_connect(display.c_str(), nullptr)) {
    if (IsConnected()) FRoot = xcb_setup_roots_iterator(xcb_get_setup(FServer)).data->root;
  }
  ~TX11DialogFinder() override {
    Own(xcb_get_input_focus_reply(FServer, xcb_get_input_focus(FServer), nullptr));  // else what was just sent may be lost
    xcb_disconnect(FServer);
  }
  bool IsConnected() const { return xcb_connection_has_error(FServer) == 0; }

  std::optional<TWindow> Find(int processID) override {
    for (TWindow window : WindowsOf(processID)) {
      if (IsDialog(window)) return window;
    }
    return {};
  }

  std::optional<TWindow> FindMain(int processID) override {
    for (TWindow window : WindowsOf(processID)) {
      const std::vector<uint32_t> protocols = Numbers(window, "WM_PROTOCOLS");
      const bool listens = std::ranges::find(protocols, Atom("WM_DELETE_WINDOW")) != protocols.end();
      if (listens && IsShown(window) && !IsDialog(window)) return window;
    }
    return {};
  }

  bool IsDialog(TWindow window) override {
    if (!IsShown(window)) return false;
    std::vector<uint32_t> types = Numbers(window, "_NET_WM_WINDOW_TYPE");
    if (types.empty()) return !Numbers(window, "WM_TRANSIENT_FOR").empty();
    return std::find(types.begin(), types.end(), Atom("_NET_WM_WINDOW_TYPE_DIALOG")) != types.end();
  }

  std::string ReadText(TWindow window) override {
    std::vector<uint32_t> windows = Children(window);
    windows.insert(windows.begin(), window);
    std::string out;
    for (TWindow part : windows) {
      std::string text = Property(part, "_NET_WM_NAME");
      if (text.empty()) text = Property(part, "WM_NAME");
      if (!text.empty()) out += Text::FromBytes(text) + "\r\n";
    }
    return out;
  }

  void AskToClose(TWindow window) override {
    xcb_client_message_event_t event{};
    event.response_type = XCB_CLIENT_MESSAGE;
    event.format = 32;
    event.window = window;
    event.type = Atom("WM_PROTOCOLS");
    event.data.data32[0] = Atom("WM_DELETE_WINDOW");
    xcb_send_event(FServer, false, window, XCB_EVENT_MASK_NO_EVENT, reinterpret_cast<const char*>(&event));
    xcb_flush(FServer);
  }

  void AskToQuit(TWindow window) override {
    xcb_kill_client(FServer, window);
    xcb_flush(FServer);
  }

 private:
  std::vector<uint32_t> WindowsOf(int processID) {
    std::vector<uint32_t> windows = Numbers(FRoot, "_NET_CLIENT_LIST");
    if (windows.empty()) windows = Children(FRoot);  // no window manager
    std::erase_if(windows, [&](TWindow window) { return ProcessOf(window) != uint32_t(processID); });
    return windows;
  }

  // A window that doesn't name its process: the server knows who has made it.
  uint32_t ProcessOf(TWindow window) {
    if (const std::vector<uint32_t> named = Numbers(window, "_NET_WM_PID"); !named.empty()) return named[0];
    const auto* known = xcb_get_extension_data(FServer, &xcb_res_id);
    if (!known || !known->present) return 0;  // to ask all the same would end the connection
    const xcb_res_client_id_spec_t wanted{window, XCB_RES_CLIENT_ID_MASK_LOCAL_CLIENT_PID};
    auto answer = Own(xcb_res_query_client_ids_reply(FServer, xcb_res_query_client_ids(FServer, 1, &wanted), nullptr));
    if (!answer) return 0;
    const auto id = xcb_res_query_client_ids_ids_iterator(answer.get());
    return id.rem > 0 && xcb_res_client_id_value_value_length(id.data) > 0 ? *xcb_res_client_id_value_value(id.data) : 0;
  }

  bool IsShown(TWindow window) {
    auto state = Own(xcb_get_window_attributes_reply(FServer, xcb_get_window_attributes(FServer, window), nullptr));
    return state && state->map_state == XCB_MAP_STATE_VIEWABLE;
  }

  xcb_atom_t Atom(std::string_view name) {
    auto atom = Own(xcb_intern_atom_reply(FServer, xcb_intern_atom(FServer, false, uint16_t(name.size()), name.data()), nullptr));
    return atom ? atom->atom : xcb_atom_t(XCB_ATOM_NONE);
  }

  std::string Property(TWindow window, std::string_view name) {
    auto request = xcb_get_property(FServer, false, window, Atom(name), XCB_GET_PROPERTY_TYPE_ANY, 0, 4096);
    auto value = Own(xcb_get_property_reply(FServer, request, nullptr));
    if (!value) return {};
    return {static_cast<const char*>(xcb_get_property_value(value.get())), size_t(xcb_get_property_value_length(value.get()))};
  }

  std::vector<uint32_t> Numbers(TWindow window, std::string_view name) {
    std::string bytes = Property(window, name);
    std::vector<uint32_t> numbers(bytes.size() / 4);
    if (!numbers.empty()) std::memcpy(numbers.data(), bytes.data(), numbers.size() * 4);
    return numbers;
  }

  std::vector<uint32_t> Children(TWindow window) {
    auto tree = Own(xcb_query_tree_reply(FServer, xcb_query_tree(FServer, window), nullptr));
    if (!tree) return {};
    const xcb_window_t* first = xcb_query_tree_children(tree.get());
    return {first, first + xcb_query_tree_children_length(tree.get())};
  }

  xcb_connection_t* const FServer;
  TWindow FRoot = 0;
};

std::unique_ptr<IDialogFinder> Connect(const std::string& display) {
  auto finder = std::make_unique<TX11DialogFinder>(display);
  return finder->IsConnected() ? std::move(finder) : nullptr;
}

}  // namespace

extern "C" const TDialogsModule CorvaneModule;
const TDialogsModule CorvaneModule{Connect};

}  // namespace Brantex
