#include "tests/game/props/Assets.h"
#include "tests/support/Pictures.h"

namespace kivo::props {

namespace {

constexpr uint32_t kSide = 24; // pixels; a corner is smaller than a third, so it is never stretched

// A square with round corners and a border of one pixel. Colors are 0xAARRGGBB.
std::string MakePlate(float radius, uint32_t fill, uint32_t rim) {
    const auto beyondStraight = [radius](float at) {
        return std::max(0.f, std::abs(at + 0.5f - kSide / 2.f) - (kSide / 2.f - radius));
    };
    return tests::PaintSprite(kSide, kSide, [&](float column, float row) {
        const float depth = radius - std::hypot(beyondStraight(column), beyondStraight(row));
        const float covered = std::clamp(depth + 0.5f, 0.f, 1.f), filled = std::clamp(depth - 0.5f, 0.f, 1.f);
        uint32_t color = 0;
        for (const int shift : {0, 8, 16, 24}) {
            const float value = std::lerp(float(rim >> shift & 0xff), float(fill >> shift & 0xff), filled);
            color |= uint32_t(shift == 24 ? value * covered : value) << shift;
        }
        return color;
    });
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
