#pragma once

#include "engine/kvimage/PixelFormats.h"
#include "engine/kvimage/SurfaceDataBitmap.h"

#include <algorithm>
#include <cstring>
#include <string>

namespace kivo::samples {

// A white .png. `alphaAt` gets x and y from -1 to 1.
std::string PaintSpot(auto alphaAt) {
    constexpr uint32_t kSize = 64;
    const auto pixels = image::SurfaceDataBitmap::Create(kSize, kSize, image::PF_A8R8G8B8, 2);
    for (uint32_t row = 0; row < kSize; ++row) {
        for (uint32_t column = 0; column < kSize; ++column) {
            const float alpha = alphaAt(2.f * float(column) / (kSize - 1) - 1, 2.f * float(row) / (kSize - 1) - 1);
            const uint32_t color = uint32_t(std::clamp(alpha, 0.f, 1.f) * 255) << 24 | 0xFFFFFF;
            std::memcpy(pixels->GetData() + row * pixels->GetPitch() + 4 * column, &color, 4);
        }
    }
    uint32_t size = 0;
    const image::SharedBytes file = pixels->Save(image::ImageFileType::PNG, size);
    return {reinterpret_cast<const char *>(file.get()), size};
}

} // namespace kivo::samples
