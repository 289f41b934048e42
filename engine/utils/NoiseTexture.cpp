/*
 * Turns a seed and a few settings into gray or tinted noise images. Both generators first let Fill
 * check the request and compute raw floats, then map these to bytes through the range found on the
 * way. Fractal noise computes each pixel on its own, while blob noise adds overlapping spots to a
 * cleared field. The floats and the spot shape live in static arrays shared by all calls, so one
 * image must be converted before the next is started.
 */
#include "engine/utils/NoiseTexture.h"

#include "engine/common/Truncate.h"
#include "engine/common/log/LogPrint.h"
#include "engine/math3d/Angles.h"

#include <algorithm>
#include <cmath>

namespace kivo::utils {

using common::Truncate;

namespace {

constexpr size_t kMaxPixels = 1 << 20;
constexpr int kMaxDetail = 64; // in sixteenths

// Static because they are too large for the stack. Only one image is generated at a time.
float workField[kMaxPixels];
float workKernel[(4 * kMaxDetail + 1) * (4 * kMaxDetail + 1)];

// Returns a pseudo-random value from -1 to 1 that depends only on `n`.
float Hash(uint32_t n) {
    n ^= n << 13;
    // Unsigned arithmetic wraps, so any `n` is valid. The mask leaves 31 bits, and the division by
    // 2^30 turns them into 0 to just under 2: no bits set gives 1, and 2^30 gives 0.
    const uint32_t bits = (n * (n * n * 15731 + 789221) - 771171059) & 0x7FFFFFFF;
    return float(1.0 - bits / 1073741824.0);
}

// Smooth noise: random values at integer coordinates, smoothed with their neighbors and interpolated in between.
class Lattice {
public:
    explicit Lattice(int32_t seed) : seed_(uint32_t(seed)) {}

    // Blends four lattice points, first along x in two rows, then along y. For (2.5, 3.25) these
    // are columns 2 and 3 in rows 3 and 4, with fx = 0.5 and fy = 0.25.
    float Interpolated(float x, float y) const {
        const int32_t column = Truncate<int32_t>(x), row = Truncate<int32_t>(y);
        // Unsigned, so that neighbors of the edge wrap instead of overflowing: at column 0, `x -
        // 1` is 2^32 - 1, which acts as -1 in the sum that Value hashes.
        const uint32_t c = uint32_t(column), r = uint32_t(row);
        const float fx = x - float(column), fy = y - float(row);
        return Blend(Blend(Smoothed(c, r), Smoothed(c + 1, r), fx),
                     Blend(Smoothed(c, r + 1), Smoothed(c + 1, r + 1), fx), fy);
    }

private:
    float Value(uint32_t x, uint32_t y) const { return Hash(seed_ + x + 57 * y); }
    // The weights add up to 1 (4/16 + 4/8 + 1/4), so the result keeps the range of Hash.
    float Smoothed(uint32_t x, uint32_t y) const {
        const float corners = Value(x + 1, y - 1) + Value(x - 1, y - 1) + Value(x - 1, y + 1) + Value(x + 1, y + 1);
        const float sides = Value(x + 1, y) + Value(x - 1, y) + Value(x, y - 1) + Value(x, y + 1);
        return corners * 0.0625f + sides * 0.125f + Value(x, y) * 0.25f;
    }
    // Flat at both ends, so that adjacent cells join without a crease. t = 0.5 gives the mean,
    // while t = 0.25 takes only about 0.15 of `b`.
    static float Blend(float a, float b, float t) {
        const float f = (1 - std::cos(t * math3d::kPi)) * 0.5f;
        return a * (1 - f) + b * f;
    }

    uint32_t seed_;
};

// The cast keeps the low 8 bits: 255.9 becomes 255, but 256 becomes 0.
uint8_t ToByte(float value) { return uint8_t(Truncate<int32_t>(value)); }

} // namespace

// The noise before it is converted to pixels, and its range, which always includes 0.
struct NoiseTexture::Field {
    std::span<float> values;
    float min = 0, max = 0;

    // Noise must be stored through here, because Scaled relies on the range. The range only grows:
    // if a later spot changes a value again, its earlier extreme still counts.
    void Set(size_t index, float value) {
        values[index] = value;
        min = std::min(min, value);
        max = std::max(max, value);
    }

    // Maps the range to 0..255. Returns 0 if all values are 0.
    float Scaled(float value) const { return max > min ? 255 / (max - min) * (value - min) : 0; }

