#pragma once

#include <BulletCollision/NarrowPhaseCollision/btPersistentManifold.h>

#include <array>

class btDispatcher;

namespace kivo::collision {

// The contact manifolds of one body and one mesh. A Bullet manifold holds only four points, so contacts with a wall
// would replace those with the floor, and contacts with the floor those with a bump. So there is a manifold for each
// direction and part. Code that reads the dispatcher's manifolds may find the same pair several times. Hot path.
class PairManifolds {
public:
    enum class Part { Corners, Bumps }; // corners of the body, or bumps of the mesh under one of its faces

    PairManifolds(btDispatcher &dispatcher, const btCollisionObject &body, const btCollisionObject &mesh);
    ~PairManifolds();
    PairManifolds(const PairManifolds &) = delete;
    PairManifolds &operator=(const PairManifolds &) = delete;

    // `normal` is in world space.
    btPersistentManifold &On(const btVector3 &normal, Part part);
    btPersistentManifold &GetAny() const;
    void ForEach(auto visit) const {
        for (btPersistentManifold *contacts : sides_)
            if (contacts) visit(*contacts);
    }

private:
    static constexpr size_t kDirections = 6; // main directions of a normal: +x, -x, +y, -y, +z, -z

    btDispatcher &dispatcher_;
    std::array<btPersistentManifold *, 2 *kDirections> sides_ = {}; // at least one is not null
};

} // namespace kivo::collision
