#pragma once

#include "engine/math3d/Vector.h"
#include "engine/world/space/SphereHandle.h"

#include <memory>
#include <vector>

namespace kivo {
class ViewFrustum;
}

namespace kivo::world {

class DrawNotes;
class IObjectQuery;
class ISpaceObject;

// The spheres around a scene's shown objects, over which all of its searches run. They lie in blocks of 1024 as
// separate arrays of x, y, z and radius, with a box around every 64: objects that were made together mostly stand
// together, and are then passed over together. A sphere that is not a number meets nothing. Hot; main thread only.
class BSHierarchy {
public:
    static constexpr uint32_t kBlockSize = 1024;

    // What a sphere stands for.
    struct Entry {
        ISpaceObject *object = nullptr; // borrowed
        int32_t instance = -1;
        uint32_t typeId = 0; // the object's, so that sorting need not touch it
    };
    using Hits = std::vector<SphereHandle>;

    BSHierarchy();
    ~BSHierarchy();

    // In the first block that has room, in the slot that was freed last. None for a null object.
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
    // A sphere's ends with it.
    DrawNotes &GetDrawNotes() { return *drawNotes_; }

    // These append the spheres that they meet, in the order of storage. Touching counts.
    void TestFrustum(const ViewFrustum &frustum, Hits &hits);
    // By the cube around each sphere.
    void TestBoxCorners(const math3d::Vector3 &min, const math3d::Vector3 &max, Hits &hits);
    // Only spheres whose centres lie between the planes through the segment's ends.
    void TestSegment(const math3d::Line3 &segment, Hits &hits);
    // Those that the frustum does not meet, but would come into the part of it that lies in the box if they moved along
    // the direction.
    void TestComing(const ViewFrustum &frustum, const AABB &box, const math3d::Vector3 &direction, Hits &hits);

    // The same with a visitor, who may change the store and search it again.
    void QueryFrustum(const ViewFrustum &frustum, IObjectQuery &query);
    void QueryBox(const AABB &box, IObjectQuery &query);
    void QuerySegment(const math3d::Line3 &segment, IObjectQuery &query);

private:
    static constexpr uint32_t kClusterSize = 64, kClusterCount = kBlockSize / kClusterSize;

    struct Block {
        Block();

        // The x of a free slot is not a number.
        alignas(64) float x[kBlockSize], y[kBlockSize] = {}, z[kBlockSize] = {}, radius[kBlockSize] = {};
        math3d::Vector3 low[kClusterCount], high[kClusterCount]; // inside out around nothing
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

    std::vector<std::unique_ptr<Block>> blocks_; // by id; null where one was
    std::vector<uint32_t> order_;                // of the ids, the oldest first
    size_t fullBlocks_ = 0;                      // so many at the front have no room
    std::unique_ptr<DrawNotes> drawNotes_;
};

} // namespace kivo::world
