#pragma once

#include "engine/render/geometry/SegmentTable.h"

#include <compare>
#include <set>

namespace kivo::render {

// Blocks that are drawn together should have neighboring keys. The default key sorts last.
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

    // Finds room for a block that has no place yet. `size` must fit into the table, see SegmentTable::CanHold.
    virtual void Place(uint32_t block, uint32_t size, ClusterKey key) = 0;
    virtual void Remove(uint32_t block) { table_.Free(block); }
    // Sets the key of a block, which may have been placed without one.
    virtual void SetKey(uint32_t /*block*/, ClusterKey) {}
    // Call once per frame. `settled` means that no block has been removed since the pool was built or rebuilt.
    virtual void Update(bool settled);
    // Call after segments have been removed.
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

// Fills one segment after the other. If no block has been added for kQuietUpdates frames, it places all blocks again,
// sorted by their keys.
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
    using Entry = std::pair<ClusterKey, uint32_t>; // key and block

    void AddKey(uint32_t block, ClusterKey key);
    void RemoveKey(uint32_t block);
    void Append(uint32_t block, uint32_t size);
    void Rearrange();

    std::vector<ClusterKey> keys_; // by block
    std::set<Entry> waiting_;
    std::set<Entry> done_; // already placed by the current rearrangement
    uint32_t current_ = SegmentTable::kNone;
    uint32_t countdown_ = 0; // updates until a rearrangement begins; 0: none is due
    bool rearranging_ = false;
};

} // namespace kivo::render
