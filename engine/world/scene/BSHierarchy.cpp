/*
 * Finds the bounding spheres that a frustum, a box, a segment or a sweep into a frustum meets,
 * four spheres at a time. Test is the common loop: it walks the blocks in order_, refits the boxes
 * of clusters marked stale, skips a cluster if the shape misses its box, and collects the handles
 * of the spheres that the shape meets. Adding, moving and removing only mark a box as stale, so
 * the next query pays for the refit. The Query functions collect all hits before Report visits the
 * first one, so a visitor can change the blocks without disturbing that loop.
 */
#include "engine/world/scene/BSHierarchy.h"

#include "engine/common/log/LogPrint.h"
#include "engine/math3d/AABB.h"
#include "engine/math3d/Line.h"
#include "engine/math3d/ViewFrustum.h"
#include "engine/world/objects/IObjectMgr.h"
#include "engine/world/scene/DrawCache.h"
#include "engine/world/space/GraphOperation.h"
#include "engine/world/space/ISpaceObject.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <limits>

namespace kivo::world {

using math3d::Vector3;

namespace {

using math3d::detail::Float4;
using Mask4 = decltype(Float4() < Float4());

// Comparisons with NaN are false, so a sphere placed here fails the tests and leaves the boxes
// alone.
constexpr float kNowhere = std::numeric_limits<float>::quiet_NaN();
constexpr float kInfinity = std::numeric_limits<float>::infinity();

// The address must be a multiple of 16 bytes. That holds because the arrays of a block are aligned
// to 64 bytes and the callers advance by four floats.
Float4 Load(const float *values) { return *reinterpret_cast<const Float4 *>(values); }
Float4 Spread(float value) { return Float4{} + value; }
// Both return b if a is NaN.
Float4 Smaller(Float4 a, Float4 b) { return a < b ? a : b; }
Float4 Larger(Float4 a, Float4 b) { return a > b ? a : b; }

// Bit i for element i.
uint32_t ToBits(Mask4 mask) {
#ifdef __SSE__
    // Collects the sign bits, which are set where the comparison was true.
    return uint32_t(__builtin_ia32_movmskps(reinterpret_cast<Float4>(mask)));
#else
    // An element of the mask is all ones or all zeros, so each can supply the bit of its own
    // position.
    return uint32_t((mask[0] & 1) | (mask[1] & 2) | (mask[2] & 4) | (mask[3] & 8));
#endif
}

struct Spheres4 {
    Float4 x, y, z, radius;
};

// A shape has two functions: Misses returns true if it misses everything inside a box, and Meets returns which of four
// spheres it intersects. Meets is written so that it returns false for NaN.

class FrustumShape {
public:
    // Stores the planes in two layouts: spread_ for testing four spheres against one plane,
    // sideBySide_ for testing one box against four planes. Plane 5, for example, is element 1 of
    // group 1.
    explicit FrustumShape(const ViewFrustum &frustum) {
        for (int i = 0; i < ViewFrustum::PlaneCount; ++i) {
            const auto [normal, distance] = frustum.GetPlane(ViewFrustum::PlaneIndex(i));
            spread_[i] = {Spread(normal.x), Spread(normal.y), Spread(normal.z), Spread(distance)};
            Planes4 &group = sideBySide_[i / 4];
            group.x[i % 4] = normal.x, group.y[i % 4] = normal.y, group.z[i % 4] = normal.z;
            group.distance[i % 4] = distance;
        }
    }

    bool Misses(const Vector3 &low, const Vector3 &high) const {
        // Tests the corner that is farthest along each normal.
        const auto isBehind = [&](const Planes4 &p) {
            // The larger product on each axis adds up to the greatest projection of the box on the
            // normal. If even that is below the distance, the whole box is behind this plane. A
            // box outside near an edge may be behind no single plane; it passes, and its spheres
            // are then tested.
            return Larger(p.x * low.x, p.x * high.x) + Larger(p.y * low.y, p.y * high.y) +
                       Larger(p.z * low.z, p.z * high.z) <
                   p.distance;
        };
        return ToBits(isBehind(sideBySide_[0]) | isBehind(sideBySide_[1]));
    }

