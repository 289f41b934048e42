#include "engine/physics2d/Module.h"

#include "engine/common/ModuleBase.h"
#include "engine/python/IPython.h"

namespace kivo::physics2d {

namespace {

class Module final : public ModuleBase {
public:
    bool Start(IInterfaceMgr &) override { return true; }
    void Prerelease() override {}
    void Release() override {}
};

} // namespace

IModule *GetModule() {
    static Module module;
    return &module;
}

python::PluginEntry *InitPlugin(game::PythonApiLookup) {
    static python::PluginEntry entry;
    return &entry;
}

} // namespace kivo::physics2d
