#pragma once

#include "engine/kvimage/ImageFileType.h"
#include "engine/kvimage/Mipmap.h"
#include "engine/kvimage/SurfaceData.h"

#include <vector>

namespace kivo::image {

// An image while the engine loads, converts, and uploads it: a list of levels, the largest first. A level may be null.
// PNG, JPEG, BMP, and TGA images have the bottom row first. If you need the top row first, check IsBottomUp and call
// FlipVertical.
class Pyramid {
public:
    static std::shared_ptr<Pyramid> Create(std::shared_ptr<Mipmap> level, bool bottomUp);
    static std::shared_ptr<Pyramid> Create(std::vector<std::shared_ptr<Mipmap>> levels, bool bottomUp);

    uint32_t GetLevelCount() const { return uint32_t(levels_.size()); }
    std::shared_ptr<Mipmap> GetLevel(uint32_t index) const { return index < levels_.size() ? levels_[index] : nullptr; }
    // Returns a face, slice, or layer of a level.
    std::shared_ptr<Surface> GetSurface(uint32_t level, uint32_t index = 0) const;
    // The format of the largest level.
    PixelFormat GetPixelFormat() const;
    // The number of levels in a full chain down to 1 x 1 x 1.
    uint32_t GetFullMipCount() const;
    // Whether the first row in memory is the bottom row of the image.
    bool IsBottomUp() const { return bottomUp_; }

    // Adds the missing levels down to 1 x 1. If the format cannot be scaled, changes nothing and returns false.
    bool GenerateMipmaps();
    // Removes the largest levels, but keeps at least one.
    bool DropLevels(uint32_t count);
    // Returns one face of all levels.
    std::shared_ptr<Pyramid> ExtractCubeFace(uint32_t face) const;

    // Flips all levels. If that works for every level, IsBottomUp changes as well.
    bool FlipVertical();
    bool FlipHorizontal();
    bool ResizeToPowerOfTwo();

    // Interprets the same bytes as another format, which must have the same pixel size.
    bool SetPixelFormat(PixelFormat format);
    // Converts the levels in place, one after the other. Stops at the first that cannot be converted.
    bool Convert(PixelFormat format);
    std::shared_ptr<Pyramid> CreateConverted(PixelFormat format) const;

    // Returns the image as a file. DDS, KTX, and PVR contain all levels, the common types only the largest. The first
    // row in memory becomes the top row, even if IsBottomUp is set. `size` receives the size of the file.
    SharedBytes Save(ImageFileType type, uint32_t &size) const;

private:
    Pyramid(std::vector<std::shared_ptr<Mipmap>> levels, bool bottomUp)
        : levels_(std::move(levels)), bottomUp_(bottomUp) {}

    std::vector<std::shared_ptr<Mipmap>> levels_;
    bool bottomUp_;
};

} // namespace kivo::image
