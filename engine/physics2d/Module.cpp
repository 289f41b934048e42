#include "engine/physics2d/Module.h"

#include "engine/common/log/LogPrint.h"
#include "engine/common/module/IInterfaceMgr.h"
#include "engine/common/module/ModuleBase.h"
#include "engine/physics2d/IColSys2D.h"
#include "engine/physics2d/script/ScriptModule.h"
#include "engine/python/IPython.h"

namespace kivo::physics2d {

namespace {

bool s_isInitialised = false;

class Module final : public ModuleBase {
public:
    bool Init(IInterfaceMgr &directory) override {
        ModuleBase::Init(directory);
        directory.Register("physics2d_1_3", &GetSystem());
        return s_isInitialised = true;
    }
    bool Start(IInterfaceMgr &directory) override {
        BindServices(directory, KIVO_LOG_CHANNEL, "Physics2d");
        return true;
    }
    void Release() override { ReleaseScriptObjects(); }
};

} // namespace

IModule *GetModule() {
    static Module module;
    return &module;
}

python::PluginEntry *InitPlugin(game::PythonApiLookup) {
    common::LogPrint(common::LogLevel::Info, "phy2d init_plugin");
    if (!s_isInitialised) return nullptr;
    common::LogPrint(common::LogLevel::Info, "phy2d InitPythonModule");
    CreateScriptModule();
    static python::PluginEntry entry;
    return &entry;
}

} // namespace kivo::physics2d
