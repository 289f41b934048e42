#include "engine/kvimage/Surface.h"
#include "engine/kvimage/SurfaceDataBitmap.h"

#include <algorithm>

namespace kivo::image {

namespace {

bool HasByteChannels(PixelFormat format) {
    PixelFormatDesc desc;
    const auto isByte = [](const ChannelDesc &c) { return c == ChannelDesc{c.kind, 8, false, false}; };
    return format.Decode(desc) && !desc.compressed &&
           std::all_of(desc.channels.begin(), desc.channels.begin() + format.GetChannelCount(), isByte);
}

// The mean of each four pixels.
template <size_t channels>
void Halve(const SurfaceData &from, SurfaceData &to) {
    const size_t pitch = from.GetPitch(), width = to.GetWidth();
    for (size_t y = 0; y < to.GetHeight(); ++y) {
        const uint8_t *in = from.GetData() + 2 * y * pitch;
        uint8_t *__restrict out = to.GetData() + y * to.GetPitch();
        for (size_t x = 0; x < width; ++x, in += 2 * channels, out += channels)
            for (size_t i = 0; i < channels; ++i)
                out[i] = uint8_t((in[i] + in[channels + i] + in[pitch + i] + in[pitch + channels + i] + 2) / 4);
    }
}

// The same, but a colour counts by its alpha, the last of the bytes: what lies behind the transparent pixels would give
// leaves a fringe. It still counts a little, for some pictures keep something else there.
void HalveWithAlpha(const SurfaceData &from, SurfaceData &to) {
    constexpr float kLeastWeight = 8;
    const size_t pitch = from.GetPitch(), width = to.GetWidth();
    for (size_t y = 0; y < to.GetHeight(); ++y) {
        const uint8_t *in = from.GetData() + 2 * y * pitch;
        uint8_t *__restrict out = to.GetData() + y * to.GetPitch();
        for (size_t x = 0; x < width; ++x, in += 8, out += 4) {
            const uint8_t *a = in, *b = in + 4, *c = in + pitch, *d = c + 4;
            const float alpha = float(a[3] + b[3] + c[3] + d[3]), share = 1 / (alpha + 4 * kLeastWeight);
            const float wa = (float(a[3]) + kLeastWeight) * share, wb = (float(b[3]) + kLeastWeight) * share,
                        wc = (float(c[3]) + kLeastWeight) * share, wd = (float(d[3]) + kLeastWeight) * share;
            for (size_t i = 0; i < 3; ++i)
                out[i] = uint8_t(float(a[i]) * wa + float(b[i]) * wb + float(c[i]) * wc + float(d[i]) * wd + 0.5f);
            out[3] = uint8_t(alpha / 4 + 0.5f);
        }
    }
}

} // namespace

// The filter of FreeImage takes four times as long, so only odd sides and other pixels go there.
std::shared_ptr<SurfaceData> ResizeToNextMip(const SurfaceData &data) {
    constexpr void (*kHalve[])(const SurfaceData &, SurfaceData &) = {Halve<1>, Halve<2>, Halve<3>, Halve<4>};
    const PixelFormat format = data.GetPixelFormat();
    const uint32_t width = data.GetWidth(), height = data.GetHeight();
    if (width <= 1 && height <= 1) return nullptr;
    if (width % 2 || height % 2 || !HasByteChannels(format)) return data.Resize(HalfSize(width), HalfSize(height));
    std::shared_ptr<SurfaceData> half = SurfaceDataBitmap::Create(width / 2, height / 2, format, 2);
    ChannelDesc last; // of a pixel's bytes
    format.DecodeChannel(0, last);
    const bool endsWithAlpha = last.kind == ChannelKind::A && format.GetChannelCount() == 4;
    if (half) (endsWithAlpha ? HalveWithAlpha : kHalve[format.GetChannelCount() - 1])(data, *half);
    return half;
}

} // namespace kivo::image
