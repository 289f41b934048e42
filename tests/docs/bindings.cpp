// The examples of docs/bindings.md, in scripts.
#include "engine/script/Flag.h"
#include "engine/script/Module.h"
#include "engine/script/Services.h"
#include "engine/script/WeakWrapper.h"
#include "engine/zidaruz/script/Class.h"
#include "tests/engine/zidaruz/script/KitScriptTest.h"
#include "tests/support/FakeGame.h"

using namespace kivo;
using namespace kivo::python;

#include "examples/bindings.h"

namespace kivo::zidaruz {
namespace {

struct BindingsPage : KitScriptTest {
    BindingsPage() {
        common::g_interfaces.game = &game;
        Run("import rules");
    }
    ~BindingsPage() override { common::g_interfaces.game = nullptr; }

    tests::FakeGame game;
};

constexpr Attributes<Player> kPlayerAttributes = {python::Field<&Player::provider>("provider")};

const bool g_usesScripts = tests::UseInterpreter([] {
    PyObject *module = CreateRulesModule();
    AddPoint(module);
    AddShip(module);
    AddType<Player>(module, {.name = "rules.player", .attributes = kPlayerAttributes, .hasWeakReferences = true});
});

TEST_F(BindingsPage, AddsFunctionsAndTypes) {
    Run("import copy\nfrom rules import point\np = point(3, y=4)");
    tests::ExpectResults({
        {"rules.limit(120), rules.limit(120, 110), rules.LEVELS", "(100, 110, 12)"},
        {"rules.limit(1, -1)", "ValueError: most must not be negative"},
        {"rules.set_frame_rate(30)", "True"},
        {"p.length_sqr, p.dot(point.diagonal(2)), p.flat, p", "(25.0, 14.0, False, steep)"},
        {"p.dot(3)", "TypeError: dot takes a point!"},
        {"setattr(p, 'y', 'up')", "TypeError: y is a number!"},
        {"p.move(1), p.x, p.y, copy.copy(p).length_sqr", "(None, 4.0, 4.0, 32.0)"},
        {"setattr(p, 'flat', True), p", "(None, flat)"},
    });
}

TEST_F(BindingsPage, FreesReferenceCycles) {
    Run("import weakref\np = rules.player()\np.provider = [p]\nr = weakref.ref(p)\ndel p\ngc.collect()");
    EXPECT_EQ(tests::Evaluate("r()"), "None");
}

TEST_F(BindingsPage, ReportsDestroyedObjects) {
    Run("a, b = rules.ship(350), rules.ship()\na.turn(20)\nb.follow(a)\na.sink()");
    tests::ExpectResults({
        {"b.course", "10"},
        {"a.turn(1)", "RuntimeError: It has sunk!"},
        {"b.follow(a)", "RuntimeError: No ship!"},
        {"a.__init__(5), a.__init__(6), a.course", "(None, None, 6)"},
    });
}

TEST_F(BindingsPage, AddsAUiClass) {
    BindGauge();
    CreateKitModules(PyImport_AddModule("kit"));
    Run("from ccui import Gauge\ng = Gauge.create()\nscene.addChild(g)\ng.setLevel(25, 'low')\nlow = g.getName(), "
        "g.getLevel()");
    Run("g.fill()\ng.setDirection(cc.GAUGE_DIRECTION_UP)");
    EXPECT_EQ(tests::Evaluate("low, g.getName(), g.getLevel(), g.isFull(), g.getDirection()"),
              "(('low', 25), 'full', 100, True, 1)");
    EXPECT_THAT(tests::Evaluate("g.setDirection(7)"), testing::StartsWith("RuntimeError: "));
}

} // namespace
} // namespace kivo::zidaruz
