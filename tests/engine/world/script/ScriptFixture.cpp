/*
 * Builds the Python side of the world tests. The modules are registered once for the interpreter,
 * then each test's constructor publishes the world, runs the prelude and adds the fixture's scene
 * to the globals. The destructor undoes this in reverse dependency order and checks that no scene
 * has survived the test.
 */
#include "tests/engine/world/script/ScriptFixture.h"

#include "engine/scriptmodules/MathValues.h"
#include "engine/scriptmodules/ResourceValues.h"
#include "engine/world/script/LoadingFunctions.h"
#include "engine/world/script/PyScene.h"
#include "engine/world/script/PySpaceObject.h"
#include "engine/world/script/WorldModule.h"

namespace kivo::tests {

using namespace python;
using namespace world;

namespace {

struct PyFakeModel : PyKind<PyFakeModel, IModel, PyVisibleObject, "Invalid fake!"> {};

void CreateFake(PyFakeModel &self, OptText<"model"> name, Opt<IScene *> scene) {
    auto *model = new FakeModel(name);
    if (scene.value) Place(*scene.value, model, {});
    self.Bind(*model);
}

Ref CreateFakeAsync(const char *file, PyObject *callback, Opt<Ref> userData, Opt<int, 2> priority) {
    return CreateObjectAsync({.fileName = file}, priority, callback, userData);
}

constexpr PyMethodDef kFunctions[] = {Function<CreateFakeAsync>("create_async", "")};

void CreateModules() {
    CreateMath3dModule();
    AddResourceTypes(CreateModule({.name = "game3d"}));
    CreateWorldModule();
    // Registered for the model type id, so a FakeModel found through a scene is wrapped as this
    // type too.
    AddKindType<PyFakeModel>(CreateModule({.name = "fake", .functions = kFunctions}), TypeId::kModel,
                             {.name = "fake.model", .init = Init<CreateFake>, .hasWeakReferences = true});
}

const bool kUsesScripts = UseInterpreter(CreateModules);

// The hook holds the list as a default argument, so it still works after the global names are
// deleted. Adding 0 turns -0.0 into 0.0, which keeps expected texts stable.
constexpr char kPrelude[] = R"(
import game3d, gc, sys, world, _weakref as weakref
from math3d import matrix, vector
from fake import create_async, model

errors = []
def remember(kind, value, traceback, errors=errors):
    errors.append(kind.__name__)
sys.excepthook = remember

def xyz(v):
    return tuple(round(c, 3) + 0 for c in (v.x, v.y, v.z))

class Evil(object):
    def __init__(self, action):
        self.action = action
    def __int__(self):
        self.action()
        return 1
    def __float__(self):
        return float(int(self))
    def __nonzero__(self):
        return bool(int(self))
)";

} // namespace

WorldScriptTest::WorldScriptTest() {
    common::g_interfaces.world = &world;
    EXPECT_EQ(Execute(kPrelude), "");
    PyDict_SetItemString(Globals(), "scene", PyScene::Wrap(*scene).Get());
}

WorldScriptTest::~WorldScriptTest() {
    game.events.RemoveAll();
    // Clearing the last exception drops its traceback, whose frames could keep objects of the test
    // alive.
    EXPECT_EQ(Execute("for _name in [n for n in dir() if n[0] != '_']: del globals()[_name]\n"
                      "__import__('sys').exc_clear()"),
              "");
    world.SetActiveScene(nullptr);
    PyGC_Collect();
    EXPECT_EQ(world.GetSceneCount(), 0);
    scene = nullptr;
    common::g_interfaces.world = nullptr;
}

void WorldScriptTest::Expect(std::initializer_list<ScriptCase> rows) {
    for (const ScriptCase &row : rows) {
        const std::string result = Evaluate(row.expression);
        // A statement such as "m.scale = 1" fails to compile as an expression, so nothing has run
        // before it is executed here.
        EXPECT_EQ(result.starts_with("SyntaxError") ? Execute(row.expression) : result, row.result) << row.expression;
    }
}

ISpaceObject &WorldScriptTest::ObjectOf(const char *name) {
    return ReadValue<ISpaceObject>(PyDict_GetItemString(Globals(), name));
}

} // namespace kivo::tests
