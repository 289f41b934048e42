#pragma once

#include "engine/common/module/GlobalInterfaces.h"
#include "engine/utils/profiling/IPerfSystem.h"

#include <algorithm>
#include <cstddef>

namespace kivo::utils {

template <size_t size>
struct PerfName {
    constexpr PerfName(const char (&name)[size]) { std::copy_n(name, size, text); }
    char text[size];
};

// Measures the time until the end of the scope, with the timer of this name. The timer is looked up only once:
//
//     utils::PerfScope<"Update"> scope;
template <PerfName name>
class PerfScope {
public:
    explicit PerfScope(bool measures = true) : timer_(measures ? GetTimer() : nullptr) {}

private:
    static IPerfTimer *GetTimer() {
        IPerfSystem *system = common::g_interfaces.perfSystem;
        if (!system || !system->IsEnabled()) return nullptr;
        static IPerfTimer *timer = system->GetTimer(name.text);
        return timer;
    }

    ScopedPerfTimer timer_;
};

} // namespace kivo::utils
