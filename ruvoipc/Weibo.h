#pragma once

#include "platform/Library.h"
#include "ruvoipc/IRuvoEventSink.h"

#include <atomic>
#include <mutex>

namespace kivo::ruvoipc {

// Who is signed in to the micro-blog, and the client's libraries that draw it over the game. Any thread.
class Weibo {
public:
    struct Role {
        std::string id; // empty while nobody is signed in
        int initCode = 0, firstUse = 0;
        std::string videos;
    };

    Role GetRole() const;
    bool IsSignedIn() const { return !GetRole().id.empty(); }
    // Where the overlay is wanted and its libraries can't be loaded, nobody is signed in afterwards.
    void SignIn(Role role, bool wantsOverlay);
    bool SignOut(); // false when nobody was signed in

    std::atomic<IWeiboEventSink *> sink = nullptr;
    std::atomic<int> defaultPage = 0;
    std::atomic<bool> overlayFlag = false; // for the overlay's start

private:
    bool LoadOverlay();
    bool ForgetRole();

    mutable std::mutex mutex_;
    Role role_;
    std::atomic<platform::Library> overlay_ = nullptr;
};

} // namespace kivo::ruvoipc
