/*
 * Runs short simulations, each in a scene of its own, and reports how the bodies fared. Each
 * public function creates a PhysicsScenes, adds floors without mass and things with mass through
 * Add, and steps the scene with a fixed frame time. ThrowInRoom and Lift end in Watch, which
 * counts the bodies, while Slide measures a distance. All random values come from one generator,
 * so the order of draws matters as much as the seed: an additional draw shifts all values after
 * it.
 */
#pragma once

#include "engine/collision/ColSystem.h"
#include "engine/collision/IColMesh.h"
#include "engine/collision/IColObject.h"
#include "engine/collision/ISceneCol.h"
#include "engine/common/memory/Held.h"
#include "tests/support/Shapes.h"

#include <random>

namespace kivo::tests {

// Checks that bodies stay where they should: in a room that is one mesh, on a lift, and on a floor of separate slabs.
class PhysicsScenes {
public:
    using Vector3 = math3d::Vector3;

    // The order matters: ThrowInRoom takes the first three by number and needs the thin ones
    // there, and Lift goes through all five.
    enum class Thing { Book, Plank, Pole, Crate, Barrel }; // Book, Plank, and Pole are thin
    enum class Floor { Whole, Mesh, Meshes, Boxes }; // one quad; or slabs, as one mesh, as many meshes, or as boxes

    // `lost` and `moving` exclude each other, so bodies - lost - moving are at rest where they
    // belong.
    struct Count {
        int bodies = 0, lost = 0, moving = 0;
    };

    // Throws books, planks, and poles about in a room of 4 x 4 m, and counts them after 12 seconds.
    static Count ThrowInRoom(float frameRate, unsigned seed) {
        PhysicsScenes room(seed);
        const float half = 2, height = 6;
        Shape walls = Shape::Quad({}, {half, 0, 0}, {0, 0, half});
        // The cross product is the wall's horizontal half side: {0, 0, -2} for out = {1, 0, 0}. It
        // turns with `out`, so that the third argument crossed with the second points into the
        // room, just as it points up for the floor.
        for (const Vector3 out : {Vector3{1, 0, 0}, {-1, 0, 0}, {0, 0, 1}, {0, 0, -1}})
            walls.Add(Shape::Quad(out * half + Vector3{0, height / 2, 0}, Vector3{0, half, 0}.Cross(out),
                                  {0, height / 2, 0}));
        room.Add(MakeMesh(walls), {});
        for (int i = 0; i < 27; ++i) {
            // A grid of 3 x 3 x 3, with one kind of thing for each x. Body 14 has column 2, layer
            // 1 and depth 1, so it starts at {1.1, 1.5, 0}.
            const Vector3 position = {float(i % 3) * 1.1f - 1.1f, 0.8f + float(i / 9) * 0.7f,
                                      float(i / 3 % 3) * 1.1f - 1.1f};
            collision::IColObject &thing = room.Add(room.Make(Thing(i % 3)), position, 5);
            math3d::Matrix3 turn;
            turn.MakeAxisAngle(room.Draw(1).Normalized(), room.Draw(3).x);
            thing.SetRotation(turn);
            thing.SetLinearVelocity(room.Draw(6));
            thing.SetAngularVelocity(room.Draw(9));
        }
        // The room has no ceiling, so there is no upper limit for y.
        const auto isInside = [&](const Vector3 &position) {
            return position.y > 0 && std::max(std::abs(position.x), std::abs(position.z)) < half;
        };
        // Watch adds one second of its own to the 11.
        return room.Watch(11, frameRate, isInside);
    }

    // Puts things on a mesh that a script moves up or down for three seconds, and counts them afterwards.
    static Count Lift(float speed, float frameRate, unsigned seed) {
        PhysicsScenes shaft(seed);
        collision::IColObject &lift = shaft.Add(MakeMesh(Shape::Quad({}, {3, 0, 0}, {0, 0, 3})), {});
        lift.SetFlags(collision::ColFlag::kKinematic);
        for (int i = 0; i < 25; ++i)
            shaft.Add(shaft.Make(Thing(i % 5)), {float(i % 5) * 1.1f - 2.2f, 0.7f, float(i / 5) * 1.1f - 2.2f}, 5);
        // The things come to rest first, so that the ride starts with contact.
        shaft.Run(3, frameRate);
        for (int frame = 0; frame < int(3 * frameRate); ++frame) {
            // The script sets the position before each step. At a speed of 2 and 60 frames per
            // second, that is 1/30 m per frame and 6 m in all.
            lift.SetPosition(lift.GetPosition() + Vector3{0, speed / frameRate, 0});
            shaft.scene_->Update(1 / frameRate);
        }
        // `lift` is captured by reference, so the bodies are compared with its height after the
        // ride.
        return shaft.Watch(2, frameRate, [&](const Vector3 &position) { return position.y > lift.GetPosition().y; });
    }

