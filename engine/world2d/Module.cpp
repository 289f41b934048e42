#include "engine/world2d/Module.h"

#include "engine/common/module/IInterfaceMgr.h"
#include "engine/common/module/ModuleBase.h"
#include "engine/python/IPython.h"
#include "engine/world2d/IPyWorld2d.h"
#include "engine/world2d/World2D.h"
#include "engine/world2d/script/ScriptModule.h"

namespace kivo::world2d {

namespace {

bool s_isInitialised = false;

class Module final : public ModuleBase {
public:
    bool Init(IInterfaceMgr &directory) override {
        ModuleBase::Init(directory);
        directory.Register("IWorld2d_0.2", static_cast<IWorld2D *>(&World2D::Instance()));
        directory.Register("IWorld2dPython_1_0", &GetPyWorld2d());
        return s_isInitialised = true;
    }
    bool Start(IInterfaceMgr &directory) override {
        BindServices(directory, KIVO_LOG_CHANNEL, "WORLD2D");
        return true;
    }
    void Prerelease() override {
        ReleaseScriptObjects();
        World2D::Instance().Shutdown();
    }
};

} // namespace

IModule *GetModule() {
    static Module module;
    return &module;
}

python::PluginEntry *InitPlugin(game::PythonApiLookup) {
    if (!s_isInitialised) return nullptr;
    CreateScriptModule();
    static python::PluginEntry entry;
    return &entry;
}

} // namespace kivo::world2d
