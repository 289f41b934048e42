#pragma once

#include "engine/render/material/Material.h"
#include <mutex>
#include <unordered_map>

namespace kivo::render {

// The materials of copied render contexts: one copy for each source, brought up to date whenever it is asked for. Main
// thread, but for MarkForClear.
class MaterialCopyCache {
public:
    static MaterialCopyCache &Instance();

    // Null for null. It is the cache's for as long as the source lives.
    IMaterial *GetCopy(IMaterial *source);
    // The source is ending, on any thread: another at its address will get another copy.
    void MarkForClear(const IMaterial &source);
    // Lets go of the copies of those, if there are any, with a line in the log. After each frame.
    void PurgeMarked();
    void Clear();

private:
    using Copy = common::Held<Material>;

    std::mutex lock_; // for the next two; no material is made or released under it
    std::unordered_map<const IMaterial *, Copy> copies_;
    std::vector<Copy> marked_;
    int32_t updates_ = 0; // since the last purge
};

} // namespace kivo::render
