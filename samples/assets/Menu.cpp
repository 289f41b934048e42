#include "samples/assets/Forms.h"
#include "tests/support/Pictures.h"

namespace kivo::samples {

namespace {

struct Round {
    Vector2 middle, half; // pixels
    float radius;
    uint32_t color; // 0xAARRGGBB

    // Returns how much of a pixel the rounded rectangle covers.
    float Cover(float column, float row) const {
        const float x = std::max(std::abs(column + 0.5f - middle.x) - half.x + radius, 0.f);
        const float y = std::max(std::abs(row + 0.5f - middle.y) - half.y + radius, 0.f);
        return std::clamp(radius - std::hypot(x, y) + 0.5f, 0.f, 1.f);
    }
};

// Paints the rectangles over each other, the last one on top.
std::string Paint(uint32_t width, uint32_t height, const std::vector<Round> &rounds) {
    return tests::PaintSprite(width, height, [&](float column, float row) {
        uint32_t below = rounds[0].color & 0xFFFFFF;
        for (const Round &round : rounds) {
            const float cover = round.Cover(column, row) * float(round.color >> 24) / 255;
            const float alpha = float(below >> 24) / 255, sum = cover + alpha * (1 - cover);
            const float share = sum > 0 ? cover / sum : 0;
            uint32_t mixed = uint32_t(std::lround(sum * 255)) << 24;
            for (const int shift : {0, 8, 16})
                mixed |= uint32_t(std::lround(
                             std::lerp(float(below >> shift & 255), float(round.color >> shift & 255), share)))
                         << shift;
            below = mixed;
        }
        return below;
    });
}

// The table for the stage "color_grading": n pixels wide and n * n high. Shadows turn towards blue, lights towards
// gold.
std::string PaintLook() {
    constexpr int kSide = 16;
    return tests::PaintPicture(kSide, kSide * kSide, false, [](float u, float v) {
        const int row = int(v * kSide * kSide);
        const Vector3 color = Vector3{std::round(u * kSide), float(row % kSide), float(row / kSide)} / (kSide - 1);
        const float grey = color.Dot({0.3f, 0.59f, 0.11f});
        const Vector3 rich = Vector3{1, 1, 1} * grey + (color - Vector3{1, 1, 1} * grey) * 1.16f;
        const Vector3 tint = Vector3{-0.025f, 0.0f, 0.035f} * (1 - grey) + Vector3{0.04f, 0.012f, -0.045f} * grey;
        const auto curve = [](float x) { return std::lerp(x, tests::Ramp(0, 1, x), 0.35f); };
        return Vector3{curve(rich.x), curve(rich.y), curve(rich.z)} + tint;
    });
}

} // namespace

void AddMenu(Assets &assets) {
    constexpr uint32_t kNight = 0xC0181420, kDusk = 0xFF51465A, kGold = 0xFFF0B050, kAmber = 0xFFB07028,
                       kCream = 0xFFFFF2D8;
    assets["menu/panel.png"] = Paint(30, 30, {{{15, 15}, {15, 15}, 10, kNight}});
    // A row with a switch at its right end.
    assets["menu/off.png"] = Paint(160, 24, {{{140, 12}, {14, 7}, 7, kDusk}, {{133, 12}, {5, 5}, 5, 0xFFB8ACB4}});
    assets["menu/on.png"] = Paint(160, 24, {{{140, 12}, {14, 7}, 7, kGold}, {{147, 12}, {5, 5}, 5, kCream}});
    assets["menu/button.png"] = Paint(24, 24, {{{12, 12}, {12, 12}, 7, kDusk}});
    assets["menu/pressed.png"] = Paint(24, 24, {{{12, 12}, {12, 12}, 7, kAmber}});
    assets["menu/look.dds"] = PaintLook();
}

} // namespace kivo::samples
