#include "client/WindowDelegate.h"

#include "client/Client2.h"
#include "engine/common/log/LogPrint.h"

namespace kivo::client {

void WindowDelegate::OnUpdate(toolkit::KivoWindow &) {
    game::CppGame *game = client_.GetGame();
    if (game && game->IsStarted()) game->GetFrameLoop().RunOneFrame();
}

void WindowDelegate::OnWindowResize(toolkit::KivoWindow &, int width, int height) {
    client_.AdoptWindowSize(width, height);
    common::LogPrint(common::LogLevel::Info, "OnWindowResize - %u, %u", width, height);
    client_.GetGame()->OnWindowResize(width, height);
}

void WindowDelegate::OnWindowMinimize(toolkit::KivoWindow &) { client_.GetGame()->GetFrameLoop().SetSeen(false); }

// If the game requests full screen while the window is minimized, the window still has its normal size, and the game
// uses that as its resolution. If the window was already full screen before it was minimized, its size is not new when
// it is restored, so OnWindowResize is not called. To correct the resolution, compare the two sizes here.
void WindowDelegate::OnWindowRestore(toolkit::KivoWindow &window) {
    client_.GetGame()->GetFrameLoop().SetSeen(true);
    const toolkit::WindowParams &known = window.GetParams();
    const game::RenderSettings &drawn = client_.GetGame()->GetRenderSettings();
    if (known.width != drawn.clientWidth || known.height != drawn.clientHeight)
        OnWindowResize(window, known.width, known.height);
}

void WindowDelegate::OnWindowMessage(toolkit::KivoWindow &window, int id, const std::shared_ptr<void> &payload) {
    switch (static_cast<game::GameMessage>(id)) {
    case game::GameMessage::ErrorHint:
        window.SetTitle(*std::static_pointer_cast<std::string>(payload));
        break;
    case game::GameMessage::StartResult:
        if (*std::static_pointer_cast<bool>(payload)) client_.CenterWindow();
        break;
    }
}

void WindowDelegate::OnSystemMessage(toolkit::KivoWindow &, uint32_t message, uintptr_t wParam, intptr_t lParam) {
    game::CppGame &game = *client_.GetGame();
    switch (message) {
    case platform::message::EnterSizeMove:
    case platform::message::ExitSizeMove:
        game.OnSizeMoveChange(message == platform::message::ExitSizeMove, wParam, lParam);
        break;
    case platform::message::MouseLeave:
        game.OnMouseEnterLeave(false);
        break;
    case toolkit::WindowMessage::MouseEntered:
        game.OnMouseEnterLeave(true);
        break;
    }
}

} // namespace kivo::client
