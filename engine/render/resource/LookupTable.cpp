#include "engine/render/resource/LookupTable.h"

#include "engine/common/log/LogPrint.h"
#include "engine/kvimage/Pyramid.h"
#include "engine/kvimage/Surface.h"
#include "engine/kvimage/Volume.h"
#include "engine/render/resource/PixelRows.h"

#include <bit>

namespace kivo::render {
namespace {

// Edge length of the cube whose slices fill the picture. 0 if there is none.
uint32_t FindEdge(uint32_t width, uint32_t height) {
    if (uint64_t(width) * width == height) return width;
    const uint32_t edge = width == height && width ? 1u << 2 * (std::bit_width(width) - 1) / 3 : 0;
    return uint64_t(edge) * edge * edge == uint64_t(width) * height ? edge : 0;
}

} // namespace

std::shared_ptr<image::Pyramid> MakeLookupTable(const image::Pyramid &picture, const char *name,
                                                image::PixelFormat format) {
    const auto surface = picture.GetSurface(0);
    std::shared_ptr<image::SurfaceData> pixels = surface ? surface->GetData() : nullptr;
    const uint32_t edge = pixels ? FindEdge(pixels->GetWidth(), pixels->GetHeight()) : 0;
    if (!edge) {
        common::LogError("create 3d lut error, size not matched %s, %d, %d", name, pixels ? int(pixels->GetWidth()) : 0,
                         pixels ? int(pixels->GetHeight()) : 0);
        return nullptr;
    }
    if (format && format != pixels->GetPixelFormat()) pixels = pixels->Convert(format);
    std::vector<std::shared_ptr<image::SurfaceData>> slices;
    const uint32_t columns = surface->GetWidth() / edge;
    for (uint32_t i = 0; pixels && i < edge; ++i)
        slices.push_back(CopyPixels(*pixels, {int(i % columns * edge), int(i / columns * edge),
                                              int((i % columns + 1) * edge), int((i / columns + 1) * edge)}));
    const auto volume = !slices.empty() && slices[0] ? image::VolumeData::Join(slices) : nullptr;
    if (volume) return image::Pyramid::Create(std::make_shared<image::Volume>(volume), false);
    common::LogError("create 3d lut error %s", name);
    return nullptr;
}

} // namespace kivo::render