    void AddFractal(int32_t seed, int octaves, float zoom, float persistence, uint32_t width);
    void AddBlobs(int32_t seed, int size, uint32_t width);
};

void NoiseTexture::Field::AddFractal(int32_t seed, int octaves, float zoom, float persistence, uint32_t width) {
    const Lattice lattice(seed);
    for (size_t i = 0; i < values.size(); ++i) {
        const float x = float(i % width), y = float(i / width);
        float sum = 0, frequency = 1, amplitude = 1;
        for (int octave = 0; octave < octaves; ++octave) {
            // With zoom 8, pixel 4 lies at 0.5 in the first octave, at 1 in the second and at 2 in
            // the third. With persistence 0.5, these octaves count 1, 0.5 and 0.25.
            sum += lattice.Interpolated(x * frequency / zoom, y * frequency / zoom) * amplitude;
            frequency *= 2;
            amplitude *= persistence;
        }
        Set(i, sum);
    }
}

void NoiseTexture::Field::AddBlobs(int32_t seed, int size, uint32_t width) {
    // Fill guarantees a size from 1 to kMaxDetail: the kernel divides by its square, and
    // workKernel has no room for a larger one.
    const int center = 2 * size, side = 4 * size + 1, rows = int(values.size() / width), columns = int(width);
    for (int i = 0; i < side; ++i) {
        for (int j = 0; j < side; ++j) {
            const int distance2 = (j - center) * (j - center) + (i - center) * (i - center);
            // Falls from 1 in the center to exp(-1) at distance `size` and exp(-4), about 0.02, at
            // 2 * size, where the edge is.
            workKernel[i * side + j] = float(std::exp(double(-float(distance2) / float(size * size))));
        }
    }

    // Spots are added to what is there, and workField still holds the previous image.
    std::fill(values.begin(), values.end(), 0.f);
    int sinceSpot = 0, untilSpot = 0; // in pixels, counted across the ends of rows
    for (int row = 0; row < rows; ++row) {
        for (int column = 0; column < columns; ++column) {
            // The first pixel gets a spot at once, because 1 < 0 is false.
            if (++sinceSpot < untilSpot) continue;
            const float strength = Hash(uint32_t(seed) + 101 * uint32_t(row) + 57 * uint32_t(column));
            sinceSpot = 0;
            // Stronger spots are followed by longer gaps, up to 4 * size^2 pixels. Size 2 and
            // strength 0 give 8.
            untilSpot = int((strength + 1) * float(size) * float(size) * 2);
            // The part of the spot that is inside the image.
            const int top = std::max(0, row - center), bottom = std::min(rows - 1, row + center);
            const int left = std::max(0, column - center), right = std::min(columns - 1, column + center);
            for (int y = top; y <= bottom; ++y) {
                // Can be negative until x is added. The sum is then the kernel row times `side`,
                // plus the kernel column `x - column + center`.
                const int kernelRow = (y - row + center) * side + center - column;
                for (int x = left; x <= right; ++x) {
                    const size_t cell = size_t(y) * width + size_t(x);
                    Set(cell, values[cell] + workKernel[kernelRow + x] * strength);
                }
            }
        }
    }
}

NoiseTexture &NoiseTexture::Instance() {
    static NoiseTexture instance;
    return instance;
}

bool NoiseTexture::Fill(NoiseMode mode, float persistence, size_t size, uint32_t first, uint32_t second,
                        Field &out) const {
    // Multiplied in 64 bits: 65536 x 65536 would be 0 in 32 bits.
    const uint64_t pixels = uint64_t(first) * second;
    const int detail = Truncate<int32_t>(16 * detail_);
    // Fractal noise with 0 octaves is simply black, but a spot needs a size to divide by.
    const int leastDetail = mode == NoiseMode::Blob ? 1 : 0;
    if (pixels == 0 || pixels > std::min(size, kMaxPixels) || detail < leastDetail || detail > kMaxDetail) {
        common::LogError("No noise for an image of %u x %u with detail %g", first, second, double(detail_));
        return false;
    }
    // Only a view of the shared array, valid until the next call.
    out.values = {workField, size_t(pixels)};
    if (mode == NoiseMode::Fractal) out.AddFractal(seed_, detail, zoom_, persistence, first);
    if (mode == NoiseMode::Blob) out.AddBlobs(seed_, detail, second);
    return mode == NoiseMode::Fractal || mode == NoiseMode::Blob;
}

bool NoiseTexture::Generate8(NoiseMode mode, std::span<uint8_t> out, uint32_t first, uint32_t second) const {
    Field field;
    // At the default detail of 0.5 the persistence is 1, so all octaves count the same.
    if (!Fill(mode, 2 * detail_, out.size(), first, second, field)) return false;
    std::transform(field.values.begin(), field.values.end(), out.begin(),
                   [&](float value) { return ToByte(field.Scaled(value)); });
    return true;
}

bool NoiseTexture::GenerateColor(NoiseMode mode, std::span<uint32_t> out, uint32_t first, uint32_t second, float red,
                                 float green, float blue) const {
    Field field;
    if (!Fill(mode, persistence_, out.size(), first, second, field)) return false;
    if (mode == NoiseMode::Fractal) {
        // A copy of the maximum, so that dividing `red` does not change the divisor of the others.
        // A tint of 0.5, 0.25, 0 becomes 1, 0.5, 0.
        const float strongest = std::max({red, green, blue});
        if (strongest > 0) red /= strongest, green /= strongest, blue /= strongest;
    }
    std::transform(field.values.begin(), field.values.end(), out.begin(), [&](float value) {
        const float level = field.Scaled(value);
        // Each channel is cut to a byte before it is shifted, so an overflow cannot spill into its
        // neighbor.
        return 0xFF000000 | uint32_t(ToByte(red * level)) << 16 | uint32_t(ToByte(green * level)) << 8 |
               ToByte(blue * level);
    });
    return true;
}

} // namespace kivo::utils
