#include "engine/python/BuiltinModules.h"

#include "engine/python/DebugModule.h"
#include "engine/script/MathValues.h"
#include "engine/script/Module.h"

namespace kivo::python {

// Scripts hang what runs in every frame on it: render.logic, render.render and others.
static void CreateRenderModule() { CreateModule({.name = "render", .doc = "Module render."}); }

// A module of the engine is one function that makes it (engine/script/Module.h) and one line here.
static constexpr void (*kModules[])() = {
    CreateDebugModule, // first: it leads what the others print to the log
    CreateMath3dModule,
    CreateRenderModule,
};

void CreateBuiltinModules() {
    for (auto create : kModules) create();
}

} // namespace kivo::python
