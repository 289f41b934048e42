#include "engine/render/LoaderThread.h"

#include "engine/common/log/LogPrint.h"
#include "engine/common/module/GlobalInterfaces.h"
#include "engine/loading/AsyncData.h"
#include "engine/loading/IAsyncLoader.h"

namespace kivo::render {
namespace {

constexpr char kOwner = 0; // of the tasks, for the loader

// Gives the loader thread its context, which it then keeps. Comes before all loads that wait, for they need it.
class SwitchToLoaderContextTask final : public common::AsyncData {
public:
    explicit SwitchToLoaderContextTask(std::function<void()> work) : work_(std::move(work)) { autoRelease = true; }

    int32_t GetProgress() override { return done_ ? 0 : 0xffff; }
    void StartLoad() override {}
    void Execute() override {
        common::LogPrint(0, "SwitchToLoaderContextTask::Execute");
        std::exchange(work_, {})(); // and lets go of the device's objects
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

void ForgetLoaderThread() {
    if (game::IAsyncLoader *loader = common::g_interfaces.asyncLoader) loader->RemoveTasksFor(&kOwner);
}

} // namespace kivo::render
