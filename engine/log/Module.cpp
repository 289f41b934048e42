#include "engine/log/Module.h"

#include "engine/common/module/GlobalInterfaces.h"
#include "engine/common/module/IInterfaceMgr.h"
#include "engine/common/module/ModuleBase.h"
#include "engine/framework/DriverService.h"
#include "engine/log/Log.h"
#include "engine/log/LogService.h"

namespace kivo::log {

namespace {

class Module final : public ModuleBase {
public:
    // Replaces the startup cache. Without a root service the log works, but its socket is never polled.
    bool Init(IInterfaceMgr &directory) override {
        ModuleBase::Init(directory);
        common::ILog &log = common::Log::Instance();
        directory.Register("ILog_1.6", &log);
        auto *root = directory.Get<framework::DriverService>("DriverService_Root");
        if (!root) return true;
        service_ = new LogService(log);
        directory.Register("LogService", static_cast<ILogService *>(service_));
        root->RegisterService("LogService", service_);
        return true;
    }
    bool Start(IInterfaceMgr &directory) override {
        common::g_interfaces.Bind(directory);
        common::Log::Instance().SetChannelTag(KIVO_LOG_CHANNEL, "DEBUG");
        return true;
    }
    void Release() override {
        if (service_) service_->Destroy();
        service_ = nullptr;
    }

private:
    LogService *service_ = nullptr;
};

} // namespace

IModule *GetModule() {
    static Module module;
    return &module;
}

} // namespace kivo::log
