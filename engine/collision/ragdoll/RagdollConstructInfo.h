#pragma once

#include "engine/collision/IRagdoll.h"
#include "engine/math3d/Matrix.h"

#include <memory>
#include <string>
#include <vector>

namespace kivo::collision {

// docs/collision.md explains the entries. All numbers are within the limits. Types, sizes, and indices are only checked
// when a ragdoll is created.
struct BodyRecord {
    std::string boneName, type, sound;
    math3d::Vector3 size, scale;
    float mass; // 0: static
    float friction, restitution;
    math3d::Vector2 damping; // linear, angular
    math3d::Matrix3 rotation;
    math3d::Vector3 position;
};

struct ConstraintRecord {
    struct End {
        int32_t body;
        math3d::Matrix3 rotation;
        math3d::Vector3 position;
    };

    std::string type;
    End a, b;
    math3d::Vector3 limit;
};

// The names of the sounds in a description: the ragdoll's own, and one for each body.
struct SoundNames {
    static SoundNames Read(const utils::XmlDoc &element);

    std::string active;
    std::vector<std::string> bodies;
};

struct RagdollConstructInfo final : IRagdollConstructInfo {
    // Logs an error and returns null if there are no bodies, or if a number cannot be simulated.
    static std::unique_ptr<RagdollConstructInfo> Read(const utils::XmlDoc &element);

    void Release() override { delete this; }
    void ReloadSounds(const utils::XmlDoc &element) override;

    std::vector<BodyRecord> bodies;
    std::vector<ConstraintRecord> constraints;
    std::string activeSound;
};

} // namespace kivo::collision
