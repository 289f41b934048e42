#include "engine/zidaruz/Module.h"

#include "engine/common/module/ModuleBase.h"
#include "engine/python/IPython.h"
#include "engine/zidaruz/hal/KivoCocosRenderer.h"

namespace kivo::zidaruz {

namespace {

class Module final : public ModuleBase {
    void Prerelease() override { KivoCocosRenderer::releaseAll(); }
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

} // namespace kivo::zidaruz
