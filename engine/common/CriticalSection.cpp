/*
 * Takes the mutex and, if a callback is set, either records the game thread's stack or times the
 * wait of another thread.
 */
#include "engine/common/CriticalSection.h"

#include "engine/common/CommonSettings.h"
#include "engine/common/module/GlobalInterfaces.h"
#include "engine/framework/Clock.h"
#include "engine/framework/Thread.h"

namespace kivo::common {

void CriticalSection::Lock() {
    constexpr size_t keptAddresses = 16;
    const CommonSettings *settings = g_interfaces.commonSettings;
    if (!settings || !settings->onBlocked) {
        mutex_.Lock();
    } else if (sys::CurrentThreadId() == settings->gameThreadId) {
        mutex_.Lock();
        // Captured only after locking, because other threads read this stack while they hold the
        // mutex. The 1 skips Lock itself.
        gameThreadStack_.Capture(keptAddresses, 1);
        gameThreadEntered_.store(true, std::memory_order_relaxed);
    } else if (!gameThreadEntered_.load(std::memory_order_relaxed)) {
        mutex_.Lock();
    } else {
        double start = sys::GetTimeMs();
        mutex_.Lock();
        double waited = sys::GetTimeMs() - start;
        if (waited < settings->blockingThresholdMs) return;
        // The waiting thread pays for the lookup, and only after a long wait.
        gameThreadStack_.ResolveIfNeeded();
        settings->onBlocked(*this, waited);
    }
}

} // namespace kivo::common
