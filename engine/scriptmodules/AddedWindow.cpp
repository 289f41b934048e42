/*
 * Gives scripts a type that opens, controls and closes an additional window. Constructing the
 * object runs Create, which gets the window from the client; release() or the destructor runs
 * Destroy, which gives it back. In between, the tables at the end map script names to small
 * functions. Those that take a Win32AddWindow work on the window itself, while GetHandle takes the
 * wrapper, because it must also answer when the window is gone.
 */
#include "engine/scriptmodules/AddedWindow.h"

#include "engine/common/log/LogPrint.h"
#include "engine/common/module/IClient.h"
#include "engine/script/Module.h"
#include "engine/script/Services.h"
#include "engine/script/WeakWrapper.h"
#include "engine/toolkit/Win32AddWindow.h"

#include <algorithm>

namespace kivo::python {

using common::LogLevel;
using common::LogPrint;
using toolkit::Win32AddWindow;

namespace {

// The value of the script type. The window is destroyed with the script object, or earlier on request.
struct AddedWindow : WeakWrapper<Win32AddWindow> {
    // The base destructor would only forget the pointer, so the window has to be given back here.
    ~AddedWindow() override { Destroy(); }
    void RaiseDestroyed(Use) const { Raise(PyExc_ValueError, "added_window is None!"); }

