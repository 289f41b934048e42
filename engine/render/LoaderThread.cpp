#include "engine/render/LoaderThread.h"

#include "engine/common/log/LogPrint.h"
#include "engine/common/module/GlobalInterfaces.h"
#include "engine/loading/AsyncData.h"
#include "engine/loading/IAsyncLoader.h"

namespace kivo::render {
namespace {

constexpr char kOwner = 0; // its address identifies these tasks for the loader

// Switches the loader thread to its own graphics context, which it then keeps. Runs before all waiting loads, because
// they need it.
class SwitchToLoaderContextTask final : public common::AsyncData {
public:
    explicit SwitchToLoaderContextTask(std::function<void()> work) : work_(std::move(work)) { autoRelease = true; }

    int32_t GetProgress() override { return done_ ? 0 : 0xffff; }
    void StartLoad() override {}
    void Execute() override {
        common::LogPrint(0, "SwitchToLoaderContextTask::Execute");
        std::exchange(work_, {})(); // also releases the device objects in it
        done_ = true;
    }
    bool IsFor(const void *object) const override { return object == &kOwner; }
    common::SharedString GetName() const override { return common::SharedString("SwitchToLoaderContextTask"); }

private:
    std::function<void()> work_;
    std::atomic<bool> done_ = false;
};

} // namespace

device::LoaderThread GetLoaderThread() {
    game::IAsyncLoader *loader = common::g_interfaces.asyncLoader;
    if (!loader || !loader->IsThreadedGPURes()) return {};
    return [loader](std::function<void()> work) { loader->Submit(new SwitchToLoaderContextTask(std::move(work))); };
}

void RemoveLoaderTasks() {
    if (game::IAsyncLoader *loader = common::g_interfaces.asyncLoader) loader->RemoveTasksFor(&kOwner);
}

} // namespace kivo::render
