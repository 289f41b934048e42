#include "engine/kvapp/Module.h"

#include "engine/common/module/ModuleBase.h"
#include "engine/python/IPython.h"

namespace kivo::app {

IModule *GetModule() {
    static ModuleBase module;
    return &module;
}

python::PluginEntry *InitPlugin(game::PythonApiLookup) {
    static python::PluginEntry entry;
    return &entry;
}

} // namespace kivo::app
