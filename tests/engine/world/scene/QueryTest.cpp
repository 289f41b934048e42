/*
 * Runs ray, box and frustum queries against a scene, and checks how objects between the camera and
 * a target fade out and back. The query tests gather the reported names in one shared multiset,
 * which TakeFound() joins and empties, so a name reported twice shows up twice. The fading tests
 * extend the same fixture: a camera must exist first, then Hide() requests the fade and draws a
 * frame, and Pass() moves the clock before each further frame.
 */
#include "engine/math3d/ViewFrustum.h"
#include "engine/world/objects/IObjectMgr.h"
#include "engine/world/scene/IObjectGroup.h"
#include "engine/world/scene/SceneNode.h"
#include "tests/support/world/FakeModel.h"
#include "tests/support/world/WorldFixture.h"

#include <set>

namespace kivo::world {
namespace {

using namespace tests;
using math3d::Vector3;

class QueryTest : public WorldTest {
protected:
    FakeModel &Add(const char *name, const Vector3 &position, const char *group = nullptr) {
        FakeModel &model = Place(*scene, new FakeModel(name), position);
        if (group) scene->GetObjectGroup(group, true)->AddObject(&model);
        return model;
    }
    // Returns the names in alphabetical order.
    std::string TakeFound() {
        std::string text;
        for (const std::string &name : std::exchange(found, {})) text += (text.empty() ? "" : " ") + name;
        return text;
    }

