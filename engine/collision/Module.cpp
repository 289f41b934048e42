#include "engine/collision/Module.h"

#include "engine/collision/ColSystem.h"
#include "engine/collision/script/ScriptModule.h"
#include "engine/common/module/GlobalInterfaces.h"
#include "engine/common/module/IInterfaceMgr.h"
#include "engine/common/module/ModuleBase.h"
#include "engine/python/IPython.h"
#include "engine/utils/xml/XmlFields.h"

namespace kivo::collision {

using common::g_interfaces;

namespace {

class Module final : public ModuleBase {
public:
    bool Init(IInterfaceMgr &directory) override {
        ModuleBase::Init(directory);
        directory.Register("ICollision_1_9", static_cast<IColSystem *>(&GetColSystem()));
        directory.Register("ICollision_Python_1_0", &GetPyCollision());
        return true;
    }
    bool Start(IInterfaceMgr &directory) override {
        BindServices(directory, KIVO_LOG_CHANNEL, "COLLISION");
        const auto *config = directory.Get<utils::XmlDoc>("Config");
        if (config && xml::Bool(config->FindChild("world"), "EnablePhysicsThread")) GetColSystem().StartPhysicsThread();
        return true;
    }
    void Prerelease() override { GetColSystem().Prerelease(); }
    void Release() override {
        ReleaseScriptObjects();
        GetColSystem().Release();
    }
};

} // namespace

IModule *GetModule() {
    static Module module;
    return &module;
}

python::PluginEntry *InitPlugin(game::PythonApiLookup) {
    static python::PluginEntry entry;
    return g_interfaces.python && CreateScriptModule() ? &entry : nullptr;
}

} // namespace kivo::collision
