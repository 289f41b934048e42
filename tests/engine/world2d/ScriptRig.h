#pragma once

#include "engine/scriptmodules/MathValues.h"
#include "engine/scriptmodules/RenderModule.h"
#include "engine/world2d/script/ScriptModule.h"
#include "tests/engine/world2d/World2DRig.h"
#include "tests/support/Script.h"

namespace kivo::world2d {

using tests::Evaluate;
using tests::Execute;

inline const bool usesScripts = tests::UseInterpreter(python::CreateMath3dModule) &&
                                tests::UseInterpreter(python::CreateRenderModule) &&
                                tests::UseInterpreter(CreateScriptModule);

// Scripts with a canvas `c`. They leave nothing behind.
class ScriptRig : public testing::Test, public World2DRig {
protected:
    ScriptRig() {
        Run(R"(
import gc, math, math3d, render, sys, world2d
from math3d import vector2 as V
from world2d import *

def put(thing, parent=None, **settings):
    assert c.add_object_as_child(thing, parent) if parent else c.add_object(thing)
    for name, value in settings.items(): setattr(thing, name, value)
    return thing

def tex(clip): return render.texture('dots.txg|' + clip)
def xy(point): return '%g %g' % (round(point.x, 2) + 0.0 or 0, round(point.y, 2) + 0.0 or 0)
def names(things): return ' '.join(sorted(thing.name for thing in things))
def do(statement): exec statement in globals()

c = canvas()
)");
    }
    ~ScriptRig() override {
        Run("[globals().pop(key) for key in globals().keys() if key[0] != '_' and key != 'key']\n"
            "import gc, sys; sys.exc_clear(); gc.collect()");
    }

    static void Run(const std::string &code) { EXPECT_EQ(Execute(code), "") << code; }
};

} // namespace kivo::world2d
