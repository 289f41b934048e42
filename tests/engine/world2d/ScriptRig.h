/*
 * Runs Python snippets against a real 2D world, with a game that offers nothing but an event
 * queue. The constructor publishes the game and then runs a prelude that defines the helpers and
 * the canvas. From then on a test's scripts call `run`, which updates the world and delivers the
 * queued events frame by frame. The destructor undoes this in order: events, game pointer, script
 * globals.
 */
#pragma once

#include "engine/common/IEvent.h"
#include "engine/game/loop/EventQueue.h"
#include "engine/script/Module.h"
#include "engine/scriptmodules/MathValues.h"
#include "engine/scriptmodules/RenderModule.h"
#include "engine/world2d/script/ScriptModule.h"
#include "tests/engine/world2d/World2DRig.h"
#include "tests/support/FakeGame.h"
#include "tests/support/Script.h"

namespace kivo::world2d {

using tests::Evaluate;
using tests::Execute;

// Being inline, this is one variable for the whole program, so the modules are registered once,
// however many tests include the header.
inline const bool usesScripts = tests::UseInterpreter(python::CreateMath3dModule) &&
                                tests::UseInterpreter(python::CreateRenderModule) &&
                                tests::UseInterpreter(CreateScriptModule);

// A game that only has events.
struct EventGame final : tests::FakeGame {
    uint32_t RegisterEvent(common::IEvent *event) override { return events.Register(event); }
    void RemoveEvent(common::IEvent *event) override { events.Remove(event); }
    void RemoveEvents(const void *owner) override {
        // Searches again from the start after each removal, so no position in the queue has to
        // survive a change.
        while (common::IEvent *event = events.FindIf([&](common::IEvent *each) { return each->Matches(owner); }))
            events.Remove(event);
    }
    void QueryEvents(const void *owner, IQuery &query) override {
        // The negation makes the search stop as soon as the query returns false; the found event
        // itself is not needed.
        events.FindIf([&](common::IEvent *event) { return event->Matches(owner) && !query.Visit(event); });
    }

    game::EventQueue events;
};

// A script environment with a canvas `c`, and a function run(frames, ms = 10). At the end of a test, no object may be
// left.
class ScriptRig : public testing::Test, public World2DRig {
protected:
    ScriptRig() {
        // Python keeps a pointer to this table, so it must outlive the constructor.
        static constexpr PyMethodDef functions[] = {python::Function<RunFrames>("run", "")};
        python::AddFunctions(PyImport_AddModule("__main__"), functions);
        common::g_interfaces.game = &game;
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

heard = []
def hear(source, data): heard.append(data)
def told(): return [heard.pop(0) for _ in heard[:]]

c = canvas()
)");
    }
    ~ScriptRig() override {
        // Events go first, as they may hold script callbacks. In the script, keys() is a list in
        // Python 2, so popping while looping works; `key` is the loop's own global. The pops also
        // remove the modules, hence the second import.
        game.events.RemoveAll();
        common::g_interfaces.game = nullptr;
        Run("[globals().pop(key) for key in globals().keys() if key[0] != '_' and key != 'key']\n"
            "import gc, sys; sys.exc_clear(); gc.collect()");
    }

    static void Run(const std::string &code) { EXPECT_EQ(Execute(code), "") << code; }
    // Static because Python calls it without a rig, so it finds the queue through the global game,
    // which must be an EventGame. The frame time stays set after the call.
    static void RunFrames(int count, python::Opt<float, 10.f> milliseconds) {
        SetFrameTime(milliseconds);
        for (int i = 0; i < count; ++i) {
            World2D::Instance().Update();
            static_cast<EventGame *>(common::g_interfaces.game)->events.Process();
        }
    }
    void ExpectLogged(std::initializer_list<const char *> lines) {
        for (const char *line : lines) EXPECT_TRUE(log.Has(line)) << line;
    }

    EventGame game;
};

} // namespace kivo::world2d
