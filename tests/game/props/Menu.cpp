#include "engine/kvimage/PixelFormats.h"
#include "engine/kvimage/SurfaceDataBitmap.h"
#include "tests/game/props/Assets.h"

#include <algorithm>
#include <cmath>

namespace kivo::props {

namespace {

constexpr uint32_t kSide = 24; // pixels; a corner fits into the third that is never stretched

// A square with round corners and a rim of one pixel. Colours are 0xAARRGGBB.
std::string MakePlate(float radius, uint32_t fill, uint32_t rim) {
    const auto pixels = image::SurfaceDataBitmap::Create(kSide, kSide, image::PF_A8R8G8B8, 2);
    auto beyondStraight = [radius](uint32_t at) {
        return std::max(0.f, std::abs(float(at) + 0.5f - kSide / 2.f) - (kSide / 2.f - radius));
    };
    for (uint32_t y = 0; y < kSide; ++y)
        for (uint32_t x = 0; x < kSide; ++x) {
            const float depth = radius - std::hypot(beyondStraight(x), beyondStraight(y));
            const float covered = std::clamp(depth + 0.5f, 0.f, 1.f), filled = std::clamp(depth - 0.5f, 0.f, 1.f);
            for (uint32_t channel = 0; channel < 4; ++channel) {
                const float value =
                    std::lerp(float(rim >> 8 * channel & 0xff), float(fill >> 8 * channel & 0xff), filled);
                pixels->GetData()[y * pixels->GetPitch() + 4 * x + channel] =
                    uint8_t(channel == 3 ? value * covered : value);
            }
        }
    uint32_t size = 0;
    const image::SharedBytes file = pixels->Save(image::ImageFileType::PNG, size);
    return {reinterpret_cast<const char *>(file.get()), size};
}

} // namespace

void AddMenu(Assets &assets) {
    assets["menu/panel.png"] = MakePlate(8, 0xd00a121c, 0xa060d6be);
    assets["menu/well.png"] = MakePlate(5, 0xff060b12, 0xff2a4a50);
    assets["menu/row.png"] = MakePlate(5, 0xff1a2a38, 0xff1a2a38);
    assets["menu/button.png"] = MakePlate(5, 0xff60d6be, 0xff8cecd8);
    assets["menu/pressed.png"] = MakePlate(5, 0xff2f7d74, 0xff2f7d74);
}

} // namespace kivo::props
