#include "engine/render/pipeline/LightBase.h"
#include "engine/render/pipeline/LightRegistry.h"
#include "engine/render/pipeline/LightUsage.h"
#include "engine/render/shadow/ShadowMapMgr.h"

#include <gtest/gtest.h>

namespace kivo::render {
namespace {

TEST(Light, ReusesIdsUntilNoneIsFree) {
    LightRegistry registry;
    EXPECT_FALSE(registry.CreateLight(LightType(0)));
    EXPECT_FALSE(registry.CreateLight(LightType(4)));
    std::vector<std::unique_ptr<ILightBase>> lights;
    while (auto light = registry.CreateLight(LightType::Point)) lights.push_back(std::move(light));
    ASSERT_EQ(lights.size(), 65536u);
    EXPECT_EQ(lights.back()->GetId(), 65535);
    lights[9].reset();
    lights[1].reset();
    lights[1] = registry.CreateLight(LightType::Spot);
    EXPECT_EQ(lights[1]->GetId(), 1);
    EXPECT_EQ(registry.CreateLight(LightType::Spot)->GetId(), 9);
}

TEST(Light, EachTypeKeepsOnlyItsOwnValues) {
    LightRegistry registry;
    registry.SetPointLightRef({0.5f, 0, 0, 0});
    const struct {
        LightType type;
        float x, directionX, firstRange, range, cone, reference;
    } cases[] = {
        {LightType::Point, 1, 0, 10000, 7, 0, 0.5f},
        {LightType::Spot, 1, 1, 10000, 7, 0.25f, 0},
        {LightType::Directional, 0, 1, 0, 0, 0, 0},
    };
    for (const auto &expected : cases) {
        const auto light = registry.CreateLight(expected.type);
        EXPECT_EQ(light->GetRange(), expected.firstRange);
        light->SetPosition({1, 0, 0});
        light->SetDirection({1, 0, 0});
        light->SetRange(7);
        light->SetInnerConeAngle(0.25f);
        EXPECT_EQ(light->GetPosition().x, expected.x);
        EXPECT_EQ(light->GetDirection().x, expected.directionX);
        EXPECT_EQ(light->GetRange(), expected.range);
        EXPECT_EQ(light->GetInnerConeAngle(), expected.cone);
        EXPECT_EQ(light->GetPointLightRef().r, expected.reference);
    }
}

TEST(Light, StaysPreparedUntilItChanges) {
    LightRegistry registry;
    const auto owned = registry.CreateLight(LightType::Point);
    auto &light = static_cast<LightBase &>(*owned);
    light.MarkPrepared();
    light.SetIntensity(2);
    EXPECT_TRUE(light.IsPrepared());
    light.SetDiffuse({1, 1, 1, 1});
    EXPECT_FALSE(light.IsPrepared());
    light.MarkPrepared();
    registry.ClearPrepared();
    EXPECT_FALSE(light.IsPrepared());
}

TEST(Light, HasAShadowMapOnlyIfBothSwitchesAreOn) {
    const auto sun = LightRegistry::Instance().CreateLight(LightType::Directional);
    ShadowMapMgr &maps = ShadowMapMgr::Instance();
    maps.SetEnabled(false);
    EXPECT_FALSE(sun->EnableShadow(true));
    EXPECT_TRUE(sun->IsShadowEnabled());
    EXPECT_EQ(sun->GetShadowMap(), nullptr);
    maps.SetEnabled(true);
    EXPECT_NE(sun->GetShadowMap(), nullptr);
    maps.SetEnabled(false);
    EXPECT_EQ(sun->GetShadowMap(), nullptr);
    sun->EnableShadow(false);
    maps.SetEnabled(true);
    EXPECT_EQ(sun->GetShadowMap(), nullptr);
    maps.SetEnabled(false);

    LightBase spot(LightType::Spot, 1);
    EXPECT_TRUE(spot.EnableShadow(true));
    EXPECT_FALSE(spot.IsShadowEnabled());
    sun->SetShadowQuality(2);
    sun->SetShadowQuality(-1);
    EXPECT_EQ(sun->GetShadowQuality(), 2);
}

TEST(LightUsage, HasRoomForTwentyLightsByDefault) {
    LightBase a(LightType::Point, 0), b(LightType::Point, 1);
    LightUsage usage(128);
    const auto fill = [&] {
        while (usage.AddLight(usage.GetLightCount() % 2 ? &b : &a)) {
        }
        return usage.GetLightCount();
    };
    EXPECT_EQ(fill(), 20);
    usage.SetCapacity(20);
    EXPECT_EQ(usage.GetLightCount(), 20);
    usage.SetCapacity(30);
    EXPECT_EQ(usage.GetLightCount(), 0);
    EXPECT_EQ(fill(), 30);

    EXPECT_TRUE(usage.RemoveLight(&a));
    EXPECT_EQ(usage.GetLight(0), &b);
    EXPECT_EQ(usage.GetLight(1), &a);
    EXPECT_EQ(usage.GetLight(29), nullptr);
    usage.ClearLights();
    EXPECT_FALSE(usage.RemoveLight(&a));
}

} // namespace
} // namespace kivo::render
