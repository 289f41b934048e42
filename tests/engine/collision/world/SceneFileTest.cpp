/*
 * Checks that models placed by a scene file get collision objects where they stand, and lose them
 * when their layer or chunk is unloaded. The fixture builds one layer, town, in memory. The tests
 * write it to the test folder, load it through files and probe the physics scene with vertical
 * rays. A chunked world loads over several frames, so its rays have to wait for the loading
 * progress to reach 1.
 */
#include "tests/support/SceneFile.h"
#include "engine/world/scenefile/ISceneFiles.h"
#include "tests/engine/collision/world/PhysicsStage.h"

namespace kivo::tests {
namespace {

class SceneFileCollision : public PhysicsStage {
protected:
    // Two instances of a crate that collide, and a crate that does not.
    SceneFileCollision() {
        ModelFile crate = ModelFile::Of(Shape::Box({1, 1, 1}), Paint(kRed));
        crate.mesh.parts = {{.shape = Shape::Box({1, 1, 1})}};
        Save("crate", crate);
        for (const float x : {0.f, 10.f}) town.AddModel("crate.gim", {x, 0, 0}, {{"Flag", SceneFile::kModel | 0x10}});
        town.AddModel("crate.gim", {20, 0, 0});
        town.Add("Scene/Collision");
    }
    bool IsSolid(float x, float z) { return physics->HitByRay({x, 9, z}, {x, 0, z}, {})->IsHit(); }

    SceneFile town;
    world::ISceneFiles &files = scene->GetFiles();
};
INSTANTIATE_TEST_SUITE_P(Thread, SceneFileCollision, testing::Bool());

TEST_P(SceneFileCollision, ALayerCollidesWhereItsModelsAre) {
    rig.folder.Write("town.scn", town.Bytes());
    // The first three rows are the images of the axes and the last is the translation. A model at
    // x 10 therefore lands at (100, 0, 10), and the crate that does not collide at (100, 0, 20).
    const math3d::Matrix turned = {{{0, 0, 1, 0}, {0, 1, 0, 0}, {-1, 0, 0, 0}, {100, 0, 0, 1}}};
    ASSERT_TRUE(files.LoadFile("town.scn", nullptr, &turned));
    EXPECT_EQ(std::tuple(IsSolid(100, 0), IsSolid(100, 10), IsSolid(100, 20)), std::tuple(true, true, false));
    files.Unload(0);
    EXPECT_EQ(physics->GetColObjectCount(), 0u);

    // This scene has had no collision objects yet. The statue is a character without a collision mesh.
    SceneFile sky, house;
    ModelFile statue = ModelFile::Of(Shape::Box({1, 1, 1}), Paint(kRed));
    statue.mesh.bones = {{"root"}};
    house.AddModel(Save("statue", statue), {}, {{"Flag", SceneFile::kModel | 0x10}});
    house.Add("Scene/Collision");
    const common::Held<world::IScene> other(world.CreateScene({}));
    // sky has no models and is loaded first, so the single collision object counted below comes
    // from the statue.
    for (const SceneFile &file : {sky, house}) {
        rig.folder.Write("layer.scn", file.Bytes());
        ASSERT_TRUE(other->GetFiles().LoadFile("layer.scn", nullptr, nullptr));
    }
    EXPECT_EQ(other->GetColScene(true)->GetColObjectCount(), 1u);
}

TEST_P(SceneFileCollision, AScaledLayerCollidesWhereItIsDrawn) {
    rig.folder.Write("town.scn", town.Bytes());
    const math3d::Matrix scaled = {{{0.5f, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 2, 0}, {100, 0, 0, 1}}};
    ASSERT_TRUE(files.LoadFile("town.scn", nullptr, &scaled));
    // After scaling, a crate reaches 0.5 in x and 2 in z, and the second one stands at 105 instead
    // of 110.
    EXPECT_TRUE(IsSolid(100.4f, 1.5f) && IsSolid(105.4f, 1.5f));
    EXPECT_FALSE(IsSolid(100.8f, 0) || IsSolid(110, 0));
}

TEST_P(SceneFileCollision, AChunkCollidesOnlyWhileItIsLoaded) {
    for (const auto &[path, bytes] : ChunkedWorld{.chunks = {{{1, 0}, town}}}.Files("world.scn"))
        rig.folder.Write(path, bytes);
    files.AddSceneFile("world.scn", nullptr, nullptr);
    // The return to 0 checks that a chunk gets its collision back after it was unloaded.
    for (const float x : {0.f, 9000.f, 0.f}) {
        files.SetViewerPosition(0, {x, 0, 0});
        while (files.GetLoadingProgress() < 1) Run(1);
        EXPECT_EQ(IsSolid(650, 0), x == 0);
    }
}

} // namespace
} // namespace kivo::tests
