#include "engine/common/ByteReader.h"
#include "engine/kvimage/Converters.h"
#include "engine/kvimage/PixelFormats.h"
#include "engine/kvimage/SurfaceDataBitmap.h"
#include "engine/kvimage/TwiddledIndex.h"

#include <algorithm>
#include <array>
#include <bit>
#include <vector>

namespace kivo::image {

namespace {

// Each block contains one pixel of two small images, A and B, which are scaled up to the full size. It also contains a
// weight for each of its pixels, which decides how to mix A and B. All edges wrap around.

constexpr uint32_t kBlockHeight = 4;

// Red, green, blue, and alpha of A, then of B, with 5 bits each. The lowest bit of alpha is 0. The compiler keeps all
// in one register.
using Ends [[gnu::vector_size(16)]] = int16_t;
constexpr Ends kAlphas = {0, 0, 0, -1, 0, 0, 0, -1};

// A weight is the share of B in eighths. The flags use higher bits.
constexpr uint8_t kWeightMask = 15;
constexpr uint8_t kPunchThrough = 16; // the pixel is transparent
constexpr uint8_t kFromSides = 32;    // average of the stored weights to the left and right
constexpr uint8_t kFromRows = 64;     // or of those above and below; with both flags, of all four

int16_t Widen4(uint32_t value) { return int16_t(value << 1 | value >> 3); }
int16_t Widen3(uint32_t value) { return int16_t(value << 2 | value >> 1); }

// A has one bit less for blue than B, because the lowest bit of the word is the mode of the block.
Ends ReadEnds(uint32_t word) {
    Ends ends = {};
    uint32_t a = word & 0xFFFE, b = word >> 16;
    for (uint32_t i = 0; i < 2; ++i) {
        uint32_t color = i ? b : a, at = 4 * i;
        if (color & 0x8000) {
            ends[at] = int16_t(color >> 10 & 31);
            ends[at + 1] = int16_t(color >> 5 & 31);
            ends[at + 2] = i ? int16_t(color & 31) : Widen4(color >> 1 & 15);
            ends[at + 3] = 30;
        } else {
            ends[at] = Widen4(color >> 8 & 15);
            ends[at + 1] = Widen4(color >> 4 & 15);
            ends[at + 2] = i ? Widen4(color & 15) : Widen3(color >> 1 & 7);
            ends[at + 3] = int16_t(color >> 10 & 28);
        }
    }
    return ends;
}

constexpr uint8_t kWeights[] = {0, 3, 5, 8};

void ReadWeights4(uint32_t bits, bool mode, uint8_t *weights, size_t width) {
    static constexpr uint8_t kPunchThroughWeights[] = {0, 4, 4 | kPunchThrough, 8};
    for (size_t y = 0; y < kBlockHeight; ++y)
        for (size_t x = 0; x < 4; ++x, bits >>= 2)
            weights[y * width + x] = (mode ? kPunchThroughWeights : kWeights)[bits & 3];
}

// Weights with one bit per pixel, or with two bits for every second pixel, like the black squares of a chessboard.
void ReadWeights2(uint32_t bits, bool mode, uint8_t *weights, size_t width) {
    if (!mode) {
        for (size_t y = 0; y < kBlockHeight; ++y)
            for (size_t x = 0; x < 8; ++x, bits >>= 1) weights[y * width + x] = bits & 1 ? 8 : 0;
        return;
    }
    // The low bits of the first and the middle pixel decide how to interpolate the other weights. For these two pixels
    // only the high bit is a weight.
    constexpr uint32_t kMiddle = 20;
    uint8_t others = kFromSides | kFromRows;
    if (bits & 1) {
        others = bits >> kMiddle & 1 ? kFromRows : kFromSides;
        bits = (bits & ~(1u << kMiddle)) | (bits >> 1 & 1u << kMiddle);
    }
    bits = (bits & ~1u) | (bits >> 1 & 1);
    for (size_t y = 0; y < kBlockHeight; ++y)
        for (size_t x = 0; x < 8; ++x) {
            bool stored = (x + y) % 2 == 0;
            weights[y * width + x] = stored ? kWeights[bits & 3] : others;
            if (stored) bits >>= 2;
        }
}

template <uint32_t blockWidth>
class Decoder {
public:
    // The sides must be powers of two, because masks are used to wrap around.
    Decoder(uint32_t width, uint32_t height)
        : width_(width), height_(height), columns_(width / blockWidth), rows_(height / kBlockHeight),
          ends_(size_t(columns_) * rows_), weights_(size_t(width) * height), line_(columns_) {}

    void ReadBlocks(const uint8_t *blocks) {
        for (uint32_t row = 0; row < rows_; ++row)
            for (uint32_t column = 0; column < columns_; ++column) {
                const uint8_t *block = blocks + size_t(TwiddledIndex(column, row, columns_, rows_)) * 8;
                uint32_t bits = common::LoadNumber<uint32_t>(block), colors = common::LoadNumber<uint32_t>(block + 4);
                ends_[size_t(row) * columns_ + column] = ReadEnds(colors);
                uint8_t *weights = &weights_[size_t(row) * kBlockHeight * width_ + column * blockWidth];
                (blockWidth == 8 ? ReadWeights2 : ReadWeights4)(bits, colors & 1, weights, width_);
            }
        if (blockWidth == 8) FillWeights();
    }

