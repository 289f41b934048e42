#include "engine/kvimage/ImageDDS.h"

#include "engine/common/ByteReader.h"
#include "engine/kvimage/Cube.h"
#include "engine/kvimage/FormatTables.h"
#include "engine/kvimage/ImageLog.h"
#include "engine/kvimage/LevelReader.h"
#include "engine/kvimage/LevelWriter.h"
#include "engine/kvimage/PixelFormats.h"
#include "engine/kvimage/Pyramid.h"
#include "engine/kvimage/Surface.h"
#include "engine/kvimage/SurfaceArray.h"

#include <algorithm>
#include <bit>
#include <cstdio>
#include <iterator>

namespace kivo::image {

namespace {

// The header, all numbers of 32 bits:
//   0 magic            76 pixel format: size     108 caps
//   4 size (124)       80   flags                112 caps 2
//   8 flags            84   four-character code  116 caps 3, 4, reserved
//  12 height           88   bits per pixel       128 DX10: DXGI format
//  16 width            92   red mask             132   dimension
//  20 pitch or size    96   green mask           136   misc flag
//  24 depth           100   blue mask            140   array size
//  28 mipmap count    104   alpha mask           144   misc flags 2
//  32 reserved (11)
constexpr uint32_t kMagic = 0x20534444; // "DDS "
constexpr uint32_t kDX10 = 0x30315844;  // "DX10"
constexpr uint32_t kHeaderSize = 124, kPixelFormatSize = 32;
constexpr uint32_t kDataStart = 128;

enum HeaderFlags : uint32_t {
    kHasCaps = 0x1,
    kHasHeight = 0x2,
    kHasWidth = 0x4,
    kHasPitch = 0x8,
    kHasPixelFormat = 0x1000,
    kHasMipmapCount = 0x20000,
    kHasLinearSize = 0x80000,
    kHasDepth = 0x800000,
};
enum PixelFlags : uint32_t {
    kAlphaPixels = 0x1,
    kAlphaOnly = 0x2,
    kFourCC = 0x4,
    kRGB = 0x40,
    kYUV = 0x200,
    kLuminance = 0x20000,
};
enum Caps : uint32_t { kComplex = 0x8, kTexture = 0x1000, kMipmap = 0x400000 };
enum Caps2 : uint32_t { kCube = 0x200, kFirstFace = 0x400, kAllFaces = 0xFC00, kVolume = 0x200000 };

struct PixelBlock {
    uint32_t flags = 0, fourCC = 0, bits = 0;
    uint32_t red = 0, green = 0, blue = 0, alpha = 0;
};

struct DXGIRow {
    uint32_t first, last; // codes of the variants of one layout
    PixelFormat format;
};

constexpr DXGIRow kDXGIFormats[] = {
    {1, 1, PF_A32B32G32R32},   {2, 2, PF_A32fB32fG32fR32f},
    {3, 3, PF_A32B32G32R32},   {4, 4, PF_A32sB32sG32sR32s},
    {5, 5, PF_B32G32R32},      {6, 6, PF_B32fG32fR32f},
    {7, 7, PF_B32G32R32},      {8, 8, PF_B32sG32sR32s},
    {9, 9, PF_A16B16G16R16},   {10, 10, PF_A16fB16fG16fR16f},
    {11, 12, PF_A16B16G16R16}, {13, 14, PF_A16sB16sG16sR16s},
    {15, 15, PF_G32R32},       {16, 16, PF_G32fR32f},
    {17, 17, PF_G32R32},       {18, 18, PF_G32sR32s},
    {19, 19, PF_X24G8R32},     {20, 20, PF_X24S8D32f},
    {21, 21, PF_X32R32f},      {22, 22, PF_X24G8X32},
    {23, 25, PF_A2B10G10R10},  {26, 26, PF_B10fG11fR11f},
    {27, 28, PF_A8B8G8R8},     {29, 29, PF_s_A8B8G8R8},
    {30, 30, PF_A8B8G8R8},     {31, 32, PF_A8sB8sG8sR8s},
    {33, 33, PF_G16R16},       {34, 34, PF_G16fR16f},
    {35, 36, PF_G16R16},       {37, 38, PF_G16sR16s},
    {39, 39, PF_R32},          {40, 40, PF_D32f},
    {41, 41, PF_R32f},         {42, 42, PF_R32},
    {43, 43, PF_R32s},         {44, 44, PF_G8R24},
    {45, 45, PF_S8D24},        {46, 46, PF_X8R24},
    {47, 47, PF_G8X24},        {48, 50, PF_G8R8},
    {51, 52, PF_G8sR8s},       {53, 53, PF_R16},
    {54, 54, PF_R16f},         {55, 55, PF_D16},
    {56, 57, PF_R16},          {58, 59, PF_R16s},
    {60, 62, PF_R8},           {63, 64, PF_R8s},
    {65, 65, PF_A8},           {66, 66, PF_R1},
    {67, 67, PF_E5B9G9R9},     {68, 68, PF_G8B8G8R8},
    {69, 69, PF_B8G8R8G8},     {70, 71, PF_DXT1},
    {72, 72, PF_s_DXT1},       {73, 74, PF_DXT3},
    {75, 75, PF_s_DXT3},       {76, 77, PF_DXT5},
    {78, 78, PF_s_DXT5},       {79, 81, PF_3DC_X},
    {82, 84, PF_3DC_XY},       {85, 85, PF_R5G6B5},
    {86, 86, PF_A1R5G5B5},     {87, 87, PF_A8R8G8B8},
    {88, 88, PF_X8R8G8B8},     {89, 89, PF_A2B10G10R10},
    {90, 90, PF_A8R8G8B8},     {91, 91, PF_s_A8R8G8B8},
    {92, 92, PF_X8R8G8B8},     {93, 93, PF_s_X8R8G8B8},
};

PixelFormat FromDXGIFormat(uint32_t code) {
    for (const DXGIRow &row : kDXGIFormats)
        if (code >= row.first && code <= row.last) return row.format;
    return {};
}

PixelFormat FromMasks(const PixelBlock &block) {
    PixelFormatDesc desc;
    auto widthOf = [](uint32_t mask) { return uint8_t(std::popcount(mask)); };
    if (block.flags & kAlphaOnly) {
        desc.channels[0] = {ChannelKind::A, widthOf(block.alpha)};
        return PixelFormat::Encode(desc);
    }
    bool rgb = block.flags & kRGB, grey = !(block.flags & (kRGB | kYUV)); // GIMP stores the gray mask three times
    struct {
        uint32_t mask;
        ChannelKind kind;
    } masks[] = {
        {block.flags & kAlphaPixels ? block.alpha : 0, ChannelKind::A},
        {block.red, rgb ? ChannelKind::R : ChannelKind::L},
        {grey ? 0 : block.green, rgb ? ChannelKind::G : ChannelKind::ChromB},
        {grey ? 0 : block.blue, rgb ? ChannelKind::B : ChannelKind::ChromR},
    };
    std::sort(std::begin(masks), std::end(masks), [](const auto &a, const auto &b) { return a.mask > b.mask; });
    uint32_t count = 0, bits = 0;
    for (const auto &channel : masks) {
        if (!channel.mask) break;
        desc.channels[count++] = {channel.kind, widthOf(channel.mask)};
        bits += widthOf(channel.mask);
    }
    if (bits < block.bits) {
        // High bits that are in no mask are treated as alpha.
        if (count == desc.channels.size() || block.bits - bits > 32) return {};
        std::rotate(desc.channels.begin(), desc.channels.end() - 1, desc.channels.end());
        desc.channels[0] = {ChannelKind::A, uint8_t(block.bits - bits)};
    }
    return bits <= block.bits ? PixelFormat::Encode(desc) : PixelFormat();
}

// Returns false if the header cannot describe the format.
bool DescribePixels(PixelFormat format, PixelBlock &block) {
    uint32_t pixels;
    uint32_t bits = format.GetBytesPerPixel(pixels) * 8;
    ChannelDesc channel;
    // Masks cannot describe compressed formats, floats, and more than 32 bits. Direct3D's format number can be used as
    // the code.
    if (format.IsCompressed() || bits > 32 || (format.DecodeChannel(0, channel) && channel.isFloat)) {
        block.flags = kFourCC;
        block.fourCC = ToD3DFormat(format.SetSRGB(false));
        return block.fourCC;
    }
    if (pixels != 1) return false;
    block.flags = kRGB;
    block.bits = bits;
    uint32_t shift = bits;
    for (uint32_t i = 0; format.DecodeChannel(i, channel); ++i) {
        shift -= channel.bits;
        uint32_t mask = uint32_t((uint64_t(1) << channel.bits) - 1) << shift;
        switch (channel.kind) {
        case ChannelKind::R:
            block.red = mask;
            break;
        case ChannelKind::G:
            block.green = mask;
            break;
        case ChannelKind::B:
            block.blue = mask;
            break;
        case ChannelKind::A:
        case ChannelKind::X:
            block.alpha = mask;
            block.flags |= kAlphaPixels;
            break;
        default:
            return false;
        }
    }
    return true;
}

// Files store all levels of a face or array element together, but a pyramid needs the faces or elements of each level.
using Chains = std::vector<std::vector<std::shared_ptr<Mipmap>>>;

std::vector<std::shared_ptr<Surface>> PartsOfLevel(const Chains &chains, size_t level) {
    std::vector<std::shared_ptr<Surface>> parts;
    for (const auto &chain : chains) parts.push_back(chain.empty() ? nullptr : chain[level]->GetSurface(0));
    return parts;
}

std::vector<std::shared_ptr<Mipmap>> ReadCube(LevelReader &reader, LevelLayout layout, uint32_t faces) {
    Chains chains(6);
    layout.shape = ImageShape::Surface;
    for (size_t face = 0; face < chains.size(); ++face) {
        if (!(faces & kFirstFace << face)) continue;
        chains[face] = reader.ReadLevels(layout, "DDS");
        if (chains[face].empty()) return {};
    }
    std::vector<std::shared_ptr<Mipmap>> levels;
    for (uint32_t level = 0; level < layout.levels; ++level) {
        Cube::Faces parts;
        std::ranges::move(PartsOfLevel(chains, level), parts.begin());
        levels.push_back(Cube::Create(std::move(parts)));
        if (!levels.back()) return {};
    }
    return levels;
}

std::vector<std::shared_ptr<Mipmap>> ReadArray(LevelReader &reader, LevelLayout layout) {
    // If there are no smaller levels, the elements are adjacent and do not have to be copied.
    if (layout.levels == 1) return reader.ReadLevels(layout, "DDS Array 0,");
    if (!HasValidSize(layout, "DDS Array")) return {};
    Chains chains;
    uint32_t elements = layout.depth;
    layout.shape = ImageShape::Surface;
    layout.depth = 1;
    while (chains.size() < elements) {
        char name[32];
        std::snprintf(name, sizeof name, "DDS Array %d,", int(chains.size()));
        chains.push_back(reader.ReadLevels(layout, name));
        if (chains.back().empty()) return {};
    }
    std::vector<std::shared_ptr<Mipmap>> levels;
    for (uint32_t level = 0; level < layout.levels; ++level)
        levels.push_back(std::make_shared<SurfaceArray>(PartsOfLevel(chains, level)));
    return levels;
}

struct Header {
    uint32_t width, height, depth, levels;
    PixelBlock pixels;
    uint32_t caps2;
};

bool ReadHeader(common::ByteReader &reader, Header &header) {
    bool isDDS = reader.Read<uint32_t>() == kMagic;
    reader.Skip(4);
    uint32_t flags = reader.Read<uint32_t>();
    reader.Read(header.height);
    reader.Read(header.width);
    reader.Skip(4);
    header.depth = std::max(reader.Read<uint32_t>(), 1u);
    reader.Read(header.levels);
    if (!(flags & kHasMipmapCount)) header.levels = 1;
    reader.Seek(80);
    PixelBlock &pixels = header.pixels;
    for (uint32_t *field :
         {&pixels.flags, &pixels.fourCC, &pixels.bits, &pixels.red, &pixels.green, &pixels.blue, &pixels.alpha})
        reader.Read(*field);
    reader.Skip(4);
    reader.Read(header.caps2);
    return reader.Seek(kDataStart) && isDDS;
}

// Also returns the number of array elements, which only the DX10 extension can set.
PixelFormat ReadPixelFormat(common::ByteReader &reader, const PixelBlock &pixels, uint32_t &elements) {
    elements = 1;
    const bool isExtended = pixels.flags & kFourCC && pixels.fourCC == kDX10; // some tools set masks as well
    if (!isExtended && pixels.flags & (kRGB | kYUV | kLuminance)) return FromMasks(pixels);
    if (!(pixels.flags & kFourCC)) return {};
    if (!isExtended) return FromD3DFormat(pixels.fourCC);
    PixelFormat format = FromDXGIFormat(reader.Read<uint32_t>());
    reader.Skip(8);
    elements = std::max(reader.Read<uint32_t>(), 1u);
    return reader.Skip(4) ? format : PixelFormat();
}

// High bits that are in no mask are treated as alpha. If they are 0 in the whole file, they are just unused and would
// make the image invisible.
SharedBytes FillSpareBits(SharedBytes data, uint32_t size, const PixelBlock &pixels) {
    const uint32_t colors = pixels.red | pixels.green | pixels.blue, used = uint32_t(std::popcount(colors));
    const bool namesAlpha = pixels.flags & (kFourCC | kAlphaOnly) || (pixels.flags & kAlphaPixels && pixels.alpha);
    if (namesAlpha || !used || used >= pixels.bits || pixels.bits > 32) return data;
    const uint32_t pixelSize = pixels.bits / 8;
    const uint32_t spare = ~0u >> (32 - pixels.bits) & ~0u << used;
    const auto forEachByte = [&](auto action) {
        for (uint32_t byte = 0; byte < pixelSize; ++byte)
            if (const auto bits = uint8_t(spare >> 8 * byte))
                for (size_t place = kDataStart + byte; place < size; place += pixelSize)
                    if (!action(place, bits)) return false;
        return true;
    };
    if (!forEachByte([&](size_t place, uint8_t bits) { return !(data[place] & bits); })) return data;
    SharedBytes filled(new uint8_t[size]); // a copy, because the caller owns the file
    std::copy_n(data.get(), size, filled.get());
    forEachByte([&](size_t place, uint8_t bits) { return bool(filled[place] |= bits); });
    return filled;
}

} // namespace

std::shared_ptr<ImageDDS> ImageDDS::Load(SharedBytes data, uint32_t size) {
    common::ByteReader reader(data.get(), size);
    Header header;
    if (!ReadHeader(reader, header)) return nullptr;
    bool isCube = header.caps2 & kCube, isVolume = !isCube && header.caps2 & kVolume;
    if (isCube && header.depth > 1) {
        ImageLogError("DDS not support cube volume!");
        return nullptr;
    }
    uint32_t elements;
    PixelFormat format = ReadPixelFormat(reader, header.pixels, elements);
    if (!format) return nullptr;
    ImageShape shape = FindShape(isCube, isVolume ? header.depth : 1, elements);
    if (isVolume && elements > 1) {
        ImageLogError("Unknown texture array type %d", int(ImageShape::Volume));
        return nullptr;
    }
    if (shape == ImageShape::CubeArray) return nullptr;

    const LevelLayout layout = {.format = format,
                                .shape = isVolume ? ImageShape::Volume : shape,
                                .width = header.width,
                                .height = header.height,
                                .depth = isVolume ? header.depth : elements,
                                .levels = header.levels};
    LevelReader levelReader(FillSpareBits(data, size, header.pixels), size, reader.Position());
    auto levels = shape == ImageShape::Cube           ? ReadCube(levelReader, layout, header.caps2)
                  : shape == ImageShape::SurfaceArray ? ReadArray(levelReader, layout)
                                                      : levelReader.ReadLevels(layout, "DDS");
    if (levels.empty()) return nullptr;
    return std::shared_ptr<ImageDDS>(
        new ImageDDS(ImageFileType::DDS, layout, Pyramid::Create(std::move(levels), false)));
}

namespace {

void WriteHeader(common::ByteWriter &file, const Mipmap &top, uint32_t levels, const PixelBlock &pixels) {
    PixelFormat format = top.GetPixelFormat();
    uint32_t width = top.GetWidth(), height = top.GetHeight(), depth = top.GetDepth();
    uint32_t flags = kHasCaps | kHasHeight | kHasWidth | kHasPixelFormat;
    uint32_t caps = kTexture, caps2 = 0;
    if (depth > 1) {
        flags |= kHasDepth;
        caps |= kComplex;
        caps2 |= kVolume;
    }
    if (top.GetType() == ImageShape::Cube) {
        caps |= kComplex;
        caps2 |= kCube | kAllFaces;
    }
    if (levels > 1) {
        flags |= kHasMipmapCount;
        caps |= kComplex | kMipmap;
    }
    flags |= format.IsCompressed() ? kHasLinearSize : kHasPitch;
    uint32_t pitchOrSize = format.IsCompressed() ? format.GetDataSize(width, height, 0) : format.GetPitch(width, 0);

    for (uint32_t value : {kMagic, kHeaderSize, flags, height, width, pitchOrSize, depth, levels})
        file.Write<uint32_t>(value);
    file.WriteZeros(11 * 4);
    for (uint32_t value : {kPixelFormatSize, pixels.flags, pixels.fourCC, pixels.bits, pixels.red, pixels.green,
                           pixels.blue, pixels.alpha, caps, caps2})
        file.Write<uint32_t>(value);
    file.WriteZeros(kDataStart - file.Size());
}

} // namespace

SharedBytes ImageDDS::Save(const Pyramid &pyramid, uint32_t &size) {
    std::shared_ptr<Mipmap> top = pyramid.GetLevel(0);
    PixelFormat format = pyramid.GetPixelFormat();
    PixelBlock pixels;
    // An array would need the DX10 extension.
    if (!top || top->GetType() == ImageShape::SurfaceArray || !DescribePixels(format, pixels)) return nullptr;
    common::ByteWriter file;
    WriteHeader(file, *top, pyramid.GetLevelCount(), pixels);
    // Write one face after the other, each with all its levels.
    for (uint32_t face = 0; face < (top->GetType() == ImageShape::Cube ? 6 : 1); ++face) {
        uint32_t width = top->GetWidth(), height = top->GetHeight(), depth = top->GetDepth();
        for (uint32_t i = 0; i < pyramid.GetLevelCount(); ++i) {
            for (uint32_t slice = 0; slice < depth; ++slice)
                if (!WriteSurface(file, pyramid.GetLevel(i).get(), face + slice, format, width, height, 0))
                    return nullptr;
            width = HalfSize(width);
            height = HalfSize(height);
            depth = HalfSize(depth);
        }
    }
    return FinishFile(file, size);
}

} // namespace kivo::image
