/*
 * Reads an ASTC file: decodes the fixed header, finds the pixel format with the same block size,
 * and lets LevelReader take the single level that follows. Any failure on the way yields null
 * instead of a partial image.
 */
#include "engine/kvimage/ImageASTC.h"

#include "engine/common/ByteReader.h"
#include "engine/kvimage/ImageLog.h"
#include "engine/kvimage/LevelReader.h"
#include "engine/kvimage/Pyramid.h"

namespace kivo::image {

namespace {

// Tries each ASTC type, so these must be consecutive in CompressionType. Sizes that pass the range
// check in Load but don't exist, such as 7x7x1, give an empty format.
PixelFormat FindFormat(uint32_t blockX, uint32_t blockY, uint32_t blockZ) {
    for (auto type = CompressionType::ASTC_RGBA_4x4; type <= CompressionType::ASTC_RGBA_6x6x6;
         type = CompressionType(int(type) + 1)) {
        PixelFormat format(type);
        uint32_t width, height, depth;
        format.GetASTCBlockSize3D(width, height, depth);
        if (width == blockX && height == blockY && depth == blockZ) return format;
    }
    return {};
}

} // namespace

// The header: magic (4), block width, height and depth (1 each), width, height and depth (3 each). The blocks follow.
std::shared_ptr<ImageASTC> ImageASTC::Load(SharedBytes data, uint32_t size) {
    common::ByteReader reader(data.get(), size);
    reader.Skip(4);
    uint32_t block[3], sides[3];
    for (uint32_t &side : block) side = reader.Read<uint8_t>();
    for (uint32_t &side : sides) {
        uint32_t low = reader.Read<uint16_t>();
        // The sides have 24 bits, lowest byte first. A low part of 2 and a high byte of 1 make
        // 0x10002 = 65538.
        side = low | uint32_t(reader.Read<uint8_t>()) << 16;
    }
    // One check after all reads is enough, as nothing has used the values yet.
    if (!reader.Ok()) return nullptr;
    auto possible = [](uint32_t side) { return side >= 3 && side <= 12; };
    // A depth of 1 marks a 2D block, so it is allowed although it is below 3.
    if (!possible(block[0]) || !possible(block[1]) || (block[2] != 1 && !possible(block[2]))) {
        ImageLogError("Unsupport astc block %d %d %d", int(block[0]), int(block[1]), int(block[2]));
        return nullptr;
    }
    PixelFormat format = FindFormat(block[0], block[1], block[2]);
    if (!format) return nullptr;

    // An image of depth 1 with 3D blocks still counts as a volume, since its blocks can't be used
    // for a surface.
    bool flat = sides[2] == 1 && !format.HasVolumeBlocks();
    const LevelLayout layout = {.format = format,
                                .shape = flat ? ImageShape::Surface : ImageShape::Volume,
                                .width = sides[0],
                                .height = sides[1],
                                .depth = sides[2]};
    // The position is now 16, just after the header: 4 + 3 + 3 * 3.
    auto levels = LevelReader(data, size, reader.Position()).ReadLevels(layout, "ASTC");
    if (levels.empty()) return nullptr;
    return std::shared_ptr<ImageASTC>(
        new ImageASTC(ImageFileType::DDS, layout, Pyramid::Create(std::move(levels), false)));
}

} // namespace kivo::image
