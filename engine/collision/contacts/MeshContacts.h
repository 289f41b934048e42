#pragma once

#include <BulletCollision/CollisionDispatch/btCollisionCreateFunc.h>

class btCollisionDispatcher;

namespace kivo::collision {

// Finds the contacts between bodies and triangles, in place of Bullet's own algorithm. Bullet finds one point per
// substep: a body that lands flat is thrown aside and never comes to rest, and a sliding body trips over the edges
// between triangles. This class finds the contacts of the whole face, edge, or corner that comes down on a triangle. It
// also handles capsules and cylinders on boxes.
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
