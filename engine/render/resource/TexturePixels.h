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

// The pixels of a texture in ordinary memory. A level that was locked once is kept, so that it can be read and changed
// in parts. Any thread may call: what is being written shows to nobody else before the last lock of its place ends.
class TexturePixels {
public:
    using Pixels = std::shared_ptr<image::SurfaceData>;
    struct Place {
        int32_t level = 0;
        int32_t face = 0;
        auto operator<=>(const Place &) const = default;
    };
    // What the device has yet to get. Nobody writes to it any more.
    struct Change {
        Place place;
        math3d::IntRect rect;
        Pixels pixels;
    };

    // The largest level, of a texture that is made from it.
    void Keep(Pixels pixels);
    // Null as long as nobody has locked it. Each write gives it other pixels.
    Pixels GetLargest();
    // The rectangle lies in the level. `load` gives all of that, when it is locked for the first time.
    bool Lock(LockedPixels &out, bool read, Place place, const math3d::IntRect &rect,
              const std::function<Pixels()> &load);
    // When the last lock of the place ends: the rectangle around all that were for writing, and the smaller levels that
    // wait for it.
    std::vector<Change> Unlock(Place place);
    // Makes the smaller levels for the faces whose largest one is kept. They wait while that is being written. Those
    // that follow it already are left as they are, unless the caller wants all `again`.
    std::vector<Change> MakeMipmaps(int32_t levelCount, bool again = false);
    // The texture has another picture. What is being written belongs to the old one, and goes nowhere.
    void Forget();

private:
    struct Level {
        Pixels pixels; // never written to
        Pixels draft;  // what open locks write to
        uint32_t locks = 0;
        std::optional<math3d::IntRect> written;
        int32_t awaitedMipmaps = 0;   // how many levels there are, when the smaller ones wait for the draft
        int32_t madeMipmaps = 0;      // the same, when the smaller ones are as they were made of these pixels
        std::vector<Pixels> replaced; // open locks may still point there

        void Replace(Pixels other);
    };

    void AddMipmaps(int32_t face, int32_t levelCount, std::vector<Change> &changes);

    std::mutex mutex_;
    uint32_t picture_ = 0;
    std::map<Place, Level> levels_;
};

} // namespace kivo::render