    // Writes the first `count` pixels of a row.
    void WriteRow(uint32_t y, uint32_t count, bool redFirst, uint8_t *pixels) {
        // The colors of a block belong to its center.
        uint32_t fromMiddle = (y - kBlockHeight / 2) & (height_ - 1);
        const Ends *above = &ends_[size_t(fromMiddle / kBlockHeight) * columns_];
        const Ends *below = &ends_[size_t((fromMiddle / kBlockHeight + 1) & (rows_ - 1)) * columns_];
        int16_t down = int16_t(fromMiddle % kBlockHeight), up = int16_t(kBlockHeight - down);
        for (uint32_t i = 0; i < columns_; ++i) line_[i] = above[i] * up + below[i] * down;
        for (uint32_t x = 0; x < count; ++x, pixels += 4)
            WritePixel(x, weights_[size_t(y) * width_ + x], redFirst, pixels);
    }

private:
    void FillWeights() {
        for (uint32_t y = 0; y < height_; ++y)
            for (uint32_t x = 0; x < width_; ++x) {
                uint8_t &weight = weights_[size_t(y) * width_ + x];
                uint32_t sum = 0, count = 0;
                auto add = [&](uint32_t column, uint32_t row) {
                    sum += weights_[size_t(row & (height_ - 1)) * width_ + (column & (width_ - 1))];
                    ++count;
                };
                uint8_t from = weight;
                if (from & kFromSides) add(x - 1, y), add(x + 1, y);
                if (from & kFromRows) add(x, y - 1), add(x, y + 1);
                if (count) weight = uint8_t((sum + count / 2) / count);
            }
    }

    void WritePixel(uint32_t x, uint8_t weight, bool redFirst, uint8_t *pixel) const {
        uint32_t fromMiddle = (x - blockWidth / 2) & (width_ - 1);
        const Ends &left = line_[fromMiddle / blockWidth],
                   &right = line_[(fromMiddle / blockWidth + 1) & (columns_ - 1)];
        int16_t across = int16_t(fromMiddle % blockWidth), b = weight & kWeightMask, a = int16_t(8 - b);
        Ends sum = left * int16_t(blockWidth - across) + right * across; // 16 or 32 times each color
        // Expand to 8 bits, with copies of the high bits in the low bits.
        int shift = blockWidth == 8 ? 2 : 1;
        Ends wide = (sum >> shift) + ((sum >> (shift + 5) & ~kAlphas) | (sum >> (shift + 4) & kAlphas));
        wide *= Ends{a, a, a, a, b, b, b, b};
        for (size_t c = 0; c < 4; ++c) pixel[c] = uint8_t((wide[c] + wide[c + 4]) / 8);
        if (!redFirst) std::swap(pixel[0], pixel[2]);
        if (weight & kPunchThrough) pixel[3] = 0;
    }

    uint32_t width_, height_, columns_, rows_;
    std::vector<Ends> ends_;
    std::vector<uint8_t> weights_;
    std::vector<Ends> line_; // the colors between two rows of blocks
};

template <uint32_t blockWidth>
void Decode(const SurfaceData &source, uint32_t fullWidth, uint32_t fullHeight, bool redFirst, SurfaceData &result) {
    Decoder<blockWidth> decoder(fullWidth, fullHeight);
    decoder.ReadBlocks(source.GetData());
    for (uint32_t y = 0; y < result.GetHeight(); ++y)
        decoder.WriteRow(y, result.GetWidth(), redFirst, result.GetData() + size_t(y) * result.GetPitch());
}

} // namespace

std::shared_ptr<SurfaceData> ConvertPVRTC(const SurfaceData &source, PixelFormat target) {
    PixelFormat format = source.GetPixelFormat();
    uint32_t width = source.GetWidth(), height = source.GetHeight(), blockWidth, blockHeight, minWidth, minHeight;
    format.GetBlockSize(blockWidth, blockHeight);
    PixelFormat::GetMinimumSize(format.GetCompressionType(), minWidth, minHeight);
    uint32_t fullWidth = std::max(width, minWidth), fullHeight = std::max(height, minHeight);
    // Wrapping around, and this storage order, only work with powers of two.
    if (!std::has_single_bit(fullWidth) || !std::has_single_bit(fullHeight)) return nullptr;
    uint32_t needed = format.GetDataSize(width, height, 0);
    std::shared_ptr<SurfaceData> result = SurfaceDataBitmap::Create(width, height, target, 2);
    if (!result || !needed || source.GetSize() < needed) return nullptr;

    (blockWidth == 8 ? Decode<8> : Decode<4>)(source, fullWidth, fullHeight, target == PF_A8B8G8R8, *result);
    return result;
}

} // namespace kivo::image
