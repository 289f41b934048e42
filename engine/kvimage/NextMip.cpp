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

} // namespace

// The filter of FreeImage takes four times as long, so only odd sides and other pixels go there.
std::shared_ptr<SurfaceData> ResizeToNextMip(const SurfaceData &data) {
    constexpr void (*kHalve[])(const SurfaceData &, SurfaceData &) = {Halve<1>, Halve<2>, Halve<3>, Halve<4>};
    const uint32_t width = data.GetWidth(), height = data.GetHeight();
    if (width <= 1 && height <= 1) return nullptr;
    if (width % 2 || height % 2 || !HasByteChannels(data.GetPixelFormat()))
        return data.Resize(HalfSize(width), HalfSize(height));
    std::shared_ptr<SurfaceData> half = SurfaceDataBitmap::Create(width / 2, height / 2, data.GetPixelFormat(), 2);
    if (half) kHalve[data.GetPixelFormat().GetChannelCount() - 1](data, *half);
    return half;
}

} // namespace kivo::image
