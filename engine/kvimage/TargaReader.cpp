#include "engine/common/ByteReader.h"
#include "engine/kvimage/BitmapFile.h"
#include "engine/kvimage/FreeImageLibrary.h"
#include "engine/kvimage/ImageLog.h"

#include <algorithm>
#include <array>
#include <cstring>

namespace kivo::image {

namespace {

// The header:
//   0 length of a comment   3 first color (2)        8 position (2, 2)   16 bits per pixel
//   1 has a palette         5 number of colors (2)   12 width (2)        17 alpha bits, directions
//   2 picture type          7 bits per color         14 height (2)       18 comment, palette, pixels
constexpr uint8_t kMapped = 1, kColors = 2, kGrey = 3;
constexpr uint8_t kRunLengths = 8; // added to the type
constexpr uint8_t kAlphaBits = 0x0F, kRightToLeft = 0x10, kTopToBottom = 0x20;

// Sets the unused bit of 5-5-5 pixels, which would be treated as alpha.
void FillSpareBits(FIBITMAP *bitmap) {
    for (uint32_t y = 0; y < FreeImage_GetHeight(bitmap); ++y) {
        BYTE *line = FreeImage_GetScanLine(bitmap, int(y));
        for (uint32_t x = 0; x < FreeImage_GetWidth(bitmap); ++x) line[2 * x + 1] |= 0x80;
    }
}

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

// Expands pixels with gray and alpha, which are in the first half of the line, to four bytes each.
void SpreadGreys(BYTE *line, size_t width) {
    for (size_t x = width; x--;) {
        const BYTE grey = line[2 * x], alpha = line[2 * x + 1];
        std::ranges::copy(std::array{grey, grey, grey, alpha}, line + 4 * x);
    }
}

bool IsKnown(uint8_t type, uint32_t bits) {
    if (type == kColors) return bits == 16 || bits == 24 || bits == 32;
    return (type == kMapped || type == kGrey) && bits == 8;
}

// Reads the pixels one after the other. They are stored in packets. The first byte of a packet says how many pixels
// follow, or how often the next one repeats. An image without run lengths is a single packet of `left` bytes.
class PixelReader {
public:
    PixelReader(common::ByteReader &reader, size_t pixelSize, size_t left)
        : reader_(reader), pixelSize_(pixelSize), left_(left) {}

    void Read(uint8_t *to, size_t size) {
        for (size_t length; size; to += length, size -= length, left_ -= length) {
            if (!left_) StartPacket();
            length = std::min(size, left_);
            std::span<const uint8_t> data = repeated_.empty() ? reader_.ReadBytes(length) : repeated_;
            if (!reader_.Ok()) return;
            std::memcpy(to, data.data(), data.size());
            // Each copy doubles the number of pixels.
            for (size_t done = data.size(); done < length; done *= 2)
                std::memcpy(to + done, to, std::min(done, length - done));
        }
    }

private:
    void StartPacket() {
        uint8_t packet = reader_.Read<uint8_t>();
        left_ = (packet % 128 + 1) * pixelSize_;
        repeated_ = reader_.ReadBytes(packet < 128 ? 0 : pixelSize_);
    }

    common::ByteReader &reader_;
    size_t pixelSize_;
    size_t left_; // bytes left in the packet
    std::span<const uint8_t> repeated_;
};

} // namespace

BitmapPtr ReadTarga(std::span<const uint8_t> file) {
    common::ByteReader reader(file);
    uint8_t commentSize = reader.Read<uint8_t>();
    bool hasPalette = reader.Read<uint8_t>();
    uint8_t type = reader.Read<uint8_t>();
    size_t firstColor = reader.Read<uint16_t>(), colors = reader.Read<uint16_t>();
    uint32_t colorBits = reader.Read<uint8_t>();
    reader.Skip(4); // position
    size_t width = reader.Read<uint16_t>(), height = reader.Read<uint16_t>();
    uint32_t bits = reader.Read<uint8_t>();
    uint8_t directions = reader.Read<uint8_t>();
    reader.Skip(commentSize);
    size_t paletteSize = hasPalette ? colors * ((colorBits + 7) / 8) : 0;
    common::ByteReader paletteReader(reader.ReadBytes(paletteSize));

    const bool isGreyWithAlpha = (type & ~kRunLengths) == kGrey && bits == 16 && directions & kAlphaBits;
    if (!isGreyWithAlpha && !IsKnown(type & ~kRunLengths, bits)) return nullptr;
    if (!IsReasonableSize(width * height, bits, file.size())) return nullptr;

    size_t pixelSize = bits / 8, rowSize = width * pixelSize, size = rowSize * height;
    bool packed = type & kRunLengths;
    // A packet contains at most 128 pixels.
    size_t least = packed ? (width * height + 127) / 128 * (1 + pixelSize) : size;
    BitmapPtr bitmap;
    if (reader.Remaining() >= least)
        bitmap.reset(
            FreeImage_Allocate(int(width), int(height), isGreyWithAlpha ? 32 : int(bits), 0x7C00, 0x03E0, 0x001F));
    PixelReader pixels(reader, pixelSize, packed ? 0 : size);
    for (size_t y = 0; bitmap && y < height; ++y) {
        size_t line = directions & kTopToBottom ? height - 1 - y : y;
        BYTE *row = FreeImage_GetScanLine(bitmap.get(), int(line));
        pixels.Read(row, rowSize);
        if (isGreyWithAlpha) SpreadGreys(row, width);
    }
    if (!bitmap || !reader.Ok()) {
        ImageLogError("TGA file ends too early!");
        return nullptr;
    }
    if (directions & kRightToLeft) FreeImage_FlipHorizontal(bitmap.get());
    if (bits == 16 && !(directions & kAlphaBits)) FillSpareBits(bitmap.get());
    if (bits == 8 && hasPalette) ReadPalette(paletteReader, firstColor, colorBits, bitmap.get());
    return bitmap;
}

} // namespace kivo::image
