#pragma once

#include "engine/render/geometry/SegmentTable.h"

#include <compare>
#include <set>

namespace kivo::render {

// Blocks that are drawn together have neighbouring keys. Without one a block comes last.
struct ClusterKey {
    uint32_t y = ~0u;
    uint32_t x = ~0u;
    auto operator<=>(const ClusterKey &) const = default;
};

// Chooses the segment for each block of a table, and tidies the table up a little in every frame.
class BlockArranger {
public:
    explicit BlockArranger(SegmentTable &table) : table_(table) {}
    virtual ~BlockArranger() = default;

    // For a block that has no place, of a size that the table can hold.
    virtual void Place(uint32_t block, uint32_t size, ClusterKey key) = 0;
    virtual void Remove(uint32_t block) { table_.Free(block); }
    // For a block that may have been placed without one.
    virtual void SetKey(uint32_t /*block*/, ClusterKey) {}
    // Once a frame. `settled`: no block has been removed since the pool was built or rebuilt.
    virtual void Update(bool settled);
    // Segments have been removed.
    virtual void Reset() {}

protected:
    SegmentTable &table_;
};

// Takes the first segment that has room.
class SimpleBlockArranger final : public BlockArranger {
public:
    using BlockArranger::BlockArranger;
    void Place(uint32_t block, uint32_t size, ClusterKey key) override;
};

// Fills one segment after the other. When no block has come for a while, it places all of them again in the order of
// their keys.
class ClusterBlockArranger final : public BlockArranger {
public:
    static constexpr uint32_t kQuietUpdates = 30;
    static constexpr uint32_t kMovesPerUpdate = 8;

    using BlockArranger::BlockArranger;
    void Place(uint32_t block, uint32_t size, ClusterKey key) override;
    void Remove(uint32_t block) override;
    void SetKey(uint32_t block, ClusterKey key) override;
    void Update(bool settled) override;
    void Reset() override;

private:
    using Entry = std::pair<ClusterKey, uint32_t>; // with its block

    void Enter(uint32_t block, ClusterKey key);
    void Forget(uint32_t block);
    void Append(uint32_t block, uint32_t size);
    void Rearrange();

    std::vector<ClusterKey> keys_; // by block
    std::set<Entry> waiting_;
    std::set<Entry> done_; // by the rearrangement that is under way
    uint32_t current_ = SegmentTable::kNone;
    uint32_t countdown_ = 0; // updates until a rearrangement begins; 0: none is due
    bool rearranging_ = false;
};

} // namespace kivo::render
