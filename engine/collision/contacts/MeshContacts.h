#pragma once

#include <BulletCollision/CollisionDispatch/btCollisionCreateFunc.h>

class btCollisionDispatcher;

namespace kivo::collision {

// Where bodies touch triangles, for a world's dispatcher. Bullet finds one point in a substep, so what falls flat is
// thrown aside and never lies still, and what slides stumbles over the seams. Here it is the whole face, edge or corner
// that comes down on a triangle. Boxes are such ground, too, for whatever stands or lies on them with a round side.
class MeshContacts {
public:
    explicit MeshContacts(btCollisionDispatcher &dispatcher);

private:
    struct Maker final : btCollisionAlgorithmCreateFunc {
        explicit Maker(bool isMeshFirst) { m_swapped = isMeshFirst; }
        btCollisionAlgorithm *CreateCollisionAlgorithm(btCollisionAlgorithmConstructionInfo &info,
                                                       const btCollisionObjectWrapper *a,
                                                       const btCollisionObjectWrapper *b) override;
    };
    Maker bodyFirst_{false}, meshFirst_{true};
};

} // namespace kivo::collision
