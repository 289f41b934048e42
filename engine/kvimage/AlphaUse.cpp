#include "engine/kvimage/AlphaUse.h"

#include "engine/kvimage/PixelFormats.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdlib>

namespace kivo::image {

namespace {

constexpr int kReference = 128; // the usual alpha reference of materials

// Some rows are enough to examine a large image. The step is odd, because most patterns repeat after an even number of
// rows.
uint32_t GetRowStep(const SurfaceData &picture) { return picture.GetHeight() / 64 | 1; }

// Returns the alpha reference at which the drawn part of the level is closest to `share`.
int FindReference(const SurfaceData &level, float share) {
    const uint32_t width = level.GetWidth(), pitch = level.GetPitch();
    std::array<uint32_t, 256> counts{}; // includes points between pixels, because the GPU interpolates
    uint32_t total = 0;
    for (uint32_t y = 0; y < level.GetHeight(); y += GetRowStep(level), total += 4 * width) {
        const uint8_t *row = level.GetData() + size_t(y) * pitch,
                      *next = level.GetData() + size_t((y + 1) % level.GetHeight()) * pitch;
        for (uint32_t x = 0; x < width; ++x) {
            const size_t here = size_t(x) * 4 + 3, right = x + 1 < width ? here + 4 : 3;
            const int a = row[here], b = row[right], c = next[here], d = next[right];
            for (const int alpha : {a, (a + b) / 2, (a + c) / 2, (a + b + c + d) / 4}) ++counts[size_t(alpha)];
        }
    }
    int best = kReference;
    float least = float(total) + 1;
    for (uint32_t reference = 255, drawn = 0; reference; --reference) {
        drawn += counts[reference];
        const float miss = std::abs(float(drawn) - share * float(total));
        if (miss > least || (miss == least && reference < kReference)) continue;
        least = miss;
        best = int(reference);
    }
    return best;
}

} // namespace

bool EndsWithAlpha(PixelFormat format) {
    ChannelDesc last;
    return format.GetChannelCount() == 4 && format.HasSamePixelSize(PF_A8R8G8B8) && format.DecodeChannel(0, last) &&
           last == ChannelDesc{ChannelKind::A, 8, false, false};
}

AlphaUse AlphaUse::Of(const SurfaceData &picture) {
    constexpr int kHidden = 16, kSolid = 224, kNoise = 8;
    constexpr uint32_t kSteep = 80; // smooth alpha changes less from pixel to pixel
    if (!EndsWithAlpha(picture.GetPixelFormat())) return {};
    const uint32_t width = picture.GetWidth(), height = picture.GetHeight(), pitch = picture.GetPitch();
    uint32_t total = 0, drawn = 0, hidden = 0, painted = 0, between = 0, climbed = 0;
    for (uint32_t y = 0; y < height; y += GetRowStep(picture), total += width) {
        const uint8_t *pixel = picture.GetData() + size_t(y) * pitch;
        for (uint32_t x = 0; x < width; ++x, pixel += 4) {
            const int alpha = pixel[3];
            drawn += alpha >= kReference;
            hidden += alpha < kHidden;
            between += alpha >= kHidden && alpha < kSolid;
            for (const uint8_t *other : {x ? pixel - 4 : pixel, y ? pixel - pitch : pixel}) {
                const int change =
                    std::abs(pixel[0] - other[0]) + std::abs(pixel[1] - other[1]) + std::abs(pixel[2] - other[2]);
                painted += alpha < kHidden && other[3] < kHidden && change >= kNoise;
                climbed += uint32_t(std::abs(alpha - other[3]));
            }
        }
    }
    return {.hidesColor = hidden && painted * 2 <= hidden,
            .alphaCoverage = climbed > between * kSteep ? float(drawn) / float(total) : 0};
}

void PreserveAlphaCoverage(SurfaceData &level, float share) {
    const int reference = share > 0 ? FindReference(level, share) : kReference;
    if (reference == kReference) return;
    // If too little would be drawn, scale alpha up. If too much would be drawn, scale 255 - alpha up. In both cases
    // opaque pixels stay opaque, which matters if the image is blended.
    const int mirror = reference > kReference ? 255 : 0, unit = mirror ? 256 - reference : reference;
    std::array<uint8_t, 256> scaled;
    for (int value = 0; value < 256; ++value)
        scaled[size_t(value ^ mirror)] = uint8_t(std::min(255, (value * kReference + unit / 2) / unit) ^ mirror);
    for (uint32_t y = 0; y < level.GetHeight(); ++y) {
        uint8_t *alpha = level.GetData() + size_t(y) * level.GetPitch() + 3;
        for (uint32_t x = 0; x < level.GetWidth(); ++x, alpha += 4) *alpha = scaled[*alpha];
    }
}

bool HasMatteColor(const SurfaceData &picture, bool mayBePremultiplied) {
    if (!EndsWithAlpha(picture.GetPixelFormat())) return false;
    uint32_t filled = 0, painted = 0;
    bool isStraight = false;
    for (uint32_t y = 0; y < picture.GetHeight(); y += GetRowStep(picture)) {
        const uint8_t *pixel = picture.GetData() + size_t(y) * picture.GetPitch();
        for (uint32_t x = 0; x < picture.GetWidth(); ++x, pixel += 4) {
            const auto [least, most] = std::minmax({pixel[0], pixel[1], pixel[2]});
            const uint8_t alpha = pixel[3];
            if (!alpha) ++(most == 0 || least == 255 ? filled : painted);
            mayBePremultiplied |= alpha > 0 && alpha < 255;
            isStraight |= most > alpha;
        }
    }
    return painted * 16 < filled && (isStraight || !mayBePremultiplied);
}

} // namespace kivo::image
