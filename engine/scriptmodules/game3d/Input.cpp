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
    Function<&IClient::IsKeyDown>("is_key_down", "is_key_down(key_code) -> bool"),
    Function<&IClient::IsKeyOn>("is_key_on", "is_key_on(key_code) -> bool; for the locks"),
    Function<GetAllKeyState>("get_all_key_state", "get_all_key_state() -> []"),
    Function<&KivoWindow::GetInputDeltaTime>("get_input_delta_time", "get_input_delta_time() -> seconds without input"),
    Function<&KivoWindow::EnableInputDeltaTime>("enable_input_delta_time", "enable_input_delta_time(enable)"),
    Function<ActivateIme>("activate_ime", "activate_ime()"),
    Function<DeactivateIme>("deactivate_ime", "deactivate_ime()"),
    Function<ShowVirtualKeyboard>("show_vk", "show_vk(enable, is_multiline = False); hand-held devices"),
    Function<SetVirtualKeyboardType>("set_vk_type", "set_vk_type(VKB_*); hand-held devices"),
    Function<&IClient::SetClipboardText>("set_clipboard_text", "set_clipboard_text(text) -> bool"),
    Function<&IClient::GetClipboardText>("get_clipboard_text", "get_clipboard_text() -> str"),
    Function<AddFontResource>("add_font_resource", "add_font_resource(path) -> bool"),
};

} // namespace

FunctionTable InputFunctions() { return kFunctions; }

} // namespace kivo::python::game3d
