#include "engine/kvapp/KVAppPlugin.h"

#include "platform/Message.h"

namespace kivo::app {

const std::shared_ptr<KVAppPlugin> &GetAppPlugin() {
    static const auto plugin = std::make_shared<KVAppPlugin>();
    return plugin;
}

Orientation KVAppPlugin::CurrentOrientation() const {
    return size_.width < size_.height ? Orientation::PORTRAIT : Orientation::LANDSCAPE;
}

bool KVAppPlugin::OnMessage(const win32::AppParams &, platform::WindowHandle window, uint32_t message, uintptr_t,
                            intptr_t lParam) {
    window_ = window;
    if (message == platform::message::Size && lParam != 0) AdoptWindowSize(); // 0: the window is minimized
    return false;
}

// Gets the size from the window itself, because size messages wait in a queue, and may be older than the known size.
void KVAppPlugin::AdoptWindowSize() {
    const Orientation before = CurrentOrientation();
    size_ = platform::GetClientSize(window_);
    if (!std::exchange(isFirstSize_, false) && CurrentOrientation() != before) turns_.push_back(CurrentOrientation());
}

bool KVAppPlugin::RequestOrientation(Orientation wanted) {
    if (wanted == CurrentOrientation()) return true;
    if (size_.width == size_.height || !platform::IsWindow(window_)) return false;
    const platform::Size size = platform::GetClientSize(window_);
    if (!platform::ResizeWindow(window_, {size.height / 2 * 2, size.width / 2 * 2})) return false;
    AdoptWindowSize();
    return true;
}

} // namespace kivo::app