    // Accepts a sphere if the smallest of its six signed distances is at least -radius. With
    // radius 2, a center 1.5 behind a plane still counts, and one 2.5 behind does not.
    Mask4 Meets(const Spheres4 &s) const {
        const auto along = [&](int i) { return spread_[i].x * s.x + spread_[i].y * s.y + spread_[i].z * s.z; };
        const auto distanceTo = [&](int i) { return along(i) - spread_[i].distance; };
        using enum ViewFrustum::PlaneIndex;
        const Float4 sides =
            Smaller(Smaller(distanceTo(Left), distanceTo(Right)), Smaller(distanceTo(Top), distanceTo(Bottom)));
        // The normals of the near and the far plane are opposite.
        const Float4 depth = along(Near);
        // Reuses `depth` with its sign turned for the far plane, which saves a dot product.
        const Float4 ends = Smaller(depth - spread_[Near].distance, -spread_[Far].distance - depth);
        return Smaller(sides, ends) >= -s.radius;
    }

private:
    struct Planes4 {
        Float4 x, y, z, distance;
    };

    Planes4 spread_[ViewFrustum::PlaneCount]; // each value four times
    Planes4 sideBySide_[2] = {};              // the two unused planes have nothing behind them
};

struct BoxShape {
    Vector3 min, max;

    bool Misses(const Vector3 &low, const Vector3 &high) const {
        // Strict comparisons keep a box that only touches, in line with >= and <= in Meets.
        return min.x > high.x || min.y > high.y || min.z > high.z || low.x > max.x || low.y > max.y || low.z > max.z;
    }
    Mask4 Meets(const Spheres4 &s) const {
        const auto overlaps = [&](Float4 center, float from, float to) {
            return (center + s.radius >= from) & (center - s.radius <= to);
        };
        return overlaps(s.x, min.x, max.x) & overlaps(s.y, min.y, max.y) & overlaps(s.z, min.z, max.z);
    }
};

struct SegmentShape {
    Vector3 start, direction;
    float length;

    // Rejects nothing, so the spheres of all clusters that are not empty get tested.
    bool Misses(const Vector3 &, const Vector3 &) const { return false; }
    // Splits the vector from the start to each center into a part along the segment and a
    // perpendicular rest, whose square is compared to avoid a root. `along` must lie strictly
    // between 0 and the length, so a segment of length 0 finds nothing. With length 10, a sphere
    // of radius 3 centered at -1 is not found, although it reaches past the start.
    Mask4 Meets(const Spheres4 &s) const {
        Float4 x = s.x - start.x, y = s.y - start.y, z = s.z - start.z;
        const Float4 along = x * direction.x + y * direction.y + z * direction.z;
        x -= along * direction.x;
        y -= along * direction.y;
        z -= along * direction.z;
        return (along > 0) & (along < length) & (x * x + y * y + z * z <= s.radius * s.radius);
    }
};

// Treats the frustum and the box as twelve planes, and asks whether an object moving along the
// direction is inside all of them at some time from now on.
class SweptFrustum {
public:
    SweptFrustum(const ViewFrustum &frustum, const AABB &box, const Vector3 &direction) : frustum_(frustum) {
        size_t count = 0;
        const auto add = [&](const math3d::Plane &plane) {
            const float gain = plane.normal.Dot(direction);
            // Motion almost parallel to a plane counts as parallel; otherwise -1 / gain in Comes
            // would become huge.
            planes_[count++] = {plane, std::abs(gain) < kMinGain ? 0 : gain};
        };
        for (int i = 0; i < ViewFrustum::PlaneCount; ++i) add(frustum.GetPlane(ViewFrustum::PlaneIndex(i)));
        for (const Vector3 &axis : {Vector3{1, 0, 0}, {0, 1, 0}, {0, 0, 1}}) {
            add({axis, axis.Dot(box.min)});
            add({-axis, -axis.Dot(box.max)});
        }
    }

    bool Misses(const Vector3 &low, const Vector3 &high) const {
        const Vector3 center = (low + high) * 0.5f, half = high - center;
        return !Comes(center.x, center.y, center.z, [&](const Vector3 &normal) {
            return std::abs(normal.x) * half.x + std::abs(normal.y) * half.y + std::abs(normal.z) * half.z;
        });
    }
    Mask4 Meets(const Spheres4 &s) const {
        // Has to be checked here: a NaN time changes neither limit in Comes, and the negated
        // frustum test is true for NaN, so free slots would be found.
        const Mask4 isNumber = s.x + s.y + s.z == s.x + s.y + s.z;
        return isNumber & Comes(s.x, s.y, s.z, [&](const Vector3 &) { return s.radius; }) & ~frustum_.Meets(s);
    }

private:
    static constexpr float kMinGain = 1e-6f;

    struct MovedPlane {
        math3d::Plane plane; // its normal points inwards
        float gain;          // speed at which it is crossed; 0 if it is not
    };

