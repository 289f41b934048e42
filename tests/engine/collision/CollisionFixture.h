#pragma once

#include "engine/collision/ColSystem.h"
#include "engine/collision/objects/ColMesh.h"
#include "engine/collision/scene/SceneCol.h"
#include "engine/common/memory/Held.h"
#include "tests/support/CapturedLog.h"
#include "tests/support/Shapes.h"
#include "tests/support/VectorMatchers.h"

namespace kivo::collision {

using common::Held;
using tests::IsNear;
using tests::Shape;

// A horizontal square at height 0 that faces up.
inline Shape Floor(float half, uint32_t color = 0, int divisions = 1) {
    return Shape::Quad({}, {half, 0, 0}, {0, 0, half}, divisions).Colored(color);
}

// A collision scene without a world. The margin is small. At the end of a test, no collision object may be left.
class CollisionTest : public testing::Test {
protected:
    using Filter = ISceneCol::Filter;
    using FilterType = ISceneCol::FilterType;

    CollisionTest() { system.SetDefaultMargin(0.04f); }
    ~CollisionTest() override {
        scene.reset();
        system.Prerelease();
        system.SetDefaultMargin(1);
        system.SetDefaultGroupAndFilter(0, 0, 0);
        system.SetRemoveTriangleColor(0);
        EXPECT_EQ(ColObject::GetLiveCount(), 0);
    }

    // The scene owns the object.
    IColObject &Add(IColObject *object, const Vector3 &position, float mass = 0) {
        object->SetPosition(position);
        object->SetMass(mass);
        EXPECT_TRUE(scene->AddColObject(object));
        object->Release();
        return *object;
    }
    IColObject &AddBox(const Vector3 &position, float mass = 0) {
        return Add(system.CreateBox({1, 1, 1}), position, mass);
    }
    IColObject &AddMesh(const Shape &shape, const Vector3 &position = {}) {
        std::vector<Vector3> vertices;
        std::vector<uint32_t> colors;
        for (const tests::ShapeVertex &vertex : shape.vertices) {
            vertices.push_back(vertex.position);
            colors.push_back(vertex.color);
        }
        IColMesh &mesh = *system.CreateColMesh();
        EXPECT_TRUE(mesh.AddTriangles({vertices, shape.indices, colors}));
        mesh.Finalize();
        return Add(mesh.GetColObject(), position);
    }

    // Casts a ray from height 100 to -100.
    const IColResult &CastDown(float x, float z, const Filter &filter = {}) {
        return *scene->HitByRay({x, 100, z}, {x, -100, z}, filter);
    }
    static std::vector<IColObject *> ObjectsOf(const IColResult *result) {
        std::vector<IColObject *> objects;
        while (IColObject *object = result->GetObject(unsigned(objects.size()))) objects.push_back(object);
        return objects;
    }
    static Vector3 VelocityOf(IColObject &object) {
        return ToWorld(static_cast<ColObject &>(object).getLinearVelocity());
    }

    tests::CapturedLog log;
    ColSystem &system = GetColSystem();
    Held<ISceneCol> scene{system.CreateSceneCol()};
};

} // namespace kivo::collision
