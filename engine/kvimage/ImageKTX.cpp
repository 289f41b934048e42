#include "engine/kvimage/ImageKTX.h"

#include "engine/common/ByteReader.h"
#include "engine/common/RoundUp.h"
#include "engine/kvimage/FormatTables.h"
#include "engine/kvimage/ImageLog.h"
#include "engine/kvimage/LevelReader.h"
#include "engine/kvimage/LevelWriter.h"
#include "engine/kvimage/PixelFormats.h"
#include "engine/kvimage/Pyramid.h"

#include <algorithm>
#include <bit>

namespace kivo::image {

namespace {

// The header, all numbers of 32 bits:
//   0 identifier (12)       28 internal format        48 array elements
//  12 byte order mark       32 base internal format   52 faces
//  16 GL type               36 width                  56 mipmap levels
//  20 GL type size          40 height                 60 bytes of key-value data
//  24 GL format             44 depth                  64 key-value data, levels
constexpr std::string_view kIdentifier = "\xABKTX 11\xBB\r\n\x1A\n";
constexpr uint32_t kByteOrderMark = 0x04030201;
constexpr uint32_t kHeaderSize = 64;
constexpr uint32_t kRowAlignShift = 2;
constexpr uint32_t kAlignment = 4;

// The position of a value in the file. `start` is 0 if there is none.
struct Range {
    uint64_t start = 0, end = 0;
};

// Optional entries of the key-value data.
struct Extras {
    bool bottomUp = false;
    uint32_t alphaPitch = 0; // of the uncompressed alpha image
    Range alpha;
    Range blockAlpha; // an alpha image in ETC1 blocks
};

bool ReadExtras(common::ByteReader &reader, uint32_t size, Extras &extras) {
    uint64_t end = reader.Position() + uint64_t(size);
    while (reader.Ok() && reader.Position() < end) {
        uint32_t length = reader.Read<uint32_t>();
        uint64_t start = reader.Position();
        common::ByteReader entry = reader.Part(start, length);
        if (!entry.Ok()) return false;
        std::string_view key = entry.ReadZeroTerminated();
        Range value = {start + entry.Position(), start + length};
        if (key == "AlPitch") extras.alphaPitch = entry.Read<uint32_t>();
        if (key == "AlChann") extras.alpha = value;
        if (key == "AlChanl") extras.blockAlpha = value;
        if (key == "KTXOrientation") extras.bottomUp = entry.ReadText(entry.Remaining()).find("T=u") != key.npos;
        reader.Skip(common::RoundUp(uint64_t(length), 4));
    }
    return reader.Ok();
}

bool HasAlpha(const Extras &extras) { return extras.blockAlpha.start || (extras.alpha.start && extras.alphaPitch); }

// Reads the separate alpha image from the key-value data.
std::shared_ptr<Pyramid> ReadAlpha(const SharedBytes &data, const Extras &extras, uint32_t width, uint32_t height) {
    bool inBlocks = extras.blockAlpha.start;
    Range place = inBlocks ? extras.blockAlpha : extras.alpha;
    std::vector<std::shared_ptr<Mipmap>> levels =
        LevelReader(data, uint32_t(place.end), place.start)
            .ReadLevels({.format = inBlocks ? PF_ETC1 : PF_A8,
                         .width = width,
                         .height = height,
                         .rowAlignShift = inBlocks ? 0 : uint32_t(std::countr_zero(extras.alphaPitch))},
                        "KTX alpha");
    return levels.empty() ? nullptr : Pyramid::Create(std::move(levels), false);
}

} // namespace

std::shared_ptr<ImageKTX> ImageKTX::Load(SharedBytes data, uint32_t size) {
    common::ByteReader reader(data.get(), size);
    if (size < kHeaderSize) return nullptr;
    reader.Skip(kIdentifier.size());
    if (reader.Read<uint32_t>() != kByteOrderMark) {
        ImageLogError("KTX File Created in different endianness!");
        return nullptr;
    }
    uint32_t glType = reader.Read<uint32_t>();
    reader.Skip(4);
    uint32_t glFormat = reader.Read<uint32_t>(), internalFormat = reader.Read<uint32_t>();
    reader.Skip(4);
    uint32_t width = reader.Read<uint32_t>(), height = std::max(reader.Read<uint32_t>(), 1u);
    uint32_t depth = std::max(reader.Read<uint32_t>(), 1u), elements = std::max(reader.Read<uint32_t>(), 1u);
    uint32_t faces = reader.Read<uint32_t>(), levelCount = std::max(reader.Read<uint32_t>(), 1u);
    uint32_t extrasSize = reader.Read<uint32_t>();

    if (faces != 6 && depth > 1 && elements > 1) {
        ImageLogError("Unknown texture array type %d", int(ImageShape::Volume));
        return nullptr;
    }
    Extras extras;
    if (!ReadExtras(reader, extrasSize, extras)) {
        ImageLogError("KTX key-value data is broken!");
        return nullptr;
    }

    PixelFormat format = glFormat ? FromGLFormat(glFormat, glType) : FromGLInternalFormat(internalFormat);
    if (!format) return nullptr;
    LevelLayout layout = {.format = format,
                          .width = width,
                          .height = height,
                          .levels = levelCount,
                          .rowAlignShift = format.IsCompressed() ? 0 : kRowAlignShift,
                          .levelHeaderSize = 4, // size of the level, which can be calculated
                          .alignment = kAlignment};
    if (!SetShape(layout, faces == 6, depth, elements, "Ktx")) return nullptr;
    auto levels = LevelReader(data, size, reader.Position()).ReadLevels(layout, "KTX");
    std::shared_ptr<Pyramid> alpha = HasAlpha(extras) ? ReadAlpha(data, extras, width, height) : nullptr;
    if (levels.empty() || (HasAlpha(extras) && !alpha)) return nullptr;
    return std::shared_ptr<ImageKTX>(new ImageKTX(
        ImageFileType::KTX, layout, Pyramid::Create(std::move(levels), extras.bottomUp), std::move(alpha)));
}

SharedBytes ImageKTX::Save(const Pyramid &pyramid, uint32_t &size) {
    std::shared_ptr<Mipmap> top = pyramid.GetLevel(0);
    if (!top) return nullptr;
    PixelFormat format = pyramid.GetPixelFormat();
    uint32_t glFormat = 0, glType = 0, typeSize = 1;
    uint32_t internalFormat = ToGLInternalFormat(format);
    if (format.IsCompressed() ? !internalFormat : !GetGLFormat(format, glFormat, glType)) {
        ImageLogError("%s pixel Format %s is not supported by ktx container.",
                      format.IsCompressed() ? "Compressed" : "Uncompressed", format.ToString().c_str());
        return nullptr;
    }
    if (!format.IsCompressed()) {
        internalFormat = glFormat;
        ChannelDesc channel;
        uint32_t pixels;
        for (uint32_t i = 0; format.DecodeChannel(i, channel); ++i)
            if (channel.bits % 8) typeSize = format.GetBytesPerPixel(pixels);
    }

    bool isCube = top->GetType() == ImageShape::Cube;
    if (!isCube && top->GetType() != ImageShape::Surface) return nullptr;
    uint32_t width = top->GetWidth(), height = top->GetHeight(), faces = isCube ? 6 : 1;
    common::ByteWriter file;
    file.WriteText(kIdentifier);
    for (uint32_t value : {kByteOrderMark, glType, typeSize, glFormat, internalFormat, internalFormat, width, height,
                           0u, 0u, faces, pyramid.GetLevelCount(), 0u})
        file.Write<uint32_t>(value);
    for (uint32_t i = 0; i < pyramid.GetLevelCount(); ++i, width = HalfSize(width), height = HalfSize(height)) {
        file.Write<uint32_t>(format.GetDataSize(width, height, kRowAlignShift)); // of one face
        for (uint32_t face = 0; face < faces; ++face) {
            if (!WriteSurface(file, pyramid.GetLevel(i).get(), face, format, width, height, kRowAlignShift))
                return nullptr;
            file.AlignTo(kAlignment);
        }
    }
    return FinishFile(file, size);
}

} // namespace kivo::image
