#include "engine/collision/ColSystem.h"
#include "engine/collision/IColObject.h"
#include "engine/collision/ISceneCol.h"
#include "engine/common/memory/Held.h"
#include "tests/support/CollisionFile.h"
#include "tests/support/Fuzz.h"
#include "tests/support/ResourceFolder.h"

using namespace kivo;
using math3d::Vector3;

std::vector<std::string> FuzzSeeds() {
    const tests::Shape box = tests::Shape::Box({1, 1, 1});
    const math3d::Matrix3 turn = {{{0, 0, -1}, {0, 1, 0}, {1, 0, 0}}};
    return {
        tests::CollisionFile{{{box}}}.Bytes(),
        tests::CollisionFile{{{tests::Shape::Square(), Vector3{0, 0, 1}, turn}, {.shape = box, .hasHierarchy = false}}}
            .Bytes()};
}

void FuzzOne(std::span<const uint8_t> input) {
    static const tests::ResourceFolder folder;
    // The old file may still be mapped, so delete it instead of overwriting it.
    std::filesystem::remove(folder.Path() / "level.col");
    folder.Write("level.col", {reinterpret_cast<const char *>(input.data()), input.size()});
    common::g_interfaces.resFileSystem->ClearResourceCache();

    collision::IColSystem &system = collision::GetColSystem();
    const common::Held<collision::ISceneCol> scene(system.CreateSceneCol());
    const common::Held<collision::IColObject> ball(system.CreateSphere(1));
    scene->Load("level.col", {});
    for (const Vector3 &from : {Vector3{9, 0.1f, 0.2f}, Vector3{0.3f, 9, 0}, Vector3{5, 5, 5}}) {
        scene->HitByRay(from, -from, {});
        scene->SweepIntersect(*ball, from, -from, {});
    }
    scene->StaticTest(*ball, {});
}
