#include "engine/kvimage/LevelReader.h"

#include "engine/common/RoundUp.h"
#include "engine/kvimage/Cube.h"
#include "engine/kvimage/ImageLog.h"
#include "engine/kvimage/Surface.h"
#include "engine/kvimage/SurfaceArray.h"
#include "engine/kvimage/SurfaceDataSharedMemory.h"
#include "engine/kvimage/Volume.h"

#include <algorithm>
#include <limits>

namespace kivo::image {

namespace {

// 32-bit sizes cannot have more levels.
constexpr uint32_t kMaxLevels = 32;
// More than any device supports. Each slice needs an object, but may take only a single byte in the file.
constexpr uint32_t kMaxDepth = 16384;

} // namespace

ImageShape FindShape(bool isCube, uint32_t depth, uint32_t elements) {
    if (isCube) return elements > 1 ? ImageShape::CubeArray : ImageShape::Cube;
    if (depth > 1) return ImageShape::Volume;
    return elements > 1 ? ImageShape::SurfaceArray : ImageShape::Surface;
}

bool SetShape(LevelLayout &layout, bool isCube, uint32_t depth, uint32_t elements, const char *name) {
    layout.shape = FindShape(isCube, depth, elements);
    layout.depth = layout.shape == ImageShape::SurfaceArray ? elements : depth;
    if (layout.shape != ImageShape::CubeArray) return true;
    for (uint32_t level = 0; level < std::min(layout.levels, 32u); ++level)
        ImageLogError("%s cube array not implemented!", name);
    return false;
}

bool HasValidSize(const LevelLayout &layout, const char *name) {
    uint32_t width = layout.width, height = layout.height, depth = layout.depth, levels = layout.levels;
    if (width && height && depth && depth <= kMaxDepth && levels && levels <= kMaxLevels) return true;
    ImageLogError("%s has no valid size: %u x %u x %u, %u levels!", name, width, height, depth, levels);
    return false;
}

std::vector<std::shared_ptr<Mipmap>> LevelReader::ReadLevels(const LevelLayout &layout, const char *name) {
    if (!HasValidSize(layout, name)) return {};
    uint32_t width = layout.width, height = layout.height, depth = layout.depth;
    std::vector<std::shared_ptr<Mipmap>> levels;
    levels.reserve(layout.levels);
    while (levels.size() < layout.levels) {
        offset_ += layout.levelHeaderSize;
        std::shared_ptr<Mipmap> level = ReadLevel(layout, width, height, depth);
        if (!level) {
            uint64_t end = std::min<uint64_t>(offset_, std::numeric_limits<uint32_t>::max());
            ImageLogError("%s mipmap %d memory error: start %u, length %u!", name, int(levels.size()), uint32_t(end),
                          uint32_t(fileSize_));
            return {};
        }
        levels.push_back(std::move(level));
        width = HalfSize(width);
        height = HalfSize(height);
        if (layout.shape == ImageShape::Volume) depth = HalfSize(depth);
    }
    return levels;
}

std::shared_ptr<Mipmap> LevelReader::ReadLevel(const LevelLayout &layout, uint32_t width, uint32_t height,
                                               uint32_t depth) {
    if (layout.shape == ImageShape::Surface) return ReadSurface(layout, width, height);
    if (layout.shape == ImageShape::Cube) {
        Cube::Faces faces;
        for (std::shared_ptr<Surface> &face : faces) {
            face = ReadSurface(layout, width, height);
            if (!face) return nullptr;
        }
        return Cube::Create(std::move(faces));
    }
    std::shared_ptr<VolumeData> volume = ReadVolume(layout, width, height, depth);
    if (!volume) return nullptr;
    if (layout.shape == ImageShape::Volume) return std::make_shared<Volume>(std::move(volume));
    return volume->IsSliceable() ? std::make_shared<SurfaceArray>(std::move(volume)) : nullptr;
}

std::shared_ptr<Surface> LevelReader::ReadSurface(const LevelLayout &layout, uint32_t width, uint32_t height) {
    uint64_t start;
    if (!Claim(layout.format.GetDataSize(width, height, layout.rowAlignShift), layout.alignment, start)) return nullptr;
    return std::make_shared<Surface>(
        SurfaceDataSharedMemory::Create(file_, start, layout.format, width, height, layout.rowAlignShift));
}

std::shared_ptr<VolumeData> LevelReader::ReadVolume(const LevelLayout &layout, uint32_t width, uint32_t height,
                                                    uint32_t depth) {
    uint64_t start;
    uint32_t size = layout.format.GetVolumeDataSize(width, height, depth, layout.rowAlignShift);
    if (!Claim(size, layout.alignment, start)) return nullptr;
    return VolumeData::Create(file_, start, layout.format, width, height, depth, layout.rowAlignShift);
}

bool LevelReader::Claim(uint32_t size, uint32_t alignment, uint64_t &start) {
    start = offset_;
    offset_ += size;
    if (!size || offset_ > fileSize_) return false;
    offset_ = common::RoundUp(offset_, alignment);
    return true;
}

} // namespace kivo::image
