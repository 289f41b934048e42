/*
 * Plays a particle effect with EmitAtGround set and compares the birth height of its first
 * particle without navigation meshes, above two overlapping ones and beside them.
 */
#include "engine/detour/DetourSystem.h"
#include "engine/detour/SceneDetour.h"
#include "engine/world/sfx/particles/Emitter.h"
#include "tests/support/NavFiles.h"
#include "tests/support/world/SfxPictureStage.h"

namespace kivo::detour {
namespace {

using NavParticles = tests::SfxPictureStage;

TEST_F(NavParticles, StartAtTheHeightOfTheFirstMesh) {
    const auto getBirthHeight = [&](float x) {
        world::SfxGroup &effect = Play(Only(Quads({{"EmitAtGround", true}})));
        effect.GetSpaceNode()->SetPosition({x, 1, 5});
        Run();
        return static_cast<world::Emitter &>(*effect.GetSubSfxByName("emitter")).GetParticles().position[0].y;
    };
    EXPECT_EQ(getBirthHeight(1), 1);

    // The interface is set just while the detour scene is fetched; the reference to that scene is
    // used after the pointer is null again.
    common::g_interfaces.detour = &DetourSystem::Instance();
    auto &navigation = static_cast<SceneDetour &>(*scene->GetDetourScene(true));
    common::g_interfaces.detour = nullptr;
    for (const auto &[name, level] : {std::pair("b", 9.f), {"a", 3.f}}) {
        const tests::NavFiles floor = {.rows = {".", ".", "."}, .height = [level](float, float) { return level; }};
        for (const auto &[path, bytes] : floor.Files(name)) rig.folder.Write(path, bytes);
        ASSERT_TRUE(navigation.AddMesh(name) && navigation.Load(name, (name + std::string(".nav")).c_str(), {}));
    }
    // Mesh "b" was loaded before "a", yet the height is that of "a", so the first mesh is not the
    // one loaded first.
    EXPECT_EQ(getBirthHeight(1), 3);
    // No mesh covers x -1, so the node's own height of 1 remains.
    EXPECT_EQ(getBirthHeight(-1), 1);
}

} // namespace
} // namespace kivo::detour
