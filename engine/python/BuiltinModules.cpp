#include "engine/python/BuiltinModules.h"

#include "engine/scriptmodules/AudioModule.h"
#include "engine/scriptmodules/DebugModule.h"
#include "engine/scriptmodules/Game3dModule.h"
#include "engine/scriptmodules/MathValues.h"
#include "engine/scriptmodules/PackageModule.h"
#include "engine/scriptmodules/ProfilingModule.h"
#include "engine/scriptmodules/RenderModule.h"

namespace kivo::python {

// To add an engine module, write a function that creates it (engine/script/Module.h) and put it into this table.
// CreateDebugModule has to be the first, because it redirects the output of the others to the log.
static constexpr void (*kModules[])() = {
    CreateDebugModule, CreateMath3dModule,  CreateRenderModule,    CreateGame3dModule,
    CreateCFileModule, CreatePackageModule, CreateProfilingModule, CreateAudioModule,
};

void CreateBuiltinModules() {
    for (auto create : kModules) create();
}

} // namespace kivo::python
