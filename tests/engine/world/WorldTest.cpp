/*
 * Tests the world module from its start to its shutdown, along with the limits of WorldController.
 * The WorldTest cases share the world, scene, game and log of their fixture and drive the module
 * through Init, Start and Prerelease. Directory stands in for the engine's interface manager, so a
 * test decides which services the module finds. The WorldController cases need no fixture and use
 * a controller of their own.
 */
#include "engine/common/module/IInterfaceMgr.h"
#include "engine/common/module/IModule.h"
#include "engine/utils/xml/XmlDoc.h"
#include "engine/world/Module.h"
#include "engine/world/WorldController.h"
#include "engine/world/mesh/MeshDataMgr.h"
#include "engine/world/sfx/SfxDataMgr.h"
#include "tests/support/world/WorldFixture.h"

#include <map>

namespace kivo::world {
namespace {

using namespace tests;

// Keeps plain pointers and owns none of them. Registering a name again replaces the earlier
// object.
struct Directory : IInterfaceMgr {
    bool Register(const char *name, void *object) override { return services[name] = object, true; }
    bool RegisterAndAttach(const char *, IModule *) override { return false; }
    // An unknown name gets a null entry in the map, so a service that was not registered reads as
    // null.
    void *GetInterface(const char *name) override { return services[name]; }
    std::map<std::string, void *> services;
};

TEST_F(WorldTest, RegistersItsInterfaceAndReadsItsSettings) {
    Directory directory;
    // Init has to succeed even while no "Config" is registered.
    EXPECT_TRUE(GetModule()->Init(directory));
    EXPECT_EQ(directory.Get<IWorld>("IWorld_1.51"), &world);
    utils::XmlDoc config;
    ASSERT_TRUE(config.LoadFromMemory(
        R"(<kivo><world PerspectCameraSort="1" MergeStaticModel="false" HardwareInstancing="true"/></kivo>)"));
    directory.Register("Config", &config);
    EXPECT_TRUE(GetModule()->Init(directory));
    // The XML names neither subMeshBatching nor orthoCameraSort, so these checks cover the values
    // they have without it.
    const WorldSettings &settings = g_worldSettings;
    EXPECT_FALSE(settings.mergeStaticModel);
    EXPECT_TRUE(settings.hardwareInstancing && settings.subMeshBatching);
    EXPECT_EQ(settings.perspectCameraSort, TransparentSort::ByDepth);
    EXPECT_EQ(settings.orthoCameraSort, TransparentSort::ByDepth);

    // Kept to restore the global interfaces after the calls of Start, as other tests use them too.
    const common::GlobalInterfaces services = common::g_interfaces;
    const char *const needed[] = {"IAsyncLoader_1.2", "IGame_1.31", "IResFileSystem_1.3"};
    for (const char *missing : {needed[0], needed[1], needed[2], "ICollision_1_9"}) {
        for (const char *name : needed) directory.Register(name, static_cast<game::IGame *>(&game));
        // Each round registers the three needed services again and then takes one away. In the
        // fourth round just the collision service is null, and Start must succeed without it.
        directory.Register(missing, nullptr);
        EXPECT_EQ(GetModule()->Start(directory), !std::ranges::count(needed, missing)) << missing;
    }
    common::g_interfaces = services;
}

TEST_F(WorldTest, OnlyItsOwnScenesBecomeActive) {
    // The foreign scene is made without the world's factory, so it cannot become active and the
    // test has to release it itself.
    Scene *other = NewScene(), *foreign = new Scene({});
    EXPECT_EQ(other->GetSerial(), scene->GetSerial() + 1);
    EXPECT_TRUE(world.SetActiveScene(other));
    EXPECT_FALSE(world.SetActiveScene(foreign));
    EXPECT_TRUE(other->IsActive());
    foreign->Release();

    // Prerelease empties the factory, so the fixture must not keep its pointer. The two scenes in
    // the log are the fixture's and "other".
    scene = nullptr;
    GetModule()->Prerelease();
    EXPECT_TRUE(log.Has("There're 2 scene/scenes in the factory"));
    EXPECT_EQ(world.GetSceneCount(), 0);
    EXPECT_EQ(world.GetActiveScene(), nullptr);
}

TEST_F(WorldTest, ReplacementsExistForModelsAndEffects) {
    world.SetResourceReplacement(TypeId::kModel, "");
    world.SetResourceReplacement(TypeId::kSfx, "fx/missing.sfx");
    world.SetResourceReplacement(7, "other");
    EXPECT_EQ(MeshDataMgr::Instance().GetReplacement(), "common/invalidres/model.gim");
    EXPECT_EQ(SfxDataMgr::Instance().GetReplacement(), "fx/missing.sfx");
    EXPECT_TRUE(log.Has("Resource replacement for object type 7 is not supported!"));
}

TEST(WorldController, LimitsItsValues) {
    WorldController controller;
    for (const auto &[set, kept] : {std::pair{1.5f, 1.f}, {-2, 0}, {0.25f, 0.25f}}) {
        controller.SetSpritesPercent(set);
        EXPECT_EQ(controller.GetSpritesPercent(), kept);
    }
    for (const auto &[set, kept] : {std::pair{7, 4}, {-1, 0}}) {
        controller.SetSfxLevel(set);
        EXPECT_EQ(controller.GetSfxLevel(), kept);
    }
    controller.SetProgressHidingTime(-5);
    EXPECT_EQ(controller.GetProgressHidingTime(), 0);
    // Distances are read back squared: 10 gives 100. The second one, set to 0, comes out as 20 and
    // so gives 400.
    controller.SetSkeletonDistances(10, 0);
    EXPECT_EQ(std::pair(controller.GetSkeletonDistanceSq(0), controller.GetSkeletonDistanceSq(1)),
              std::pair(100.f, 400.f));
}

TEST(WorldController, AsynchronousLoadsDoNotChangeOtherSeeds) {
    using enum WorldController::SeedStream;
    WorldController busy;
    utils::Random plain;
    plain.Seed(0x87654321);
    for (int i = 0; i < 3; ++i) {
        // Draws from the asynchronous stream in between. The synchronous stream must still match a
        // plain generator with the same seed, or the timing of loads would change the effects'
        // random numbers.
        busy.NextSfxSeed(Asynchronous);
        EXPECT_EQ(busy.NextSfxSeed(Synchronous), plain.NextInt(0, 1000000));
    }
}

} // namespace
} // namespace kivo::world
