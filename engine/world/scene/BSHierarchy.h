#pragma once

#include "engine/math3d/Vector.h"
#include "engine/world/space/SphereHandle.h"

#include <memory>
#include <vector>

namespace kivo {
class ViewFrustum;
}

namespace kivo::world {

class DrawCache;
class IObjectQuery;
class ISpaceObject;

// The bounding spheres of a scene's visible objects. All spatial queries use them. They are stored in blocks of 1024,
// with separate arrays for x, y, z, and radius, and a box around every 64. Objects that were created together are
// usually close to each other, so a query can skip 64 of them at once. A sphere that contains NaN is never found. Hot
// path. Main thread only.
class BSHierarchy {
public:
    static constexpr uint32_t kBlockSize = 1024;

    // The object that a sphere belongs to.
    struct Entry {
        ISpaceObject *object = nullptr; // not owned
        int32_t instance = -1;
        uint32_t typeId = 0; // type of the object, so that sorting does not have to access it
    };
    using Hits = std::vector<SphereHandle>;

    BSHierarchy();
    ~BSHierarchy();

    // Uses the first block that has room, and the slot there that was freed last. Returns None if `object` is null.
    SphereHandle AddSphere(ISpaceObject *object, int32_t instance, const math3d::Vector3 &center, float radius);
    void RemoveSphere(SphereHandle sphere);
    void MoveSphere(SphereHandle sphere, const math3d::Vector3 &center, float radius) {
        Block &block = GetBlock(sphere);
        const uint32_t slot = GetSlot(sphere);
        block.x[slot] = center.x;
        block.y[slot] = center.y;
        block.z[slot] = center.z;
        block.radius[slot] = radius < 0 ? 0 : radius;
        block.staleBoxes |= 1u << slot / kClusterSize;
    }
    const Entry &GetEntry(SphereHandle sphere) const { return GetBlock(sphere).entries[GetSlot(sphere)]; }
    int GetBlockCount() const { return int(order_.size()); }
    // The entry of a sphere is removed with it.
    DrawCache &GetDrawCache() { return *drawCache_; }

    // These append the spheres that the shape intersects, in the order of storage. Touching is enough.
    void TestFrustum(const ViewFrustum &frustum, Hits &hits);
    // Tests the cube around each sphere.
    void TestBoxCorners(const math3d::Vector3 &min, const math3d::Vector3 &max, Hits &hits);
    // Only finds spheres whose centers are between the two planes through the ends of the segment.
    void TestSegment(const math3d::Line3 &segment, Hits &hits);
    // Finds spheres that are outside the frustum, but would enter the part of it inside the box if they moved along
    // `direction`.
    void TestSwept(const ViewFrustum &frustum, const AABB &box, const math3d::Vector3 &direction, Hits &hits);

    // The same with a visitor. It may change the hierarchy, and start other queries.
    void QueryFrustum(const ViewFrustum &frustum, IObjectQuery &query);
    void QueryBox(const AABB &box, IObjectQuery &query);
    void QuerySegment(const math3d::Line3 &segment, IObjectQuery &query);

private:
    static constexpr uint32_t kClusterSize = 64, kClusterCount = kBlockSize / kClusterSize;

    struct Block {
        Block();

        // In a free slot, x is NaN.
        alignas(64) float x[kBlockSize], y[kBlockSize] = {}, z[kBlockSize] = {}, radius[kBlockSize] = {};
        math3d::Vector3 low[kClusterCount], high[kClusterCount]; // inverted if the cluster is empty
        uint32_t staleBoxes = ~0u;                               // a bit for each cluster
        uint32_t freeCount = kBlockSize;
        Entry entries[kBlockSize];
        uint16_t freeSlots[kBlockSize];
    };

    // A handle is the block's id times the block size, plus the slot.
    Block &GetBlock(SphereHandle sphere) const { return *blocks_[uint32_t(sphere) / kBlockSize]; }
    static uint32_t GetSlot(SphereHandle sphere) { return uint32_t(sphere) % kBlockSize; }
    bool IsUsed(SphereHandle sphere) const;
    uint32_t AddBlock();
    static void FitBox(Block &block, uint32_t cluster);

    template <class Shape>
    void Test(const Shape &shape, Hits &hits);
    void Report(const Hits &hits, IObjectQuery &query);

    std::vector<std::unique_ptr<Block>> blocks_; // by id; null after a block has been removed
    std::vector<uint32_t> order_;                // ids of the blocks, the oldest first
    size_t fullBlocks_ = 0;                      // number of blocks at the front that have no room
    std::unique_ptr<DrawCache> drawCache_;
};

} // namespace kivo::world
