#pragma once

#include "engine/kvimage/Mipmap.h"
#include "engine/kvimage/SurfaceData.h"

#include <vector>

namespace kivo::image {

class VolumeData;

// The description of the pixels in a file's header.
struct LevelLayout {
    PixelFormat format;
    ImageShape shape = ImageShape::Surface;
    uint32_t width = 0, height = 0;
    uint32_t depth = 1; // slices of a volume, which halve at each level, or layers of an array
    uint32_t levels = 1;
    uint32_t rowAlignShift = 0;
    uint32_t levelHeaderSize = 0; // bytes before each level
    uint32_t alignment = 1;       // of each level and face in the file
};

// Ignores `elements` for volumes, because there are no arrays of volumes.
ImageShape FindShape(bool isCube, uint32_t depth, uint32_t elements);

// Sets the shape of the layout. Cube arrays are not supported: logs an error that starts with `name` and returns false.
bool SetShape(LevelLayout &layout, bool isCube, uint32_t depth, uint32_t elements, const char *name);

// If the sizes make no sense, logs an error that starts with `name` and returns false.
bool HasValidSize(const LevelLayout &layout, const char *name);

// Splits an image file into levels that refer to its bytes. Used for all container files, because they only differ in
// order and padding. Checks everything in the header against the size of the file.
class LevelReader {
public:
    LevelReader(SharedBytes file, uint32_t fileSize, uint64_t offset)
        : file_(file), fileSize_(fileSize), offset_(offset) {}

    // Reads the next chain of levels, each half the size of the one before. If the sizes make no sense or the file is
    // too short, logs an error that starts with `name` and returns an empty list.
    std::vector<std::shared_ptr<Mipmap>> ReadLevels(const LevelLayout &layout, const char *name);

private:
    std::shared_ptr<Mipmap> ReadLevel(const LevelLayout &layout, uint32_t width, uint32_t height, uint32_t depth);
    std::shared_ptr<Surface> ReadSurface(const LevelLayout &layout, uint32_t width, uint32_t height);
    std::shared_ptr<VolumeData> ReadVolume(const LevelLayout &layout, uint32_t width, uint32_t height, uint32_t depth);
    // Takes the next bytes of the file. False if the file is too short.
    bool Claim(uint32_t size, uint32_t alignment, uint64_t &start);

    SharedBytes file_;
    uint64_t fileSize_;
    uint64_t offset_;
};

} // namespace kivo::image
