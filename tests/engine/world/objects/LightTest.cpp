/*
 * Checks how a light keeps its render light, its space node and its scene consistent. Position and
 * direction live in the node, so turning either the light or the node changes what both report.
 * Range and usage decide the node's bounds and the shadow map, and group names are looked up in
 * the owning scene. The shadow tests replace the global renderer, then render frames to see
 * whether a map is drawn.
 */
#include "engine/world/objects/Light.h"
#include "engine/render/pipeline/IRenderContext.h"
#include "engine/render/pipeline/ISceneContext.h"
#include "engine/render/shadow/IShadowMap.h"
#include "engine/world/objects/LightMgr.h"
#include "engine/world/scene/IObjectGroup.h"
#include "tests/support/world/WorldFixture.h"

namespace kivo::world {
namespace {

using namespace tests;
using math3d::Color;
using math3d::Vector3;
using LightTest = WorldTest;

TEST_F(LightTest, IsWhiteAndHasOneOfThreeTypes) {
    // The values 0 and 4 lie just outside the three types, and both ways of creating a light
    // answer with null.
    EXPECT_EQ(scene->CreateLight(LightType(0)), nullptr);
    EXPECT_EQ(world.CreateLight(LightType(4)), nullptr);
    Light &light = Light::Of(*scene->CreateLight(LightType::Spot));
    EXPECT_EQ(light.GetRenderLight().GetDiffuse(), (Color{1, 1, 1, 1}));
    EXPECT_THAT(light.GetName().c_str(), testing::MatchesRegex("light_[0-9]+"));

    // During a transition, the light reports its target colour at once. The render light is still
    // white because no update has run.
    light.GetDiffuseTransition().duration = 100;
    light.SetDiffuse({1, 0, 0, 1});
    EXPECT_EQ(light.GetDiffuse(), (Color{1, 0, 0, 1}));
    EXPECT_EQ(light.GetRenderLight().GetDiffuse(), (Color{1, 1, 1, 1}));

    light.SetCutoffPower(9);
    light.SetShadowBias({1, 2, 3});
    // Both settings share four floats: the cutoff power comes first, then the bias with x and y
    // swapped, so (1, 2, 3) is stored as 2, 1, 3. GetShadowBias undoes the swap.
    EXPECT_THAT(light.GetCustomAttr(), testing::ElementsAre(9, 2, 1, 3));
    EXPECT_EQ(light.GetShadowBias(), (Vector3{1, 2, 3}));
}

TEST_F(LightTest, ItsDirectionRotatesItsNode) {
    ILight &light = *scene->CreateLight(LightType::Directional);
    const struct {
        Vector3 direction, rows[3];
    } cases[] = {
        {{1, 0, 0}, {{0, 0, 1}, {0, -1, 0}, {1, 0, 0}}},
        {{0, 0, 2}, {{-1, 0, 0}, {0, -1, 0}, {0, 0, 1}}},
        {{0, -1, 0}, {{1, 0, 0}, {0, 0, 1}, {0, -1, 0}}},
        {{0, 0, 0}, {{1, 0, 0}, {0, 0, 1}, {0, -1, 0}}},
    };
    // The third row is the direction at unit length, so (0, 0, 2) gives (0, 0, 1). The second row
    // is world down, except when the light itself points down and z takes its place. The zero
    // vector follows that case and must leave the same valid rotation.
    for (const auto &[direction, rows] : cases) {
        light.SetDirection(direction);
        for (int i = 0; i < 3; ++i) EXPECT_THAT(light.GetSpaceNode()->GetRotation().GetRow(i), IsNear(rows[i]));
        EXPECT_THAT(light.GetDirection(), IsNear(rows[2]));
    }
    light.GetSpaceNode()->SetWorldOrientation({}, {-1, 0, 0}, {0, 1, 0});
    EXPECT_THAT(light.GetDirection(), IsNear({-1, 0, 0}));
}

TEST_F(LightTest, ItsDirectionIsInWorldSpace) {
    ILight &lamp = *world.CreateLight(LightType::Spot);
    ISpaceNode &car = *scene->CreateLight(LightType::Point)->GetSpaceNode();
    car.SetWorldOrientation({}, {1, 0, 0}, {0, 1, 0});
    ASSERT_TRUE(car.AddChild(&lamp, false));
    // The parent faces +x, so the lamp's local rotation must cancel the parent's for the lamp to
    // point along world +z.
    lamp.SetDirection({0, 0, 1});
    EXPECT_THAT(lamp.GetDirection(), IsNear({0, 0, 1}));
    car.SetPosition({1, 0, 0});
    EXPECT_THAT(lamp.GetDirection(), IsNear({0, 0, 1}));
    car.SetWorldOrientation({}, {0, 0, 1}, {0, 1, 0});
    // Turning the car from +x to +z is a quarter turn, which carries the lamp from +z to -x.
    EXPECT_THAT(lamp.GetDirection(), IsNear({-1, 0, 0}));
}

TEST_F(LightTest, BoundsOfALocalLightIncludeItsRange) {
    ILight &light = *scene->CreateLight(LightType::Point);
    ISpaceNode &node = *light.GetSpaceNode();
    light.SetRange(5);
    // The light is still global here, and has no valid box in spite of its range.
    EXPECT_FALSE(node.GetBounding(BoundsSpace::World).valid);
    light.SetGlobal(false);
    node.SetPosition({10, 0, 0});
    EXPECT_THAT(light.GetRenderLight().GetPosition(), IsNear({10, 0, 0}));
    // The range extends the position on each axis: x runs from 10 - 5 = 5 to 10 + 5 = 15.
    EXPECT_THAT(node.GetBounding(BoundsSpace::World).min, IsNear({5, -5, -5}));
    EXPECT_THAT(node.GetBounding(BoundsSpace::World).max, IsNear({15, 5, 5}));
}

TEST_F(LightTest, LightInfoCanBeSetAndRead) {
    ILight &light = *world.CreateLight(LightType::Spot);
    light.SetName("a rather long name of a light");
    scene->AddObject(&light);
    light.SetLightInfo({.enabled = false,
                        .usage = LightUse::kLocal | LightUse::kUnlit,
                        .position = {1, 2, 3},
                        .direction = {0, 0, -3},
                        .range = 7,
                        .attenuation = {1, 2, 3},
                        .innerAngle = 57.32484f,
                        .outerAngle = 90});
    // The setter converts degrees to radians with pi taken as 3.14: 57.32484 * 3.14 / 180 = 1. A
    // more exact pi would give about 1.0005 and fail this comparison.
    EXPECT_FLOAT_EQ(light.GetRenderLight().GetInnerConeAngle(), 1);
    EXPECT_FALSE(light.GetRenderLight().IsLitEnabled());
    EXPECT_THAT(light.GetSpaceNode()->GetBounding(BoundsSpace::World).max, IsNear({8, 9, 10}));
    LightInfo info;
    light.GetLightInfo(info);
    // The info holds only the first 16 characters of the name. SetLightInfo was given neither a
    // name nor a type, and the light has kept its own.
    EXPECT_EQ(std::tie(info.name, info.type, info.enabled, info.usage, info.range),
              std::tuple("a rather long na", LightType::Spot, false, 0x14, 7));
    EXPECT_THAT(info.direction, IsNear({0, 0, -1}));
    EXPECT_THAT(info.attenuation, testing::ElementsAre(1, 2, 3));
    EXPECT_FLOAT_EQ(info.outerAngle, 90);
}

TEST_F(LightTest, CanIgnoreObjectGroups) {
    ILight &light = *world.CreateLight(LightType::Point);
    scene->GetObjectGroup("first", true);
    const GroupMask walls = scene->GetObjectGroup("walls", true)->GetMask();
    // A group name has a meaning only within a scene, so the call fails until the light has been
    // added to one.
    EXPECT_FALSE(light.SetGroupLit("walls", false));
    EXPECT_TRUE(log.Has("Light::SetGroupLit failed, light was not in scene!"));
    scene->AddObject(&light);
    EXPECT_FALSE(light.SetGroupLit("roofs", false));
    EXPECT_TRUE(log.Has("Light::SetGroupLit failed: group roofs was not found in owner scene!"));
    EXPECT_TRUE(light.SetGroupLit("walls", false));
    EXPECT_EQ(light.GetUnlitGroups(), walls);
    EXPECT_TRUE(light.SetGroupLit("walls", true));
    EXPECT_EQ(light.GetUnlitGroups(), GroupMask{});
}

class LightShadowTest : public WorldTest {
protected:
    struct ShadowRenderer : Renderer {
        bool IsDeferredLightingEnabled() const override { return isDeferred; }
        bool isDeferred = false;
    };

