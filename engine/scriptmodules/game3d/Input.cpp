#include "engine/scriptmodules/game3d/Functions.h"
#include "engine/scriptmodules/game3d/MainWindow.h"
#include "engine/toolkit/font/FontManager.h"

namespace kivo::python::game3d {

namespace {

using client::IClient;
using toolkit::KivoWindow;

// Always empty: on the desktop, the game has no table of all keys.
Ref GetAllKeyState() { return Checked(PyList_New(0)); }

void ActivateIme() { Service<IClient>::Get().GetIme().Activate(); }
void DeactivateIme() { Service<IClient>::Get().GetIme().Deactivate(); }

void ShowVirtualKeyboard(bool show, Opt<bool> isMultiLine) {
    KivoWindow &window = Service<KivoWindow>::Get();
    show ? window.ShowVirtualKeyboard(isMultiLine, 20, 20, 20, 60) : window.HideVirtualKeyboard();
}

void SetVirtualKeyboardType(int type) {
    constexpr int count = 8; // VKB_DEFAULT to VKB_DECIMAL_PAD
    Service<KivoWindow>::Get().SetVirtualKeyboardType(type >= 0 && type < count ? type : 0);
}

bool AddFontResource(const char *path) {
    auto &fonts = toolkit::FontManager::Instance();
    fonts.Enable(true);
    return fonts.AddFontFile(path) > 0;
}

constexpr PyMethodDef kFunctions[] = {
    Function<&IClient::IsKeyDown>("is_key_down",
                                  "is_key_down(key_code) -> bool\n"
                                  "Returns whether a key is held. Letters and digits have their upper-case codes, for "
                                  "example ord(\"W\"). Other keys have the codes that game.on_key_msg gets."),
    Function<&IClient::IsKeyOn>("is_key_on",
                                "is_key_on(key_code) -> bool\n"
                                "Returns whether a lock is on: 20 is Caps Lock, 144 Num Lock, and 145 Scroll Lock."),
    Function<GetAllKeyState>("get_all_key_state", "get_all_key_state() -> []\n"
                                                  "Returns an empty list on the desktop. Use is_key_down."),
    Function<&KivoWindow::GetInputDeltaTime>(
        "get_input_delta_time",
        "get_input_delta_time() -> seconds\n"
        "Returns the time since the player last used a key or a mouse button. Moving the mouse does not count."),
    Function<&KivoWindow::EnableInputDeltaTime>(
        "enable_input_delta_time", "enable_input_delta_time(enable)\n"
                                   "Starts or stops the measuring for get_input_delta_time, which is on at first."),
    Function<ActivateIme>(
        "activate_ime", "activate_ime()\n"
                        "Switches the input method on, for languages such as Chinese. Text fields do this themselves."),
    Function<DeactivateIme>("deactivate_ime", "deactivate_ime()\n"
                                              "Switches the input method off."),
    Function<ShowVirtualKeyboard>("show_vk", "show_vk(enable, is_multiline = False)\n"
                                             "For hand-held devices. Shows or hides the keyboard on the screen."),
    Function<SetVirtualKeyboardType>("set_vk_type",
                                     "set_vk_type(type)\n"
                                     "For hand-held devices. Sets the kind of keyboard, a VKB_ constant."),
    Function<&IClient::SetClipboardText>("set_clipboard_text",
                                         "set_clipboard_text(text) -> bool\n"
                                         "Copies the text to the clipboard. Returns False if this fails."),
    Function<&IClient::GetClipboardText>("get_clipboard_text",
                                         "get_clipboard_text() -> str\n"
                                         "Returns the text in the clipboard, or an empty string if there is none."),
    Function<AddFontResource>("add_font_resource",
                              "add_font_resource(path) -> bool\n"
                              "Adds a font file, so that render.create_font can use its fonts by their names. Returns "
                              "False if the file has no font, or if its fonts are already there."),
};

} // namespace

FunctionTable InputFunctions() { return kFunctions; }

} // namespace kivo::python::game3d
