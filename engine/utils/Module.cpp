/*
 * Publishes the services for utilities, memory profiling and performance under versioned names,
 * and connects this module to the services of others. Init registers first and then calls Start,
 * which can run again because it just binds services.
 */
#include "engine/utils/Module.h"

#include "engine/common/module/IInterfaceMgr.h"
#include "engine/common/module/ModuleBase.h"
#include "engine/framework/Thread.h"
#include "engine/utils/Utils.h"
#include "engine/utils/profiling/MemProfiler.h"
#include "engine/utils/profiling/PerfSystem.h"

namespace kivo::utils {

namespace {

class Module final : public ModuleBase {
public:
    bool Init(IInterfaceMgr &directory) override {
        ModuleBase::Init(directory);
        directory.Register("IUtils_1.2", static_cast<IUtils *>(&Utils::Instance()));
        directory.Register("IMemProfiler_1.0", static_cast<IMemProfiler *>(&MemProfiler::Instance()));
        directory.Register("IPerfSystem_1.0", static_cast<IPerfSystem *>(&PerfSystem::Instance()));
        // Records the calling thread as the main one, so Init must run there.
        PerfSystem::Instance().SetMainThread(sys::CurrentThreadId());
        return Start(directory);
    }
    // Called a second time when the log and the game exist.
    bool Start(IInterfaceMgr &directory) override {
        BindServices(directory, KIVO_LOG_CHANNEL, "UTILS");
        return true;
    }
    void Release() override { PerfSystem::Instance().Release(); }
};

} // namespace

// Callers share one static object, created at the first call, and must not delete it.
IModule *GetModule() {
    static Module module;
    return &module;
}

} // namespace kivo::utils
