#include "engine/kvimage/ImagePVR.h"

#include "engine/common/ByteReader.h"
#include "engine/kvimage/ImageLog.h"
#include "engine/kvimage/LevelReader.h"
#include "engine/kvimage/LevelWriter.h"
#include "engine/kvimage/PixelFormats.h"
#include "engine/kvimage/Pyramid.h"

#include <algorithm>
#include <iterator>

namespace kivo::image {

namespace {

// The header, numbers of 32 bits unless said otherwise:
//   0 version             20 channel type   40 faces
//   4 flags               24 height         44 mipmap levels
//   8 pixel format (64)   28 width          48 bytes of metadata
//  16 color space         32 depth          52 metadata, levels
//                         36 surfaces
// Metadata consists of blocks: a four-character code, a key, a size, and the data.
constexpr uint32_t kVersion = 0x03525650; // "PVR" 3
constexpr uint32_t kHeaderSize = 52;
constexpr uint32_t kOrientationKey = 3;
constexpr uint32_t kSRGBSpace = 1;
constexpr uint32_t kOneBitCode = 18; // the only plain format with a code

struct CodeRow {
    uint32_t code;
    CompressionType type;
};

constexpr CodeRow kCodes[] = {
    {0, CompressionType::PVRTC_2bpp_RGB},
    {1, CompressionType::PVRTC_2bpp_RGBA},
    {2, CompressionType::PVRTC_4bpp_RGB},
    {3, CompressionType::PVRTC_4bpp_RGBA},
    {4, CompressionType::PVRTC2_2bpp},
    {5, CompressionType::PVRTC2_4bpp},
    {6, CompressionType::ETC1},
    {7, CompressionType::DXT1},
    {8, CompressionType::DXT2},
    {9, CompressionType::DXT3},
    {10, CompressionType::DXT4},
    {11, CompressionType::DXT5},
    {22, CompressionType::ETC2_RGB8},
    {23, CompressionType::ETC2_RGBA8},
    {24, CompressionType::ETC2_RGB8A1},
    {25, CompressionType::EAC_R11},
    {26, CompressionType::EAC_RG11},
    {27, CompressionType::ASTC_RGBA_4x4},
    {28, CompressionType::ASTC_RGBA_5x4},
    {29, CompressionType::ASTC_RGBA_5x5},
    {30, CompressionType::ASTC_RGBA_6x5},
    {31, CompressionType::ASTC_RGBA_6x6},
    {32, CompressionType::ASTC_RGBA_8x5},
    {33, CompressionType::ASTC_RGBA_8x6},
    {34, CompressionType::ASTC_RGBA_8x8},
    {35, CompressionType::ASTC_RGBA_10x5},
    {36, CompressionType::ASTC_RGBA_10x6},
    {37, CompressionType::ASTC_RGBA_10x8},
    {38, CompressionType::ASTC_RGBA_10x10},
    {39, CompressionType::ASTC_RGBA_12x10},
    {40, CompressionType::ASTC_RGBA_12x12},
};

struct LetterRow {
    char letter;
    ChannelKind kind;
};
constexpr LetterRow kLetters[] = {
    {'r', ChannelKind::R}, {'g', ChannelKind::G}, {'b', ChannelKind::B}, {'a', ChannelKind::A}, {'l', ChannelKind::L},
};

// The file lists byte-sized channels in their order in memory, and packed channels from the high bits down.
void ReverseByteChannels(std::array<ChannelDesc, 4> &channels) {
    auto end = std::find_if(channels.begin(), channels.end(), [](const ChannelDesc &c) { return !c.bits; });
    if (std::all_of(channels.begin(), end, [](const ChannelDesc &c) { return c.bits % 8 == 0; }))
        std::reverse(channels.begin(), end);
}

PixelFormat FromCode(uint64_t code) {
    if (code == kOneBitCode) return PF_A1;
    for (const CodeRow &row : kCodes)
        if (row.code == code) return PixelFormat(row.type);
    return {};
}

// The low bytes of `names` contain a letter for each channel, the high bytes the number of bits.
PixelFormat FromChannels(uint64_t names) {
    PixelFormatDesc desc;
    for (size_t i = 0; i < desc.channels.size(); ++i) {
        char letter = char(names >> 8 * i);
        uint8_t bits = uint8_t(names >> (32 + 8 * i));
        auto row = std::ranges::find(kLetters, letter, &LetterRow::letter);
        if (row == std::end(kLetters) || !bits || bits >= 64) break;
        desc.channels[i] = {row->kind, bits};
    }
    ReverseByteChannels(desc.channels);
    PixelFormat format = PixelFormat::Encode(desc);
    return format == PF_R8G8B8A8 ? PF_A8B8G8R8 : format;
}

bool ToFileFormat(PixelFormat format, uint64_t &code) {
    PixelFormatDesc desc;
    if (!format.Decode(desc)) return false;
    if (desc.compressed) {
        auto row = std::ranges::find(kCodes, desc.compressionType, &CodeRow::type);
        if (row == std::end(kCodes)) return false;
        code = row->code;
        return true;
    }
    ReverseByteChannels(desc.channels);
    code = 0;
    for (size_t i = 0; i < desc.channels.size() && desc.channels[i].bits; ++i) {
        auto row = std::ranges::find(kLetters, desc.channels[i].kind, &LetterRow::kind);
        if (row == std::end(kLetters)) return false;
        code |= uint64_t(uint8_t(row->letter)) << 8 * i | uint64_t(desc.channels[i].bits) << (32 + 8 * i);
    }
    return true;
}

// Returns false if a block extends past the end of the file.
bool ReadMetadata(common::ByteReader &reader, uint32_t size, bool &bottomUp) {
    uint64_t end = uint64_t(kHeaderSize) + size;
    while (reader.Ok() && reader.Position() < end) {
        bool known = reader.Read<uint32_t>() == kVersion;
        uint32_t key = reader.Read<uint32_t>(), length = reader.Read<uint32_t>();
        std::span<const uint8_t> value = reader.ReadBytes(length);
        if (known && key == kOrientationKey && value.size() > 1) bottomUp = value[1] != 0;
    }
    return reader.Seek(end);
}

} // namespace

std::shared_ptr<ImagePVR> ImagePVR::Load(SharedBytes data, uint32_t size) {
    common::ByteReader reader(data.get(), size);
    reader.Skip(8); // version, flags
    uint64_t code = reader.Read<uint64_t>();
    bool srgb = reader.Read<uint32_t>() == kSRGBSpace;
    reader.Skip(4);
    uint32_t height = reader.Read<uint32_t>(), width = reader.Read<uint32_t>();
    uint32_t depth = std::max(reader.Read<uint32_t>(), 1u), surfaces = std::max(reader.Read<uint32_t>(), 1u);
    bool isCube = reader.Read<uint32_t>() == 6;
    uint32_t levelCount = std::max(reader.Read<uint32_t>(), 1u);
    uint32_t metadataSize = reader.Read<uint32_t>();
    bool bottomUp = false;
    if (!ReadMetadata(reader, metadataSize, bottomUp)) {
        ImageLogError("PVR metadata is broken!");
        return nullptr;
    }
    PixelFormat format = code >> 32 ? FromChannels(code) : FromCode(code);
    if (!format) return nullptr;
    format = format.SetSRGB(srgb);

    LevelLayout layout = {.format = format, .width = width, .height = height, .levels = levelCount};
    if (!SetShape(layout, isCube, depth, surfaces, "PVR")) return nullptr;
    auto levels = LevelReader(data, size, reader.Position()).ReadLevels(layout, "PVR");
    if (levels.empty()) return nullptr;
    return std::shared_ptr<ImagePVR>(
        new ImagePVR(ImageFileType::PVR, layout, Pyramid::Create(std::move(levels), bottomUp)));
}

SharedBytes ImagePVR::Save(const Pyramid &pyramid, uint32_t &size) {
    std::shared_ptr<Mipmap> top = pyramid.GetLevel(0);
    PixelFormat format = pyramid.GetPixelFormat();
    uint64_t code;
    if (!top || top->GetType() == ImageShape::SurfaceArray || !ToFileFormat(format, code)) return nullptr;

    uint32_t width = top->GetWidth(), height = top->GetHeight(), depth = top->GetDepth();
    uint32_t faces = top->GetType() == ImageShape::Cube ? 6 : 1;
    common::ByteWriter file;
    file.Write<uint32_t>(kVersion);
    file.Write<uint32_t>(0); // flags
    file.Write<uint64_t>(code);
    for (uint32_t value :
         {format.IsSRGB() ? kSRGBSpace : 0u, 0u, height, width, depth, 1u, faces, pyramid.GetLevelCount(), 0u})
        file.Write<uint32_t>(value);
    for (uint32_t i = 0; i < pyramid.GetLevelCount(); ++i) {
        for (uint32_t part = 0; part < faces * depth; ++part)
            if (!WriteSurface(file, pyramid.GetLevel(i).get(), part, format, width, height, 0)) return nullptr;
        width = HalfSize(width);
        height = HalfSize(height);
        depth = HalfSize(depth);
    }
    return FinishFile(file, size);
}

} // namespace kivo::image
