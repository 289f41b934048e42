#pragma once

#include "engine/toolkit/IEventListeners.h"

namespace kivo::client {

class Client2;

// Listens to the main window: runs the game's frames, and tells the game about changes of the window.
class WindowDelegate final
    : public foundation::Implements<WindowDelegate, foundation::IBase, toolkit::IWindowEventListener> {
public:
    static constexpr uint32_t kTypeId = 20001;
    static constexpr const char *kTypeName = "WindowDelegate";

    explicit WindowDelegate(Client2 &client) : client_(client) {}

    void OnUpdate(toolkit::KivoWindow &window) override;
    void OnWindowMove(toolkit::KivoWindow &, int, int) override {}
    void OnWindowResize(toolkit::KivoWindow &window, int width, int height) override;
    void OnWindowRestore(toolkit::KivoWindow &window) override;
    void OnWindowMinimize(toolkit::KivoWindow &window) override;
    void OnWindowMessage(toolkit::KivoWindow &window, int id, const std::shared_ptr<void> &payload) override;
    void OnSystemMessage(toolkit::KivoWindow &window, uint32_t message, uintptr_t wParam, intptr_t lParam) override;

private:
    Client2 &client_;
};

} // namespace kivo::client
