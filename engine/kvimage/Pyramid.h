#pragma once

#include "engine/kvimage/ImageFileType.h"
#include "engine/kvimage/Mipmap.h"
#include "engine/kvimage/SurfaceData.h"

#include <vector>

namespace kivo::image {

// An image as the engine loads, converts and uploads it: its levels from the largest down. A level may be
// missing. Whoever needs the top row first calls FlipVertical when IsBottomUp says so: PNG, JPEG, BMP and TGA
// pictures come bottom row first.
class Pyramid {
public:
    static std::shared_ptr<Pyramid> Create(std::shared_ptr<Mipmap> level, bool bottomUp);
    static std::shared_ptr<Pyramid> Create(std::vector<std::shared_ptr<Mipmap>> levels, bool bottomUp);

    uint32_t GetLevelCount() const { return uint32_t(levels_.size()); }
    std::shared_ptr<Mipmap> GetLevel(uint32_t index) const { return index < levels_.size() ? levels_[index] : nullptr; }
    // A face, slice or layer of a level.
    std::shared_ptr<Surface> GetSurface(uint32_t level, uint32_t index = 0) const;
    // Of the largest level.
    PixelFormat GetPixelFormat() const;
    // Levels that a chain down to 1 x 1 x 1 has.
    uint32_t GetFullMipCount() const;
    // The first row in memory is the bottom row of the picture.
    bool IsBottomUp() const { return bottomUp_; }

    // Adds the missing levels down to 1 x 1; false, and unchanged, when the format can't be scaled.
    bool GenerateMipmaps();
    // Takes away the largest levels; at least one stays.
    bool DropLevels(uint32_t count);
    // One face of all levels.
    std::shared_ptr<Pyramid> ExtractCubeFace(uint32_t face) const;

    // Turns the rows of every level round, and with them IsBottomUp when all levels could.
    bool FlipVertical();
    bool FlipHorizontal();
    bool ResizeToPowerOfTwo();

    // Reads the same bytes as another format with pixels of the same size.
    bool SetPixelFormat(PixelFormat format);
    // Converts the levels in place, one by one; stops at the first that has no way there.
    bool Convert(PixelFormat format);
    std::shared_ptr<Pyramid> CreateConverted(PixelFormat format) const;

    // The image as a file: all levels as DDS, KTX or PVR, the largest alone in the common types. The first row becomes
    // the top one, also of a picture that IsBottomUp. `size` is the file's length.
    SharedBytes Save(ImageFileType type, uint32_t &size) const;

private:
    Pyramid(std::vector<std::shared_ptr<Mipmap>> levels, bool bottomUp)
        : levels_(std::move(levels)), bottomUp_(bottomUp) {}

    std::vector<std::shared_ptr<Mipmap>> levels_;
    bool bottomUp_;
};

} // namespace kivo::image
