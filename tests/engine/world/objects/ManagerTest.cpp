/*
 * Checks how managers and factories keep track of objects. A scene finds a manager by type, and a
 * manager sorts its objects by the hash of their names, which lets it find them by name and visit
 * them in a fixed order. Visits must survive visitors that delete objects, and a factory must
 * release its objects wherever they are attached.
 */
#include "engine/common/Hash.h"
#include "engine/world/objects/Camera.h"
#include "engine/world/objects/CameraMgr.h"
#include "engine/world/objects/ObjectKinds.h"
#include "tests/support/world/FakeModel.h"
#include "tests/support/world/WorldFixture.h"

namespace kivo::world {
namespace {

using namespace tests;
using ManagerTest = WorldTest;

TEST_F(ManagerTest, EachTypeHasAManager) {
    for (const ObjectKind &kind : GetObjectKinds()) {
        EXPECT_EQ(kind.typeId, common::HashString(kind.name)) << kind.name;
        ASSERT_TRUE(scene->GetObjectMgr(kind.typeId)) << kind.name;
        EXPECT_STREQ(scene->GetObjectMgr(kind.typeId)->GetObjType(), kind.name);
        EXPECT_TRUE(!kind.factory || kind.factory().GetTypeId() == kind.typeId) << kind.name;
    }
}

TEST_F(ManagerTest, RefusesDuplicateNames) {
    auto *other = new SimpleMgr("Light"), *nameless = new SimpleMgr(nullptr);
    EXPECT_FALSE(scene->RegisterObjectMgr(nameless));
    EXPECT_TRUE(log.Has("Invalid object mgr! NULL mgr pointer or IObjectMgr::GetObjType() return NULL"));
    EXPECT_FALSE(scene->RegisterObjectMgr(other));
    EXPECT_TRUE(log.Has("Light mgr already registered in this scene!"));
    // Unregistering goes by type name, so this removes the scene's own Light manager although
    // other was refused. The second call finds none, and the name is then free for other.
    EXPECT_TRUE(scene->UnregisterObjectMgr(other));
    EXPECT_FALSE(scene->UnregisterObjectMgr(other));
    EXPECT_TRUE(scene->RegisterObjectMgr(other));
    scene->CreateLight(render::LightType(1));
    EXPECT_EQ(other->GetObjectCount(), 1);
    // A refused manager still belongs to the caller.
    nameless->Release();
}

TEST_F(ManagerTest, SortsObjectsByHashAndThenByAge) {
    IObjectMgr &models = *scene->GetObjectMgr(TypeId::kModel);
    // As signed numbers, the hash of "Light" is negative, and that of "Camera" is smaller than that of "Model".
    std::vector<ISpaceObject *> added, visited;
    for (const char *name : {"Model", "Camera", "Light", "Camera", "Camera"})
        added.push_back(&Place(*scene, new FakeModel(name), {}));
    ObjectQuery collect([&](ISpaceObject &object, int) { visited.push_back(&object); });
    models.QueryObjects(collect);
    EXPECT_THAT(std::exchange(visited, {}), testing::ElementsAre(added[2], added[1], added[3], added[4], added[0]));

    SafeReleaseWithChildren(*added[3]);
    models.QueryObjects(collect, "Camera");
    EXPECT_THAT(std::exchange(visited, {}), testing::ElementsAre(added[1], added[4]));
    EXPECT_EQ(models.FindObject("Camera"), added[1]);
    EXPECT_EQ(models.FindObject("camera"), nullptr);
    EXPECT_EQ(models.FindObject(nullptr), nullptr);

    ObjectQuery destroy([&](ISpaceObject &object, int) {
        visited.push_back(&object);
        // The visitor deletes the object being visited and one still to come. The visit goes on
        // with the last "Camera", where returning false ends it before "Model".
        if (&object == added[2]) SafeReleaseWithChildren(*added[1]), SafeReleaseWithChildren(object);
        return &object != added[4];
    });
    models.QueryObjects(destroy);
    EXPECT_THAT(visited, testing::ElementsAre(added[2], added[4]));

    auto *other = new Probe;
    EXPECT_FALSE(models.AddObject(other));
    other->Release();
}

TEST_F(ManagerTest, AFactoryNamesAndReleasesItsObjects) {
    CameraFactory &factory = CameraFactory::Instance();
    Camera *first = factory.CreateCamera(), *second = factory.CreateCamera();
    // The size of the literal is 7 with its terminator, which skips "camera_" and leaves the
    // number.
    const int number = std::stoi(first->GetName().c_str() + sizeof "camera");
    EXPECT_EQ(second->GetName().View(), "camera_" + std::to_string(number + 1));
    SpaceNode *node = NewSpaceNode();
    node->AttachObject(first);
    node->AddChild(second, false);
    factory.CreateCamera();
    // Shutdown has to release an attached camera, a child node's camera and one without a parent.
    factory.Shutdown();
    EXPECT_EQ(factory.GetLiveCount(), 0);
}

} // namespace
} // namespace kivo::world
