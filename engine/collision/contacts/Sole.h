#pragma once

#include <LinearMath/btVector3.h>

#include <boost/container/static_vector.hpp>

class btConvexShape;

namespace kivo::collision {

using Polygon = boost::container::static_vector<btVector3, 8>; // or a line, or a point

// What of a shape comes down first, in its own space: the corners of a face, the ends of an edge, or one point. What is
// round has corners where it would stand. The direction has the length 1. Hot.
Polygon FindSole(const btConvexShape &shape, const btVector3 &down);

// What of it lies on the inner side of an edge, or beyond it by no more than the tolerance. Each edge adds a corner at
// most. Hot.
Polygon Clip(const Polygon &polygon, const btVector3 &edge, const btVector3 &inwards, btScalar tolerance);

} // namespace kivo::collision
