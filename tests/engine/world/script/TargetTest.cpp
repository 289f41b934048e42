/*
 * Renders one scene into a texture and shows that texture on a square inside another scene.
 * Counting pixels by color proves that both scenes were drawn with their own camera and
 * background.
 */
#include "engine/render/effect/ITechnique.h"
#include "engine/render/geometry/IPrimitives.h"
#include "tests/engine/render/RendererRig.h"
#include "tests/engine/world/script/ScriptFixture.h"

using namespace kivo;
using namespace kivo::tests;
using namespace kivo::render;

using ScriptTargets = WorldScriptTest;

TEST_F(ScriptTargets, AnotherSceneCanBeDrawnIntoATexture) {
    RendererRig rig(64, 32);
    const TexturePtr texture = rig.renderer.CreateTextureByFormat(16, 16, {}, TextureUsage::RenderTarget);
    const TargetId target = rig.renderer.CreateTextureTargetWithDepth(texture.get(), nullptr, image::PF_D24S8);
    Run("other = world.scene()\n"
        "scene.background_color, other.background_color = 0xff0000ff, 0xff00ff00\n"
        "for each in scene, other: each.create_camera(True).set_perspect(90, 2)\n"
        "world.set_active_scene(scene)");

    // The square covers the center of the active scene's view.
    IPrimitives &screen = *rig.renderer.CreatePrimitives(PrimitiveKind::QuadList, MaskPosition | MaskTexCoord);
    // At distance 2, a 90 degree view is 4 units high, so 32 pixels give 8 per unit and the square
    // of 2 units covers 16 by 16.
    screen.Create(1, -1);
    int32_t index = 0;
    for (const math3d::Vector3 corner : {math3d::Vector3{-1, 1, 2}, {1, 1, 2}, {1, -1, 2}, {-1, -1, 2}})
        screen.SetVertexPCT(index++, corner, (corner.x + 1) / 2, (1 - corner.y) / 2, {});
    screen.UnlockStreamVertices(0);
    screen.SetTechnique(rig.renderer.GetSimpleTechnique(SimplePosition::World, SimpleColor::Texture).get());
    screen.SetTexture(0, texture.get());
    screen.SetWorldMatrix(scene->GetRootNode()->GetWorldMatrix());

    // The texture must be filled first, because the square samples it in the same frame.
    const Picture seen = rig.Show([&] {
        Run("other.render(" + std::to_string(target) + ")");
        world.Render(0);
        screen.Render();
    });
    EXPECT_EQ(seen.Count(0x00ff00), 16u * 16);
    EXPECT_EQ(seen.Count(0x0000ff), 64u * 32 - 16 * 16);
    EXPECT_EQ(rig.GetWarnings(), "");

    rig.renderer.ReleasePrimitives(&screen);
    // The rig is local and ends before the fixture's destructor, so the scenes are destroyed while
    // the renderer still exists.
    Run("other.destroy(); scene.destroy()");
}
