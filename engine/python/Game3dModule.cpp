#include "engine/python/Game3dModule.h"

#include "engine/python/IScriptFactory.h"
#include "engine/script/Module.h"

namespace kivo::python {

namespace {

void LoadPlugin(const char *name) {
    if (!ScriptFactory->LoadPlugin(name)) RaisePending();
}

constexpr PyMethodDef kFunctions[] = {
    Function<LoadPlugin>("load_plugin", "load_plugin(plugin_dll)"),
};

} // namespace

void CreateGame3dModule() { CreateModule({.name = "game3d", .doc = "Module game3d.", .functions = kFunctions}); }

} // namespace kivo::python
