#include "ruvoipc/Weibo.h"

#include "engine/framework/Path.h"
#include "platform/MessageBox.h"
#include "ruvoipc/Installation.h"

#include <utility>

namespace kivo::ruvoipc {

Weibo::Role Weibo::GetRole() const {
    std::lock_guard lock(mutex_);
    return role_;
}

bool Weibo::ClearRole() {
    std::lock_guard lock(mutex_);
    return !std::exchange(role_.id, {}).empty();
}

void Weibo::SignIn(Role role, bool wantsOverlay) {
    {
        std::lock_guard lock(mutex_);
        role_ = std::move(role);
    }
    if (wantsOverlay && !LoadOverlay()) ClearRole();
}

bool Weibo::SignOut() {
    if (!ClearRole()) return false;
    if (void *destroy = platform::FindSymbol(overlay_, "RUVOD3D9_DestoryCegui"))
        reinterpret_cast<void (*)()>(destroy)();
    return true;
}

bool Weibo::LoadOverlay() {
    static const char inThisLibrary = 0;
    const std::string folder = framework::FolderOf(platform::LibraryPathOf(&inThisLibrary));
    const platform::Library helper = platform::LoadLibrary(folder + "pipwarden.dll");
    if (!helper) return false;
    if (!overlay_ && !(overlay_ = platform::LoadLibrary(folder + "ruvod3d9.dll"))) {
        const std::string reason = platform::LibraryError();
        platform::FreeLibrary(helper);
        platform::ShowMessageBox(0, "failed with error " + reason, "Error");
        return false;
    }
    if (void *init = platform::FindSymbol(overlay_, "RUVOD3D9_InitInstance"))
        reinterpret_cast<void (*)(bool)>(init)(overlayFlag);
    return true;
}

} // namespace kivo::ruvoipc
