#include "engine/collision/contacts/PairManifolds.h"

#include <BulletCollision/BroadphaseCollision/btDispatcher.h>

#include <algorithm>
#include <utility>

namespace kivo::collision {

PairManifolds::PairManifolds(btDispatcher &dispatcher, const btCollisionObject &body, const btCollisionObject &mesh)
    : dispatcher_(dispatcher) {
    sides_[0] = dispatcher.getNewManifold(&body, &mesh);
}

PairManifolds::~PairManifolds() {
    ForEach([&](btPersistentManifold &contacts) { dispatcher_.releaseManifold(&contacts); });
}

btPersistentManifold &PairManifolds::GetAny() const {
    return **std::ranges::find_if(sides_, [](const btPersistentManifold *contacts) { return contacts != nullptr; });
}

btPersistentManifold &PairManifolds::On(const btVector3 &normal, Part part) {
    const int axis = normal.absolute().maxAxis();
    btPersistentManifold *&side =
        sides_[size_t(2 * axis + (normal[axis] < 0)) + (part == Part::Bumps ? kDirections : 0)];
    if (side) return *side;
    const auto isFree = [](const btPersistentManifold *contacts) {
        return contacts && contacts->getNumContacts() == 0;
    };
    if (const auto free = std::ranges::find_if(sides_, isFree); free != sides_.end())
        side = std::exchange(*free, nullptr);
    else
        side = dispatcher_.getNewManifold(GetAny().getBody0(), GetAny().getBody1());
    return *side;
}

} // namespace kivo::collision
