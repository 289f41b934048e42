#pragma once

#include <LinearMath/btVector3.h>

#include <boost/container/static_vector.hpp>

class btConvexShape;

namespace kivo::collision {

using Polygon = boost::container::static_vector<btVector3, 8>; // or a line, or a point

// Returns the part of a shape that comes down first: the corners of a face, the ends of an edge, or one point. A round
// face is replaced by the corners on which it would stand. `down` is a unit vector. All are in the shape's own space.
// Hot path.
Polygon FindSupportFeature(const btConvexShape &shape, const btVector3 &down);

// Cuts off what is beyond an edge by more than `tolerance`. `inwards` points to the side that is kept. Adds at most one
// corner. Hot path.
Polygon Clip(const Polygon &polygon, const btVector3 &edge, const btVector3 &inwards, btScalar tolerance);

} // namespace kivo::collision
