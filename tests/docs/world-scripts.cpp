#include "engine/script/Extend.h"
#include "engine/world/script/PyScene.h"
#include "engine/world/script/PySpaceObject.h"
#include "engine/world/script/WorldModule.h"
#include "engine/world/space/GraphOperation.h"
#include "engine/world/space/SpaceObject.h"
#include "tests/engine/world/script/ScriptFixture.h"

using namespace kivo;
using namespace kivo::python;

#include "examples/world-scripts.h"

using WorldScriptsPage = tests::WorldScriptTest;

TEST_F(WorldScriptsPage, AddsAWorldType) {
    ASSERT_TRUE(world::AddBeaconType(PyImport_AddModule("world")));
    Run("b = scene.create_beacon()\nb.range = 5\nloose = world.beacon()");
    Run("other = world.scene()\nc = world.beacon(other)");
    EXPECT_EQ(ObjectOf("b").GetSpaceNode()->GetScene(), scene);
    Expect({
        {"b.range, b.valid", "(5.0, True)"},
        {"loose.range, loose.valid", "(10.0, True)"},
        {"other.destroy()", "None"},
        {"c.range", "RuntimeError: Invalid beacon!"},
        {"world.beacon(other)", "RuntimeError: Scene has been destroy already! Did you call scene.destroy() before?"},
    });
}