    // Returns true if there is a time at which an object is inside all planes. `reach` returns how far the object
    // extends along a normal.
    template <class Number>
    auto Comes(Number x, Number y, Number z, auto reach) const -> decltype(x <= y) {
        // An object is inside a plane while inside + gain * time >= 0. A positive gain limits the
        // earliest time, a negative one the latest. Inside -6 with gain 2 gives from = 3, and
        // inside 4 with gain -1 gives to = 4, so both hold from 3 to 4. Starting at 0 rules out
        // times in the past.
        Number from = Number{}, to = from + kInfinity;
        for (const auto &[plane, gain] : planes_) {
            const auto &[normal, distance] = plane;
            const Number inside = normal.x * x + normal.y * y + normal.z * z - distance + reach(normal);
            if (gain == 0) {
                // The object never gets inside this plane. Later planes cannot undo the miss,
                // because `from` only grows and `to` only shrinks.
                to = inside < 0 ? from - 1 : to;
                continue;
            }
            const Number time = inside * (-1 / gain);
            if (gain > 0)
                from = time > from ? time : from;
            else
                to = time < to ? time : to;
        }
        return from <= to;
    }

    FrustumShape frustum_;
    MovedPlane planes_[ViewFrustum::PlaneCount + 6];
};

} // namespace

// All slots start free. The list is filled backwards because AddSphere takes from its end: the
// first sphere gets slot 0, the next one slot 1, so objects created in a row share clusters.
BSHierarchy::Block::Block() {
    std::ranges::fill(x, kNowhere);
    for (uint32_t i = 0; i < kBlockSize; ++i) freeSlots[i] = uint16_t(kBlockSize - 1 - i);
}

// From here on there is at least one block, so RemoveSphere can read order_.front().
BSHierarchy::BSHierarchy() : drawCache_(std::make_unique<DrawCache>()) { AddBlock(); }

// Defined here because the header only declares DrawCache, and unique_ptr needs the complete type
// to delete it.
BSHierarchy::~BSHierarchy() = default;

uint32_t BSHierarchy::AddBlock() {
    // Reuses the first id that a removed block left behind. Ids therefore say nothing about age,
    // which is why order_ exists.
    const auto id = uint32_t(std::find(blocks_.begin(), blocks_.end(), nullptr) - blocks_.begin());
    if (id == blocks_.size()) blocks_.emplace_back();
    blocks_[id] = std::make_unique<Block>();
    order_.push_back(id);
    return id;
}

SphereHandle BSHierarchy::AddSphere(ISpaceObject *object, int32_t instance, const Vector3 &center, float radius) {
    if (!object) return SphereHandle::None;
    while (fullBlocks_ < order_.size() && blocks_[order_[fullBlocks_]]->freeCount == 0) ++fullBlocks_;
    // The blocks before fullBlocks_ have no room, so the search need not start at the front each
    // time.
    const uint32_t id = fullBlocks_ < order_.size() ? order_[fullBlocks_] : AddBlock();
    Block &block = *blocks_[id];
    const uint32_t slot = block.freeSlots[--block.freeCount];
    block.entries[slot] = {object, instance, object->GetTypeId()};
    const auto sphere = SphereHandle(id * kBlockSize + slot);
    MoveSphere(sphere, center, radius);
    return sphere;
}

bool BSHierarchy::IsUsed(SphereHandle sphere) const {
    const uint32_t id = uint32_t(sphere) / kBlockSize;
    // The order matters: GetEntry may only be called once the block is known to exist.
    return id < blocks_.size() && blocks_[id] && GetEntry(sphere).object;
}

void BSHierarchy::RemoveSphere(SphereHandle sphere) {
    if (sphere == SphereHandle::None)
        return common::LogError("Fatal Error: failed to remove culling sphere! node is null");
    if (!IsUsed(sphere)) return common::LogError("Fatal Error: failed to remove culling sphere! block is null");

    Block &block = GetBlock(sphere);
    // Besides hiding the slot from queries, this marks the cluster's box as stale, so it can
    // shrink.
    MoveSphere(sphere, {kNowhere, kNowhere, kNowhere}, 0);
    block.entries[GetSlot(sphere)] = {};
    block.freeSlots[block.freeCount++] = uint16_t(GetSlot(sphere));
    // This block may have been counted as full, so the next AddSphere counts again from the front.
    fullBlocks_ = 0;
    drawCache_->Drop(sphere);

    const uint32_t id = uint32_t(sphere) / kBlockSize;
    // The oldest block stays even when it is empty, so order_ never runs empty.
    if (block.freeCount < kBlockSize || id == order_.front()) return;
    // Leaves a null pointer in place, because moving other blocks would change their ids and break
    // their handles.
    blocks_[id].reset();
    std::erase(order_, id);
}

void BSHierarchy::FitBox(Block &block, uint32_t cluster) {
    const auto fit = [&](const float *centers, float Vector3::*axis) {
        Float4 low = Spread(kInfinity), high = -low;
        for (uint32_t slot = cluster * kClusterSize, end = slot + kClusterSize; slot < end; slot += 4) {
            // The possible NaN must be the first argument: then the old limits survive, and a
            // cluster without spheres keeps its inverted x range.
            const Float4 center = Load(centers + slot), radius = Load(block.radius + slot);
            low = Smaller(center - radius, low);
            high = Larger(center + radius, high);
        }
        block.low[cluster].*axis = std::min({low[0], low[1], low[2], low[3]});
        block.high[cluster].*axis = std::max({high[0], high[1], high[2], high[3]});
    };
    fit(block.x, &Vector3::x);
    fit(block.y, &Vector3::y);
    fit(block.z, &Vector3::z);
}

template <class Shape>
void BSHierarchy::Test(const Shape &shape, Hits &hits) {
    for (const uint32_t id : order_) {
        Block &block = *blocks_[id];
        for (uint32_t cluster = 0; cluster < kClusterCount; ++cluster) {
            if (block.staleBoxes >> cluster & 1) FitBox(block, cluster);
            const Vector3 &low = block.low[cluster], &high = block.high[cluster];
            // Only x tells reliably that a cluster is empty, since y and z are 0 in slots that
            // were never used.
            if (low.x > high.x || shape.Misses(low, high)) continue;

            const uint32_t first = cluster * kClusterSize;
            uint64_t met = 0;
            for (uint32_t i = 0; i < kClusterSize; i += 4) {
                const uint32_t slot = first + i;
                const Spheres4 spheres = {Load(block.x + slot), Load(block.y + slot), Load(block.z + slot),
                                          Load(block.radius + slot)};
                met |= uint64_t(ToBits(shape.Meets(spheres))) << i;
            }
            // Takes the lowest bit and clears it, so the hits come in slot order. Block 2, cluster
            // 3, bit 5 gives 2 * 1024 + 192 + 5 = 2245.
            for (; met; met &= met - 1)
                hits.push_back(SphereHandle(id * kBlockSize + first + uint32_t(std::countr_zero(met))));
        }
        // All bits can go at once, because the loop checks each cluster for staleness before it
        // may skip it.
        block.staleBoxes = 0;
    }
}

void BSHierarchy::TestFrustum(const ViewFrustum &frustum, Hits &hits) { Test(FrustumShape(frustum), hits); }

void BSHierarchy::TestBoxCorners(const Vector3 &min, const Vector3 &max, Hits &hits) { Test(BoxShape{min, max}, hits); }

void BSHierarchy::TestSegment(const math3d::Line3 &segment, Hits &hits) {
    Test(SegmentShape{segment.start, segment.vector.Normalized(), segment.vector.Length()}, hits);
}

void BSHierarchy::TestSwept(const ViewFrustum &frustum, const AABB &box, const Vector3 &direction, Hits &hits) {
    Test(SweptFrustum(frustum, box, direction), hits);
}

void BSHierarchy::Report(const Hits &hits, IObjectQuery &query) {
    // A slot may be freed and given to another object before it is visited.
    std::vector<ISpaceObject *> objects(hits.size());
    std::ranges::transform(hits, objects.begin(), [&](SphereHandle hit) { return GetEntry(hit).object; });
    GraphOperation operation;
    // Drops hits whose slot was freed or given to another object by an earlier visit.
    for (size_t i = 0; i < hits.size(); ++i)
        if (IsUsed(hits[i]) && GetEntry(hits[i]).object == objects[i])
            query.Visit(*objects[i], GetEntry(hits[i]).instance);
}

void BSHierarchy::QueryFrustum(const ViewFrustum &frustum, IObjectQuery &query) {
    // Local, so a query started by the visitor fills its own list.
    Hits hits;
    TestFrustum(frustum, hits);
    Report(hits, query);
}

void BSHierarchy::QueryBox(const AABB &box, IObjectQuery &query) {
    Hits hits;
    TestBoxCorners(box.min, box.max, hits);
    Report(hits, query);
}

void BSHierarchy::QuerySegment(const math3d::Line3 &segment, IObjectQuery &query) {
    Hits hits;
    TestSegment(segment, hits);
    Report(hits, query);
}

} // namespace kivo::world