    LightShadowTest() {
        common::g_interfaces.renderer = &shadowRenderer;
        shadowRenderer.EnableShadowMap(true);
        AddCamera();
    }
    ~LightShadowTest() override {
        // The scene must go while shadowRenderer still exists, because members are destroyed
        // before the base class destructor runs. The exchange leaves null, so that destructor does
        // not see a released scene.
        std::exchange(scene, nullptr)->Release();
        shadowRenderer.EnableShadowMap(false);
    }
    // True if a frame draws the light's shadow map again.
    bool IsDrawn(const ILight &light) {
        render::IShadowMap *map = light.GetRenderLight().GetShadowMap();
        if (!map) return false;
        // Drawing a shadow map empties its scene context first. A context planted here is
        // therefore gone after the frame if the map was drawn, and still there if it was not.
        const auto stale = shadowRenderer.CreateRenderContext();
        map->GetSceneContext()->AddRenderContext(*stale);
        scene->Render();
        return map->GetSceneContext()->IsEmpty();
    }

    ShadowRenderer shadowRenderer;
};

TEST_F(LightShadowTest, ExistsWhileItsUsageNeedsIt) {
    ILight &light = *world.CreateLight(LightType::Directional);
    light.SetPriority(5);
    light.SetUsage(LightUse::kRealtime | LightUse::kShadow);
    // A realtime shadow overrides the priority of 5 with a value one below the largest signed
    // 32-bit number. The 5 is kept, and counts again once the usage changes.
    EXPECT_EQ(light.GetEffectivePriority(), 0x7FFFFFFE);
    // The rate belongs to the shadow map, which the light does not have before it is in a scene.
    EXPECT_FALSE(light.SetLispsmRate(2));
    scene->AddObject(&light);
    EXPECT_TRUE(IsDrawn(light));
    EXPECT_TRUE(light.SetLispsmRate(2));
    scene->RemoveObject(&light);
    EXPECT_FALSE(IsDrawn(light));
    scene->AddObject(&light);
    EXPECT_TRUE(IsDrawn(light));

    light.SetUsage(LightUse::kDeferredShadow);
    light.SetDeferedShadowEnable(true);
    EXPECT_FALSE(IsDrawn(light));
    EXPECT_EQ(light.GetEffectivePriority(), 5);
    // Deferred shadows need a renderer with deferred lighting. After the renderer changes,
    // RefreshLights makes the light take notice, and the rate of 2 set earlier still holds.
    shadowRenderer.isDeferred = true;
    scene->RefreshLights();
    EXPECT_TRUE(IsDrawn(light));
    float rate = 0;
    EXPECT_TRUE(light.GetLispsmRate(rate));
    EXPECT_EQ(rate, 2);

    ILight &spot = *scene->CreateLight(LightType::Spot), &late = *scene->CreateLight(LightType::Point);
    spot.SetShadowMapEnable(true);
    shadowRenderer.EnableShadowMap(false);
    late.SetShadowMapEnable(true);
    // Turning shadow maps off stops both the light that already asked for one and the light that
    // asks afterwards.
    EXPECT_FALSE(IsDrawn(spot) || IsDrawn(late));
}

} // namespace
} // namespace kivo::world
