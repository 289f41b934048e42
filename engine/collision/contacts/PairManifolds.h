#pragma once

#include <BulletCollision/NarrowPhaseCollision/btPersistentManifold.h>

class btDispatcher;

namespace kivo::collision {

// Where one body touches one mesh. Bullet keeps four points in a manifold, so the floor would lose its own to a wall,
// and a heap to the floor around it: each side has a manifold of its own. Whoever reads manifolds may thus find a pair
// more than once. Hot.
class PairManifolds {
public:
    enum class Part { Corners, Bumps }; // of the body, and of the mesh under a face of it

    PairManifolds(btDispatcher &dispatcher, const btCollisionObject &body, const btCollisionObject &mesh);
    ~PairManifolds();
    PairManifolds(const PairManifolds &) = delete;
    PairManifolds &operator=(const PairManifolds &) = delete;

    // The normal is the world's.
    btPersistentManifold &On(const btVector3 &normal, Part part);
    btPersistentManifold &GetAny() const;
    void ForEach(auto visit) const {
        for (btPersistentManifold *contacts : sides_)
            if (contacts) visit(*contacts);
    }

private:
    static constexpr size_t kWays = 6; // in which a normal may point most of all

    btDispatcher &dispatcher_;
    std::array<btPersistentManifold *, 2 *kWays> sides_ = {}; // one at least
};

} // namespace kivo::collision
