#pragma once

#include "engine/common/module/GlobalInterfaces.h"
#include "engine/loading/AsyncData.h"
#include "engine/loading/IAsyncLoader.h"

#include <future>

namespace kivo::tests {

// Blocks the loader thread as long as the object exists.
struct BlockedLoader final : common::AsyncData {
    BlockedLoader() {
        StartLoad();
        hasBegun.get_future().wait();
    }
    ~BlockedLoader() override {
        mayEnd.set_value();
        common::g_interfaces.asyncLoader->RemoveTask(this);
    }
    int32_t GetProgress() override { return 1; }
    void StartLoad() override { common::g_interfaces.asyncLoader->Submit(this); }
    void Execute() override { hasBegun.set_value(), mayEnd.get_future().wait(); }
    bool IsFor(const void *) const override { return false; }
    common::SharedString GetName() const override { return "jam"; }

    std::promise<void> hasBegun, mayEnd;
};

} // namespace kivo::tests
