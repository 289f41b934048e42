#pragma once

#include "engine/collision/ColSystem.h"
#include "engine/collision/IColMesh.h"
#include "engine/collision/IColObject.h"
#include "engine/collision/IColSurface.h"
#include "engine/collision/ISceneCol.h"
#include "engine/common/memory/Held.h"

#include <cmath>
#include <numbers>
#include <random>

namespace kivo::tests {

// Drops bodies of 0.1 to 1 m on a ground of 200 x 200 m, and counts what went wrong by the time when all should rest.
class Falls {
public:
    using Vector3 = math3d::Vector3;

    enum class Kind { Cube, Crate, Book, Plank, Barrel, Capsule, Ball };
    enum class Ground { Quad, Cells, Hills, Terrain, Box }; // the first three are meshes; Terrain repeats Hills
    enum class Motion { Flat, Tumbling, Thrown };

    struct Count {
        int bodies = 0, below = 0, moving = 0;
        int aside = 0; // fell flat on flat ground, but moved sideways, tilted, or hover above it
    };

    static constexpr int kSide = 10; // kSide * kSide bodies fall at once

    static Count Drop(Kind kind, Ground ground, Motion motion, float frameRate, unsigned seed) {
        std::mt19937 random(seed);
        const auto between = [&](float a, float b) { return std::uniform_real_distribution<float>(a, b)(random); };
        const common::Held<collision::ISceneCol> scene(collision::GetColSystem().CreateSceneCol());
        AddGround(*scene, ground);

        std::vector<Body> bodies;
        for (int i = 0; i < kSide * kSide; ++i) {
            Body &body = bodies.emplace_back(Make(kind, between));
            body.start = {float(i % kSide) * 3 - 15 + between(0, 1), 0, float(i / kSide) * 3 - 15 + between(0, 1)};
            body.start.y = GetHeight(ground, body.start.x, body.start.z) + between(1, 5);
            math3d::Matrix3 turn;
            if (motion == Motion::Flat)
                turn = kind == Kind::Capsule ? kLying : math3d::Matrix3{{{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}};
            else
                turn.MakeAxisAngle(Vector3{between(-1, 1), between(-1, 1), between(-1, 1)}.Normalized(), between(0, 6));
            body.object->SetMass(10);
            body.object->SetPosition(body.start);
            body.object->SetRotation(turn);
            scene->AddColObject(body.object.get());
            if (motion == Motion::Flat) continue;
            const float spin = motion == Motion::Thrown ? 9 : 5;
            body.object->SetAngularVelocity({between(-spin, spin), between(-spin, spin), between(-spin, spin)});
            if (motion != Motion::Thrown) continue;
            const Vector3 direction = {between(-1, 1), between(-1, 0.3f), between(-1, 1)};
            body.object->SetLinearVelocity(direction.Normalized() * between(2, 8));
        }

        const auto run = [&](float seconds) {
            for (int frame = 0; frame < int(seconds * frameRate); ++frame) scene->Update(1 / frameRate);
        };
        run(!IsRound(kind) ? 10 : IsHilly(ground) ? 45 : 20);
        for (Body &body : bodies) body.late = body.object->GetPosition();
        run(1);
        Count count;
        for (const Body &body : bodies) {
            const Vector3 end = body.object->GetPosition();
            const float height = end.y - GetHeight(ground, end.x, end.z);
            ++count.bodies;
            count.below += height < 0;
            count.moving += height >= 0 && (end - body.late).Length() > 0.001f;
            if (motion != Motion::Flat || IsHilly(ground)) continue;
            count.aside += std::hypot(end.x - body.start.x, end.z - body.start.z) > 0.02f ||
                           std::abs(height - body.height) > 0.01f;
        }
        return count;
    }

private:
    static constexpr math3d::Matrix3 kLying = {{{1, 0, 0}, {0, 0, 1}, {0, -1, 0}}};
    static constexpr float kHalf = 100;

    struct Body {
        common::Held<collision::IColObject> object;
        float height; // of the center above the ground, when the body lies flat
        Vector3 start{}, late{};
    };

    static bool IsRound(Kind kind) { return kind >= Kind::Barrel; }
    static bool IsHilly(Ground ground) { return ground == Ground::Hills || ground == Ground::Terrain; }
    static float GetCorner(Ground ground, float x, float z) {
        return IsHilly(ground) ? 1.2f * std::sin(x / 9) + std::cos(z / 7) : 0;
    }
    // Returns the height of the ground. Its triangles form cells of 1 m.
    static float GetHeight(Ground ground, float x, float z) {
        const float left = std::floor(x), near = std::floor(z), u = x - left, v = z - near;
        const float corner = GetCorner(ground, left, near), across = GetCorner(ground, left + 1, near + 1);
        if (v > u) {
            const float beyond = GetCorner(ground, left, near + 1);
            return corner + (beyond - corner) * v + (across - beyond) * u;
        }
        const float beside = GetCorner(ground, left + 1, near);
        return corner + (beside - corner) * u + (across - beside) * v;
    }

    static Body Make(Kind kind, auto between) {
        collision::ColSystem &system = collision::GetColSystem();
        const auto box = [&](const Vector3 &half) { return Body(Own(system.CreateBox(half)), half.y); };
        const float size = between(0.05f, 0.5f), other = between(0.05f, 0.5f), third = between(0.05f, 0.5f);
        switch (kind) {
        case Kind::Cube:
            return box({size, size, size});
        case Kind::Crate:
            return box({size, other, third});
        case Kind::Book:
            return box({between(0.05f, 0.15f), between(0.01f, 0.03f), between(0.08f, 0.2f)});
        case Kind::Plank:
            return box({size, between(0.01f, 0.03f), between(0.05f, 0.1f)});
        case Kind::Barrel:
            return {Own(system.CreateCylinder(size, between(0.4f, 1) * size)), size};
        case Kind::Capsule:
            return {Own(system.CreateCapsule(size / 2, other)), size / 2};
        default:
            return {Own(system.CreateSphere(size)), size};
        }
    }
    static common::Held<collision::IColObject> Own(collision::IColObject *made) {
        return common::Held<collision::IColObject>(made);
    }

    template <class Visit>
    static void ForEachTriangle(Ground ground, const Vector3 &min, const Vector3 &max, Visit visit) {
        const float size = ground == Ground::Quad ? 2 * kHalf : 1;
        const auto cell = [&](float place) {
            return std::clamp(std::floor(place / size) * size, -kHalf, kHalf - size);
        };
        for (float x = cell(min.x); x <= cell(max.x); x += size)
            for (float z = cell(min.z); z <= cell(max.z); z += size) {
                const auto corner = [&](float i, float j) {
                    return Vector3{x + i * size, GetCorner(ground, x + i * size, z + j * size), z + j * size};
                };
                visit({corner(0, 0), corner(0, 1), corner(1, 1)});
                visit({corner(0, 0), corner(1, 1), corner(1, 0)});
            }
    }

    struct Terrain final : collision::IColSurface {
        AABB GetBounds() const override {
            AABB bounds;
            bounds.SetMinMax({-kHalf, -3, -kHalf}, {kHalf, 3, kHalf});
            return bounds;
        }
        void Visit(const Sweep &sweep, IVisitor &visitor) const override {
            const Vector3 from = sweep.path.start, to = from + sweep.path.vector;
            const Vector3 min = {std::min(from.x, to.x), 0, std::min(from.z, to.z)};
            const Vector3 max = {std::max(from.x, to.x), 0, std::max(from.z, to.z)};
            ForEachTriangle(Ground::Terrain, min + sweep.low, max + sweep.high,
                            [&](const Vector3(&corners)[3]) { visitor.OnTriangle(0, corners); });
        }
    };

    static void AddGround(collision::ISceneCol &scene, Ground ground) {
        collision::ColSystem &system = collision::GetColSystem();
        if (ground == Ground::Box) {
            const auto box = Own(system.CreateBox({kHalf, 1, kHalf}));
            box->SetPosition({0, -1, 0});
            scene.AddColObject(box.get());
        } else if (ground == Ground::Terrain) {
            scene.AddColObject(Own(system.CreateSurface(std::make_shared<Terrain>())).get());
        } else {
            collision::IColMesh &mesh = *system.CreateColMesh();
            const auto object = Own(mesh.GetColObject());
            std::vector<Vector3> vertices;
            std::vector<uint16_t> indices = {0, 1, 2};
            ForEachTriangle(ground, {-kHalf, 0, -kHalf}, {kHalf, 0, kHalf}, [&](const Vector3(&corners)[3]) {
                mesh.AddTriangles({std::span(corners), indices, {}});
            });
            mesh.Finalize();
            scene.AddColObject(object.get());
        }
    }
};

} // namespace kivo::tests
