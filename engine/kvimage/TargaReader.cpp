#include "engine/common/ByteReader.h"
#include "engine/kvimage/BitmapFile.h"
#include "engine/kvimage/ImageLog.h"

#include <FreeImage.h>

#include <algorithm>
#include <array>
#include <cstring>
#include <vector>

namespace kivo::image {

namespace {

// The header:
//   0 length of a comment   3 first colour (2)       8 position (2, 2)   16 bits a pixel
//   1 has a palette         5 number of colours (2)  12 width (2)        17 alpha bits, directions
//   2 picture type          7 bits a colour          14 height (2)       18 comment, palette, pixels
constexpr uint8_t kMapped = 1, kColours = 2, kGrey = 3;
constexpr uint8_t kRunLengths = 8; // added to the type
constexpr uint8_t kRightToLeft = 0x10, kTopToBottom = 0x20;

void ReadPalette(common::ByteReader &reader, size_t first, uint32_t bits, FIBITMAP *bitmap) {
    RGBQUAD *palette = FreeImage_GetPalette(bitmap);
    std::array<BYTE, 256> alphas;
    alphas.fill(255);
    for (size_t i = first; i < alphas.size() && reader.Remaining(); ++i) {
        if (bits > 16) {
            palette[i].rgbBlue = reader.Read<uint8_t>();
            palette[i].rgbGreen = reader.Read<uint8_t>();
            palette[i].rgbRed = reader.Read<uint8_t>();
            if (bits == 32) alphas[i] = reader.Read<uint8_t>();
        } else {
            uint32_t packed = reader.Read<uint16_t>();
            palette[i].rgbBlue = BYTE((packed & 31) * 255 / 31);
            palette[i].rgbGreen = BYTE((packed >> 5 & 31) * 255 / 31);
            palette[i].rgbRed = BYTE((packed >> 10 & 31) * 255 / 31);
        }
    }
    if (bits == 32) FreeImage_SetTransparencyTable(bitmap, alphas.data(), int(alphas.size()));
}

bool IsKnown(uint8_t type, uint32_t bits) {
    if (type == kColours) return bits == 16 || bits == 24 || bits == 32;
    return (type == kMapped || type == kGrey) && bits == 8;
}

// The pixels one after the other; empty when the file ends too early.
std::vector<uint8_t> Unpack(common::ByteReader &reader, size_t count, size_t pixelSize) {
    std::vector<uint8_t> pixels;
    pixels.reserve(count * pixelSize);
    while (pixels.size() < count * pixelSize) {
        uint8_t packet = reader.Read<uint8_t>();
        size_t length = std::min<size_t>((packet & 127) + 1, count - pixels.size() / pixelSize);
        bool repeats = packet & 128;
        std::span<const uint8_t> data = reader.ReadBytes(repeats ? pixelSize : length * pixelSize);
        if (!reader.Ok()) return {};
        for (size_t i = 0; i < (repeats ? length : 1); ++i) pixels.insert(pixels.end(), data.begin(), data.end());
    }
    return pixels;
}

} // namespace

BitmapPtr ReadTarga(std::span<const uint8_t> file) {
    common::ByteReader reader(file);
    uint8_t commentSize = reader.Read<uint8_t>();
    bool hasPalette = reader.Read<uint8_t>();
    uint8_t type = reader.Read<uint8_t>();
    size_t firstColour = reader.Read<uint16_t>(), colours = reader.Read<uint16_t>();
    uint32_t colourBits = reader.Read<uint8_t>();
    reader.Skip(4); // position
    size_t width = reader.Read<uint16_t>(), height = reader.Read<uint16_t>();
    uint32_t bits = reader.Read<uint8_t>();
    uint8_t directions = reader.Read<uint8_t>();
    reader.Skip(commentSize);
    size_t paletteSize = hasPalette ? colours * ((colourBits + 7) / 8) : 0;
    common::ByteReader paletteReader(reader.ReadBytes(paletteSize));

    if (!IsKnown(type & ~kRunLengths, bits) || !IsReasonableSize(width * height, bits, file.size())) return nullptr;

    size_t pixelSize = bits / 8, count = width * height;
    bool packed = type & kRunLengths;
    std::vector<uint8_t> unpacked;
    if (packed) unpacked = Unpack(reader, count, pixelSize);
    std::span<const uint8_t> pixels = packed ? unpacked : reader.ReadBytes(count * pixelSize);
    if (!reader.Ok() || pixels.empty()) {
        ImageLogError("TGA file ends too early!");
        return nullptr;
    }

    BitmapPtr bitmap(FreeImage_Allocate(int(width), int(height), int(bits), 0x7C00, 0x03E0, 0x001F));
    if (!bitmap) return nullptr;
    for (size_t y = 0; y < height; ++y) {
        size_t line = directions & kTopToBottom ? height - 1 - y : y;
        std::memcpy(FreeImage_GetScanLine(bitmap.get(), int(line)), &pixels[y * width * pixelSize], width * pixelSize);
    }
    if (directions & kRightToLeft) FreeImage_FlipHorizontal(bitmap.get());
    if (bits == 8 && hasPalette) ReadPalette(paletteReader, firstColour, colourBits, bitmap.get());
    return bitmap;
}

} // namespace kivo::image