    // Returns how far a thing slides that starts with 8 m/s. The slabs form three rows, each 2 m wide; the center of
    // the middle row is at `side` = 0.
    static float Slide(Thing thing, Floor floor, unsigned seed, float side = 0) {
        PhysicsScenes pavement(seed);
        const Vector3 half = {0.5f, 0.25f, 1};
        Shape paving = Shape::Quad({20, 0, 0}, {40, 0, 0}, {0, 0, 4});
        if (floor != Floor::Whole) paving = {};
        for (int i = 0; i < 60 && floor != Floor::Whole; ++i) {
            // The slabs touch each other and their tops are at y = 0. Slab 7 is at x = 2, z = 0.
            // Together they reach from x = -0.5 to 19.5 and from z = -3 to 3.
            const Vector3 position = {float(i / 3), -half.y, float(i % 3 * 2 - 2)};
            if (floor == Floor::Mesh) paving.Add(Shape::Box(half).Moved(position));
            if (floor == Floor::Meshes) pavement.Add(MakeMesh(Shape::Box(half)), position);
            if (floor == Floor::Boxes) pavement.Add(Own(collision::GetColSystem().CreateBox(half)), position);
        }
        // Stays empty for Meshes and Boxes, whose slabs are already in the scene.
        if (!paving.indices.empty()) pavement.Add(MakeMesh(paving), {});
        Body made = pavement.Make(thing);
        math3d::Matrix3 turn; // a pole slides lengthwise
        if (thing == Thing::Pole)
            turn.MakeRotationZ(std::numbers::pi_v<float> / 2);
        else
            turn.MakeRotationY(pavement.Draw(3).x);
        made->SetRotation(turn);
        collision::IColObject &slider = pavement.Add(std::move(made), {0, 0.4f, side + pavement.Draw(0.5f).z}, 10);
        // The thing drops from 0.4 m and settles first, so the fall does not count towards the
        // distance.
        pavement.Run(1, 60);
        const float start = slider.GetPosition().x;
        slider.SetLinearVelocity({8, 0, 0});
        pavement.Run(4, 60);
        return slider.GetPosition().x - start;
    }

private:
    using Body = common::Held<collision::IColObject>;

    explicit PhysicsScenes(unsigned seed) : random_(seed), scene_(collision::GetColSystem().CreateSceneCol()) {}

    static Body Own(collision::IColObject *made) { return Body(made); }
    static Body MakeMesh(const Shape &shape) {
        collision::IColMesh &mesh = *collision::GetColSystem().CreateColMesh();
        std::vector<Vector3> corners;
        for (const ShapeVertex &vertex : shape.vertices) corners.push_back(vertex.position);
        mesh.AddTriangles({corners, shape.indices});
        mesh.Finalize();
        return Own(mesh.GetColObject());
    }
    Body Make(Thing thing) {
        collision::ColSystem &system = collision::GetColSystem();
        // Both are drawn for every kind, so Make uses up two numbers whatever it builds. The thin
        // sizes are half extents: a book is at most 0.06 m thick, while at 6 m/s and 60 frames per
        // second it travels 0.1 m per frame.
        const float size = Between(0.15f, 0.3f), thickness = Between(0.01f, 0.03f);
        switch (thing) {
        case Thing::Book:
            return Own(system.CreateBox({size / 2, thickness, size * 0.7f}));
        case Thing::Plank:
            return Own(system.CreateBox({size * 1.6f, thickness, size / 3}));
        case Thing::Pole:
            return Own(system.CreateCylinder(size * 2, thickness + 0.005f));
        case Thing::Crate:
            return Own(system.CreateBox({size, size, size}));
        default:
            return Own(system.CreateCylinder(size * 1.2f, size));
        }
    }

    float Between(float least, float most) { return std::uniform_real_distribution<float>(least, most)(random_); }
    // Draws x, y and z in this order, each from -most to most. Callers that need one number still
    // use up three.
    Vector3 Draw(float most) {
        const float x = Between(-most, most), y = Between(-most, most);
        return {x, y, Between(-most, most)};
    }

    collision::IColObject &Add(Body body, const Vector3 &position, float mass = 0) {
        body->SetMass(mass);
        body->SetPosition(position);
        scene_->AddColObject(body.get());
        // Mass 0 marks floors, walls and the lift, which Watch must not count.
        if (mass > 0) things_.push_back(body.get());
        return *body; // the scene owns it
    }
    void Run(float seconds, float frameRate) {
        // The number of frames is cut to a whole number: 0.5 seconds at 25 frames per second are
        // 12 steps.
        for (int frame = 0; frame < int(seconds * frameRate); ++frame) scene_->Update(1 / frameRate);
    }
    Count Watch(float seconds, float frameRate, auto isHeld) {
        Run(seconds, frameRate);
        std::vector<Vector3> before;
        for (const collision::IColObject *thing : things_) before.push_back(thing->GetPosition());
        Run(1, frameRate);
        Count count;
        for (size_t i = 0; i < things_.size(); ++i) {
            const Vector3 position = things_[i]->GetPosition();
            ++count.bodies;
            count.lost += !isHeld(position);
            // Compares the positions at both ends of the last second, so 5 mm of drift counts as
            // moving, but turning on the spot does not. A lost body is left out even if it is
            // still falling.
            count.moving += isHeld(position) && (position - before[i]).Length() > 0.002f;
        }
        return count;
    }

    std::mt19937 random_;
    common::Held<collision::ISceneCol> scene_;
    std::vector<collision::IColObject *> things_; // all that have a mass
};

} // namespace kivo::tests
