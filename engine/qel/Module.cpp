#include "engine/qel/Module.h"

#include "engine/common/module/ModuleBase.h"
#include "engine/python/IPython.h"

namespace kivo::qel {

IModule *GetModule() {
    static ModuleBase module;
    return &module;
}

python::PluginEntry *InitPlugin(game::PythonApiLookup) {
    static python::PluginEntry entry;
    return &entry;
}

} // namespace kivo::qel
