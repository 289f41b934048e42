#pragma once

#include "platform/Library.h"
#include "ruvoipc/IRuvoEventSink.h"

#include <atomic>
#include <mutex>

namespace kivo::ruvoipc {

// The role that is signed in to the micro-blog, and the client's libraries that draw the blog over the game.
// Thread-safe.
class Weibo {
public:
    struct Role {
        std::string id; // empty if nobody is signed in
        int initCode = 0, firstUse = 0;
        std::string videos;
    };

    Role GetRole() const;
    bool IsSignedIn() const { return !GetRole().id.empty(); }
    // If `wantsOverlay` is true and the overlay's libraries cannot be loaded, the role is signed out again.
    void SignIn(Role role, bool wantsOverlay);
    bool SignOut(); // returns false if nobody was signed in

    std::atomic<IWeiboEventSink *> sink = nullptr;
    std::atomic<int> defaultPage = 0;
    std::atomic<bool> overlayFlag = false; // passed to the overlay when it starts

private:
    bool LoadOverlay();
    bool ClearRole();

    mutable std::mutex mutex_;
    Role role_;
    std::atomic<platform::Library> overlay_ = nullptr;
};

} // namespace kivo::ruvoipc
