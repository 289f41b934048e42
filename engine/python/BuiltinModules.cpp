#include "engine/python/BuiltinModules.h"

#include "engine/scriptmodules/AudioModule.h"
#include "engine/scriptmodules/DebugModule.h"
#include "engine/scriptmodules/Game3dModule.h"
#include "engine/scriptmodules/MathValues.h"
#include "engine/scriptmodules/PackageModule.h"
#include "engine/scriptmodules/ProfilingModule.h"
#include "engine/scriptmodules/RenderModule.h"

namespace kivo::python {

// A module of the engine is one function that makes it (engine/script/Module.h) and one entry here. The first leads to
// the log what the others print.
static constexpr void (*kModules[])() = {
    CreateDebugModule, CreateMath3dModule,  CreateRenderModule,    CreateGame3dModule,
    CreateCFileModule, CreatePackageModule, CreateProfilingModule, CreateAudioModule,
};

void CreateBuiltinModules() {
    for (auto create : kModules) create();
}

} // namespace kivo::python
