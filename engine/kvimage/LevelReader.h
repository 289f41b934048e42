#pragma once

#include "engine/kvimage/Mipmap.h"
#include "engine/kvimage/SurfaceData.h"

#include <vector>

namespace kivo::image {

class VolumeData;

// What a file's header says of its pixels.
struct LevelLayout {
    PixelFormat format;
    ImageShape shape = ImageShape::Surface;
    uint32_t width = 0, height = 0;
    uint32_t depth = 1; // slices of a volume, which halve from level to level, or layers of an array
    uint32_t levels = 1;
    uint32_t rowAlignShift = 0;
    uint32_t levelHeaderSize = 0; // bytes in front of every level
    uint32_t alignment = 1;       // of every level and face in the file
};

// Volumes have no arrays: their `elements` are not looked at.
ImageShape FindShape(bool isCube, uint32_t depth, uint32_t elements);

// Gives the layout that shape. False, and logged under `name`, for cube arrays, which are not read.
bool SetShape(LevelLayout &layout, bool isCube, uint32_t depth, uint32_t elements, const char *name);

// False, and logged under `name`, for sizes that make no sense.
bool HasValidSize(const LevelLayout &layout, const char *name);

// Cuts an image file into levels, which are views of its bytes. All container files are read by it: they differ
// in order and padding only. Whatever the header claims is checked against the file first.
class LevelReader {
public:
    LevelReader(SharedBytes file, uint32_t fileSize, uint64_t offset)
        : file_(file), fileSize_(fileSize), offset_(offset) {}

    // The next chain of levels, each half the size of the one before. Empty, and logged under `name`, when the
    // sizes make no sense or the file is too short.
    std::vector<std::shared_ptr<Mipmap>> ReadLevels(const LevelLayout &layout, const char *name);

private:
    std::shared_ptr<Mipmap> ReadLevel(const LevelLayout &layout, uint32_t width, uint32_t height, uint32_t depth);
    std::shared_ptr<Surface> ReadSurface(const LevelLayout &layout, uint32_t width, uint32_t height);
    std::shared_ptr<VolumeData> ReadVolume(const LevelLayout &layout, uint32_t width, uint32_t height, uint32_t depth);
    // The next bytes of the file, if they are all there.
    bool Claim(uint32_t size, uint32_t alignment, uint64_t &start);

    SharedBytes file_;
    uint64_t fileSize_;
    uint64_t offset_;
};

} // namespace kivo::image
