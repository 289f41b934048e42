#pragma once

#include "engine/render/material/Material.h"
#include <mutex>
#include <unordered_map>

namespace kivo::render {

// Copies of materials, for copied render contexts. There is one copy per source, which is updated each time it is
// requested. Main thread only, except MarkForClear.
class MaterialCopyCache {
public:
    static MaterialCopyCache &Instance();

    // Null if the source is null. The cache owns the copy, and keeps it as long as the source exists.
    IMaterial *GetCopy(IMaterial *source);
    // Call when the source is destroyed, on any thread, so that another material at the same address gets a new copy.
    void MarkForClear(const IMaterial &source);
    // Releases the copies of destroyed sources, and logs their number. Call after each frame.
    void PurgeMarked();
    void Clear();

private:
    using Copy = common::Held<Material>;

    std::mutex lock_; // guards the next two; not held while materials are created or released
    std::unordered_map<const IMaterial *, Copy> copies_;
    std::vector<Copy> marked_;
    int32_t updates_ = 0; // since the last purge
};

} // namespace kivo::render
