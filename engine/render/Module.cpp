#include "engine/render/Module.h"

#include "engine/common/log/LogPrint.h"
#include "engine/common/module/IInterfaceMgr.h"
#include "engine/common/module/ModuleBase.h"
#include "engine/render/Renderer.h"
#include "engine/render/material/EffectMgr.h"

namespace kivo::render {

namespace {

class Module final : public ModuleBase {
public:
    bool Init(IInterfaceMgr &directory) override {
        ModuleBase::Init(directory);
        directory.Register("IRenderer_1.49", static_cast<IRenderer *>(&Renderer::Instance()));
        common::g_interfaces.Bind(directory);
        if (common::g_interfaces.log) common::g_interfaces.log->SetChannelTag(KIVO_LOG_CHANNEL, "RENDER");
        return true;
    }
    void Prerelease() override { EffectMgr::Instance().Prerelease(); }
    void Release() override { Renderer::Instance().Release(); }
};

} // namespace

IModule *GetModule() {
    static Module module;
    return &module;
}

} // namespace kivo::render
