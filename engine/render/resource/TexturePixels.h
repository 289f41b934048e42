#pragma once

#include "engine/render/resource/ITexture.h"

#include <compare>
#include <functional>
#include <map>
#include <mutex>
#include <optional>
#include <vector>

namespace kivo::image {
class SurfaceData;
}

namespace kivo::render {

// The pixels of a texture in main memory. A level that was locked once is kept, so that it can be read and changed in
// parts. Thread-safe: changes are visible to others only after the last lock of that level and face has ended.
class TexturePixels {
public:
    using Pixels = std::shared_ptr<image::SurfaceData>;
    struct Subresource {
        int32_t level = 0;
        int32_t face = 0;
        auto operator<=>(const Subresource &) const = default;
    };
    // Pixels to upload to the device. They do not change anymore.
    struct Change {
        Subresource subresource;
        math3d::IntRect rect;
        Pixels pixels;
    };

    // Sets the largest level, for a texture that was created from these pixels.
    void Keep(Pixels pixels);
    // Null if there are no pixels yet. Each write replaces them with a new object.
    Pixels GetLargest();
    // `rect` must be inside the level. `load` returns the whole level, and is called when it is locked for the first
    // time.
    bool Lock(LockedPixels &out, bool read, Subresource subresource, const math3d::IntRect &rect,
              const std::function<Pixels()> &load);
    // The last unlock of a subresource returns the changes: the rectangle around everything that was locked for
    // writing, and the smaller levels that have waited for it.
    std::vector<Change> Unlock(Subresource subresource);
    // Generates the smaller levels from the largest one, for all faces where that is kept. If it is being written, this
    // happens when its last lock ends. Skips levels that are up to date, unless `again` is set.
    std::vector<Change> MakeMipmaps(int32_t levelCount, bool again = false);
    // Call when the texture shows another picture. Drops all pixels, even those that are being written.
    void DropAll();

private:
    struct Level {
        Pixels pixels; // never written to
        Pixels draft;  // what open locks write to
        uint32_t locks = 0;
        std::optional<math3d::IntRect> written;
        int32_t pendingMipmaps = 0;   // number of levels, if the smaller ones are generated from the draft later
        int32_t madeMipmaps = 0;      // number of levels, if the smaller ones are up to date
        std::vector<Pixels> replaced; // open locks may still point there

        void Replace(Pixels other);
    };

    void AddMipmaps(int32_t face, int32_t levelCount, std::vector<Change> &changes);

    std::mutex mutex_;
    uint32_t revision_ = 0;
    std::map<Subresource, Level> levels_;
};

} // namespace kivo::render
