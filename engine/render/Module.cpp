/*
 * Connects the render module to the engine: Init publishes the renderer and the device service in
 * the interface directory and gives both the configuration. The device is only chosen here;
 * Renderer::Initialize creates it. The end is passed on to the renderer in two stages, Prerelease
 * and Release.
 */
#include "engine/render/Module.h"

#include "engine/common/module/IInterfaceMgr.h"
#include "engine/common/module/ModuleBase.h"
#include "engine/render/D3DDevice.h"
#include "engine/render/Renderer.h"

namespace kivo::render {

namespace {

class Module final : public ModuleBase {
public:
    bool Init(IInterfaceMgr &directory) override {
        ModuleBase::Init(directory);
        directory.Register("IRenderer_1.49", static_cast<IRenderer *>(&Renderer::Instance()));
        directory.Register("ID3DDevice_1.2", static_cast<ID3DDevice *>(&D3DDevice::Instance()));
        BindServices(directory, KIVO_LOG_CHANNEL, "RENDER");
        // Without a "Config" in the directory, both services get an empty document.
        const utils::XmlDoc *found = directory.Get<utils::XmlDoc>("Config");
        const utils::XmlDoc config = found ? *found : utils::XmlDoc();
        Renderer::Instance().SetConfig(config);
        D3DDevice::Instance().ChooseDevice(config);
        return true;
    }
    void Prerelease() override { Renderer::Instance().Prerelease(); }
    void Release() override { Renderer::Instance().Release(); }
};

} // namespace

IModule *GetModule() {
    static Module module;
    return &module;
}

} // namespace kivo::render