    void Create(PyObject *) {
        // Scripts can call __init__ again. A living window is then kept, while after release() a
        // new one is created.
        if (IsAlive()) return;
        Win32AddWindow *window = Service<client::IClient>::Get().CreateAddWindow();
        if (!window) Raise(PyExc_ValueError, "Add window is created failed");
        // There is no link, so the window cannot clear this pointer when it is destroyed. Destroy
        // does that through Detach.
        Attach(*window);
        LogPrint(LogLevel::Info, "Added window is created successfully.");
    }
    void Destroy() {
        client::IClient *client = common::g_interfaces.client;
        // Does nothing the second time, as when the destructor follows release(). Without a client
        // the wrapper stays attached, and its base destructor detaches it.
        if (!IsAlive() || !client) return;
        LogPrint(LogLevel::Info, "Destroying added-window.....");
        // Detach runs before the call, so the wrapper is already empty while the client destroys
        // the window, and a nested Destroy returns early.
        client->DestroyAddWindow(Detach());
    }
};

bool IsInited(const Win32AddWindow &self) { return self.IsInitialized(); }

bool IsActive(const Win32AddWindow &self) { return platform::GetActiveWindow() == self.GetNativeHandle(); }
// Sends an activation message to this window, or to the main window if `active` is false.
void SetActive(Win32AddWindow &self, bool active) {
    const toolkit::Win32Window *main = Win32AddWindow::FindMainWindow();
    // The handle is 0 if `active` is false and there is no main window.
    const platform::WindowHandle window = active ? self.GetNativeHandle() : main ? main->GetNativeHandle() : 0;
    platform::PostMessage(window, platform::message::Activate, 0, 0);
}

bool IsVisible(const Win32AddWindow &self) {
    return platform::GetWindowStyle(self.GetNativeHandle()) & platform::style::Visible;
}
void SetVisible(Win32AddWindow &self, bool visible) {
    platform::ShowWindow(self.GetNativeHandle(), visible ? platform::ShowCommand::Show : platform::ShowCommand::Hide);
}

const std::string &GetTitle(const Win32AddWindow &self) { return self.GetParams().title; }
// The view is valid only during the call, so the window gets a string of its own.
void SetTitle(Win32AddWindow &self, std::string_view title) { self.SetTitle(std::string(title)); }

// Scripts count the sides from 1 on. Other numbers, such as 0, leave the window where it is.
int GetSide(const Win32AddWindow &self) { return int(self.GetDockSide()) + 1; }
// Side counts from 0: a script's 3 becomes Side(2), which GetSide reports as 3 again. A 5 is
// ignored without an error.
void SetSide(Win32AddWindow &self, int side) {
    if (side >= 1 && side <= 4) self.SetDockSide(Win32AddWindow::Side(side - 1));
}

void SetMaxMinSize(Self<AddedWindow> self, PyObject *value) {
    // Value<PyObject *> lets any object through, so the type is checked here, and before
    // PyTuple_GET_SIZE, which does not check it.
    if (!PyTuple_Check(value)) Raise(PyExc_TypeError, "a tuple is required!");
    if (PyTuple_GET_SIZE(value) != 4) Raise(PyExc_ValueError, "tuple size must be 4 : (max_w, max_h, min_w, min_h)");
    int maxWidth, maxHeight, minWidth, minHeight;
    Arguments{value}.Parse("iiii", &maxWidth, &maxHeight, &minWidth, &minHeight);
    // Scripts give both maxima first, but the window takes minimum and maximum by axis: (800, 600,
    // 400, 300) becomes SetMinMaxSize(400, 800, 300, 600).
    self->SetMinMaxSize(minWidth, maxWidth, minHeight, maxHeight);
}

// Value<Ref> turns the empty Ref into None, so a script can ask for the handle after release()
// without an exception.
Ref GetHandle(const AddedWindow &self) { return self.IsAlive() ? MakeValue(self.Get()->GetNativeHandle()) : Ref(); }

constexpr Methods<AddedWindow> kMethods = {
    Method<IsInited>("is_inited", "is_inited() -> bool\n"
                                  "Returns whether the window is ready."),
    Method<&Win32AddWindow::UpdateField, BadArguments<"params error">>("update_field", "update_field(ui_w, ui_h)\n"
                                                                                       "Has no effect on the desktop."),
    Method<&AddedWindow::Destroy>("release", "release()\n"
                                             "Closes the window."),
    Method<GetHandle>("get_handle",
                      "get_handle() -> int or None\n"
                      "Returns the number by which the engine knows the window, or None after release()."),
    Method<&Win32AddWindow::SetMessageMapTag>("set_msg_mapwnd_tag", "set_msg_mapwnd_tag(tag)\n"
                                                                    "Has no effect on the desktop."),
};
// The text after the name is the error for a value of the wrong type. Null selects the reader's
// own, such as "a bool is required!" from ReadBool.
constexpr Attributes<AddedWindow> kAttributes = {
    Property<IsActive, SetActive>(
        "active", nullptr, "bool: Whether the window has the keyboard. Setting it has no effect on the desktop."),
    Property<IsVisible, SetVisible>("visible", nullptr, "bool: Whether the window is shown."),
    Property<GetTitle, SetTitle>("title", nullptr, "str: The title of the window."),
    Property<&Win32AddWindow::IsDocked, &Win32AddWindow::SetDocked>(
        "bind", nullptr, "bool: Whether the window is docked to the main window, and follows it."),
    Property<GetSide, SetSide>("bind_dir", "a integer is required!",
                               "int: The side at which it docks: 1 left, 2 right, 3 above, 4 below."),
    Property<&Win32AddWindow::GetDockSize, &Win32AddWindow::SetDockSize>(
        "extend_dir_size", "a integer is required!",
        "int: The size of the docked window, away from the main window, in pixels with its frame."),
    WriteOnly<SetMaxMinSize>("max_min_size", nullptr,
                             "tuple, write-only: (max_width, max_height, min_width, min_height) in pixels."),
};

} // namespace

// With Create as its init, the type opens the window during construction, and a failure to create
// one reaches the script as a ValueError from the constructor.
void AddAddedWindowType(PyObject *game3d) {
    AddType<AddedWindow>(game3d, {.name = "client.added_window",
                                  .doc = "Kivo 3D IAddedWindow",
                                  .methods = kMethods,
                                  .attributes = kAttributes,
                                  .init = Init<&AddedWindow::Create>,
                                  .text = "Added Window"});
}

} // namespace kivo::python