    std::multiset<std::string> found;
};

TEST_F(QueryTest, RaysFindModelsByTheirOptions) {
    Add("unpickable", {0, 0, 11}).isPickable = false;
    Add("hidden", {0, 0, 21}).SetVisible(false);
    Add("beside", {1.5f, 0, 31});
    Add("far", {0, 0, 61}, "some");
    Add("near", {0, 0, 41});
    Add("behind", {0, 0, 200}, "some");
    // The probe is nearer than the models in its group, yet the rows for "some" expect only far,
    // because a ray query reports models. The member behind lies past the end of the ray.
    scene->GetObjectGroup("some", false)->AddObject(&Place(*scene, new Probe, {0, 0, 5}));
    const math3d::Line3 ray = {{}, {0, 0, 100}};
    const Vector3 twice = {2, 2, 2};
    // The ray passes beside at a distance of 1.5, so only a rough test or a doubled scale hits it.
    // Hits and picks can differ: the rough test lists beside but still picks near, and unpickable
    // is listed at z = 11 without being picked.
    const struct {
        RayOptions options;
        const char *picked, *hit;
    } cases[] = {
        {{}, "near", "far near"},
        {{.includeInvisible = true}, "hidden", "far hidden near"},
        {{.pickableOnly = false}, "near", "far near unpickable"},
        {{.precise = false}, "near", "beside far near"},
        {{.scale = &twice}, "beside", "beside far near"},
        {{.group = "some"}, "far", "far"},
        {{.group = "none"}, "", ""},
    };
    struct Collector : IScene::IRayQuery {
        void OnHit(const RayHit &hit) override { hits.push_back(hit); }
        std::vector<RayHit> hits;
    };
    for (const auto &row : cases) {
        SCOPED_TRACE(&row - cases);
        const RayHit nearest = scene->PickModel(ray, row.options);
        EXPECT_STREQ(nearest.model ? nearest.model->GetName().c_str() : "", row.picked);
        Collector collector;
        scene->HitModelsByRay(ray, collector, row.options);
        for (const RayHit &hit : collector.hits) {
            found.insert(hit.model->GetName().c_str());
            EXPECT_EQ(hit.submesh, row.options.precise ? FakeModel::kHitSubmesh : 0xFFFFFFFF);
            EXPECT_EQ(hit.triangle, row.options.precise ? FakeModel::kHitTriangle : 0xFFFFFFFF);
        }
        EXPECT_EQ(TakeFound(), row.hit);
    }
    EXPECT_TRUE(log.Has("the group name none is not exist"));
    // The distance is a fraction of the ray: near is centred on z = 41 and is hit at z = 40, which
    // gives 40 / 100 = 0.4.
    EXPECT_FLOAT_EQ(scene->PickModel(ray, {}).distance, 0.4f);

    Vector3 point;
    EXPECT_EQ(scene->PickModelByCamera({}, point, {}).model, nullptr);
    EXPECT_TRUE(log.Has("Pick model when no camera created!"));
}

TEST_F(QueryTest, CastsFindObjectsAndInstances) {
    ObjectQuery collect([&](ISpaceObject &object, int instance) {
        found.insert(object.GetName().c_str() + (instance < 0 ? "" : std::to_string(instance)));
    });
    auto *forest = new FakeModel("forest");
    for (float x : {0.f, 50.f, 13.f, 14.f}) forest->instances.emplace_back().MakeTranslation(x, 0, 20);
    forest->instances[2].m[0][0] = -4; // mirrored, and so large that it touches the box
    // The node is far from the box, yet forest0 is expected inside it, so the instance matrices
    // count as world transforms and are not relative to the node.
    Place(*scene, forest, {900, 0, 0});
    IObjectGroup &group = *scene->GetObjectGroup("some", true);
    group.AddObject(forest);
    group.AddObject(&Place(*scene, new Probe("probe"), {0, 0, 20}));
    Add("hidden", {0, 0, 20}, "some").SetVisible(false);
    Add("outside", {0, 0, -20}, "some");
    // The centre lies 4 above the top of the box, but a scale of 5 reaches down to y = 9. The
    // negative sign must not turn the bounds inside out.
    Add("mirrored", {0, 14, 20}).GetSpaceNode()->SetScale({-5, -5, -5});

    const AABB box = CubeAround({0, 0, 20}, 10);
    scene->AABBCast(box, collect);
    EXPECT_EQ(TakeFound(), "forest0 forest2 mirrored probe");
    // A cast by group also reports hidden members, but leaves out the probe, which is no model.
    // For an unknown group it finds nothing and, unlike the ray query, logs nothing.
    scene->AABBCast(box, collect, "some");
    EXPECT_EQ(TakeFound(), "forest0 forest2 hidden");
    scene->AABBCast(box, collect, "none");
    EXPECT_EQ(TakeFound(), "");
    EXPECT_TRUE(log.Lines().empty());
    ISpaceObject *objects[3];
    EXPECT_EQ(scene->QueryBoxObjects(box.min, box.max, objects), 3);

    const ViewFrustum &frustum = AddCamera().GetFrustum();
    scene->FrustumCast(frustum, collect);
    EXPECT_EQ(TakeFound(), "forest0 forest2 forest3 mirrored probe");
    forest->SetVisible(false);
    scene->FrustumCast(frustum, collect);
    EXPECT_EQ(TakeFound(), "mirrored probe");
}

TEST_F(QueryTest, ObjectsWithoutBoundsAreAlwaysVisible) {
    auto *sun = new Probe("sun");
    Place(*scene, sun, {2e6f, 0, -3e5f});
    sun->GetSpaceNode()->SetBounding({.valid = 0}, BoundsSpace::Local);
    // Has bounds at the same place and is not found, so sun passes because its bounds are missing
    // and not because of its position.
    Add("near", {2e6f, 0, -3e5f});
    ObjectQuery collect([&](ISpaceObject &object, int) { found.insert(object.GetName().c_str()); });
    scene->FrustumCast(AddCamera().GetFrustum(), collect);
    EXPECT_EQ(TakeFound(), "sun");
}

TEST_F(QueryTest, ReturnsBounds) {
    Add("added", {5, 5, 5});
    Vector3 max = {1, 1, 1}, min = max;
    EXPECT_TRUE(scene->GetBounding(max, min));
    EXPECT_EQ(std::pair(max, min), std::pair(Vector3{}, Vector3{}));

    ISpaceNode &root = *scene->GetRootNode(), *layer = new SceneNode;
    layer->SetBounding(CubeAround({10, 0, 0}, 2), BoundsSpace::Local);
    root.AddChild(layer, false);
    // This call is refused because the node has joined the scene. The cube from x = 8 to 12 stays,
    // and together with the Preload cube from -1 to 1 the scene spans -1 to 12.
    layer->SetBounding(CubeAround({}, 99), BoundsSpace::Local);
    EXPECT_TRUE(log.Has("Can't change aabb of scene node!"));
    root.FindChild("Preload")->SetBounding(CubeAround({}, 1), BoundsSpace::Local);
    scene->GetSize(max, min);
    EXPECT_EQ(std::pair(max, min), std::pair(Vector3{12, 2, 2}, Vector3{-1, -2, -2}));
    layer->SetPosition({20, 0, 0});
    scene->GetBounding(max, min);
    EXPECT_EQ(std::pair(max, min), std::pair(Vector3{32, 2, 2}, Vector3{-1, -2, -2}));
}

class FadingTest : public QueryTest {
protected:
    FadingTest() { AddCamera(); }
    // Fades objects within 4.5 degrees of the line of sight, up to a distance of 70.
    void Hide(const HideOptions &options) {
        scene->HideModes({0, 0, 100}, options);
        scene->Render();
    }
    void Pass(int frames, double milliseconds) {
        while (frames-- > 0) {
            clock.now += milliseconds;
            scene->Render();
        }
    }
    // Returns the opacity from 0 to 255.
    static long Left(const FakeModel &model) { return std::lround(model.GetOpacity() * 255); }
};

TEST_F(FadingTest, ObjectsInTheWayFadeAndReturn) {
    FakeModel &wall = Add("wall", {0, 0, 30}, "autohide");
    // Each of these breaks one condition: beside is about 18 degrees off the line, beyond is
    // farther away than 70, and the group autohider is neither autohide nor a name starting with
    // autohide_.
    const FakeModel *const spared[] = {&Add("beside", {10, 0, 30}, "autohide"), &Add("beyond", {0, 0, 80}, "autohide"),
                                       &Add("other", {0, 0, 30}, "autohider")};
    Hide({.minAlpha = 100});
    // A frame of 20 ms takes off 10 of 255. Twenty more would lead to 45, so the next check shows
    // the stop at minAlpha.
    Pass(1, 20);
    EXPECT_EQ(Left(wall), 245);
    Pass(20, 20);
    EXPECT_EQ(Left(wall), 100);
    for (const FakeModel *model : spared) EXPECT_EQ(Left(*model), 255);

    Hide({.minAlpha = 0});
    Pass(10, 20);
    EXPECT_FALSE(wall.IsVisible());
    // Takes the wall out of the line of sight. It returns at the same pace: 2 frames give 20, and
    // 24 more would give 260 but stop at 255.
    scene->TranslateAll({50, 0, 0});
    Pass(2, 20);
    EXPECT_EQ(Left(wall), 20);
    Pass(24, 20);
    EXPECT_EQ(Left(wall), 255);
}

TEST_F(FadingTest, FadesAtAnyFrameRate) {
    FakeModel &wall = Add("wall", {0, 0, 30}, "autohide");
    Hide({.speed = 0.125f, .restore = false});
    // Each frame takes off 10 / 160 = 0.0625, so a fade that rounded to whole steps in every frame
    // would stand still.
    Pass(160, 1);
    EXPECT_EQ(Left(wall), 245);
    wall.GetSpaceNode()->SetPosition({50, 0, 30});
    Pass(10, 1000);
    EXPECT_EQ(Left(wall), 245);
}

TEST_F(FadingTest, LeavingTheSceneOrGroupEndsTheFade) {
    FakeModel &wall = Add("wall", {0, 0, 30}, "autohide");
    const auto fade = [&] {
        Hide({.minAlpha = 100});
        Pass(20, 20);
        EXPECT_EQ(Left(wall), 100);
    };
    fade();
    scene->RemoveObject(&wall);
    scene->AddObject(&wall);
    // No frame is drawn between the removal and this check, so the opacity must be reset at once
    // and not by a fade.
    EXPECT_EQ(Left(wall), 255);
    IObjectGroup &group = *scene->GetObjectGroup("autohide", false);
    group.AddObject(&wall);
    fade();
    group.RemoveObject(&wall);
    EXPECT_EQ(Left(wall), 255);
}

TEST_F(FadingTest, FadesGroupsTogether) {
    // Neither model is in the way, but the box around both is.
    FakeModel &left = Add("left", {-10, 0, 30}, "autohide_house"), &right = Add("right", {10, 0, 30}, "autohide_house");
    scene->GetObjectGroup("autohide_empty", true);
    Hide({.minAlpha = 0});
    Pass(1, 100);
    EXPECT_EQ(Left(right), 205);
    Pass(5, 100);
    EXPECT_FALSE(left.IsVisible() || right.IsVisible());
    left.GetSpaceNode()->SetPosition({12, 0, 30});
    Pass(1, 100);
    EXPECT_EQ(Left(right), 50);
    Pass(5, 100);
    EXPECT_EQ(Left(right), 255);
}

// For example, if a file is loaded twice.
TEST_F(FadingTest, FadesEachLayerOfAGroupSeparately) {
    FakeModel &near = Add("near", {0, 0, 30}, "autohide_house"), &far = Add("far", {0, 0, 80}, "autohide_house");
    auto *layer = new SceneNode;
    scene->GetRootNode()->AddChild(layer, false);
    // Moves far to a second layer but back into the same group. One box around both would fade far
    // along with near, while far alone is beyond the reach of 70.
    scene->RemoveObject(&far);
    layer->AddChild(far.GetSpaceNode(), false);
    scene->GetObjectGroup("autohide_house", false)->AddObject(&far);
    Hide({.minAlpha = 100});
    Pass(20, 20);
    EXPECT_EQ(std::pair(Left(near), Left(far)), std::pair(100l, 255l));

    scene->SetActiveCamera(nullptr);
    Hide({});
    EXPECT_TRUE(log.Has("Scene::HideModes() failed, active camera not found!"));
}

} // namespace
} // namespace kivo::world
