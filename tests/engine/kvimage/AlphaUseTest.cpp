#include "engine/kvimage/PixelFormats.h"
#include "engine/kvimage/Pyramid.h"
#include "engine/kvimage/Surface.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <functional>

namespace kivo::image {
namespace {

using Painter = std::function<uint32_t(uint32_t x, uint32_t y)>; // 0xaarrggbb

std::shared_ptr<Pyramid> PaintLevels(uint32_t width, uint32_t height, const Painter &paint) {
    const auto surface = std::make_shared<Surface>(width, height, PF_A8R8G8B8, 2);
    SurfaceData &data = *surface->GetData();
    for (uint32_t y = 0; y < height; ++y)
        for (uint32_t x = 0; x < width; ++x) {
            const uint32_t pixel = paint(x, y);
            std::memcpy(data.GetData() + size_t(y) * data.GetPitch() + 4 * x, &pixel, sizeof pixel);
        }
    const std::shared_ptr<Pyramid> levels = Pyramid::Create(surface, false);
    EXPECT_TRUE(levels->GenerateMipmaps());
    return levels;
}

void ForEachPixel(const Pyramid &levels, uint32_t level, const std::function<void(const uint8_t *)> &look) {
    const SurfaceData &data = *levels.GetSurface(level)->GetData();
    for (uint32_t y = 0; y < data.GetHeight(); ++y)
        for (uint32_t x = 0; x < data.GetWidth(); ++x) look(data.GetData() + size_t(y) * data.GetPitch() + 4 * x);
}

// Returns the mean of each channel: blue, green, red, alpha.
std::array<double, 4> GetMeans(const Pyramid &levels, uint32_t level) {
    std::array<double, 4> means{};
    const auto surface = levels.GetSurface(level);
    ForEachPixel(levels, level, [&](const uint8_t *pixel) {
        for (size_t i = 0; i < 4; ++i) means[i] += pixel[i] / double(surface->GetWidth() * surface->GetHeight());
    });
    return means;
}

double GetDrawnShare(const Pyramid &levels, uint32_t level) {
    const auto surface = levels.GetSurface(level);
    uint32_t drawn = 0;
    ForEachPixel(levels, level, [&](const uint8_t *pixel) { drawn += pixel[3] >= 128; });
    return drawn / double(surface->GetWidth() * surface->GetHeight());
}

// True inside of small leaves all over the image. They cover `fifths` / 5 of it.
bool IsLeaf(uint32_t x, uint32_t y, uint32_t fifths = 1) {
    return ((x / 5 * 7919 ^ y / 3 * 104729) * 2654435761 >> 16) % 5 < fifths;
}

constexpr struct { uint32_t width, height; } kSizes[] = {{128, 128}, {125, 93}, {64, 31}, {3, 5}, {7, 1}};

TEST(AlphaUse, SmallerLevelsOfLeavesHaveNoFringe) {
    for (const auto &[width, height] : kSizes)
        for (const uint32_t behind : {0x000000u, 0xffffffu}) {
            const auto levels =
                PaintLevels(width, height, [&](uint32_t x, uint32_t y) { return IsLeaf(x, y) ? 0xff40c020 : behind; });
            for (uint32_t level = 1; level < levels->GetLevelCount(); ++level) {
                const uint32_t side = levels->GetSurface(level)->GetWidth();
                uint32_t position = 0;
                ForEachPixel(*levels, level, [&](const uint8_t *pixel) {
                    // The device interpolates between the two.
                    const bool isBeside = position++ % side && pixel[-1] >= 128;
                    if (pixel[3] < 128 && !isBeside) return;
                    EXPECT_NEAR(pixel[0], 0x20, 20) << width << " " << height << " " << level;
                    EXPECT_NEAR(pixel[1], 0xc0, 20) << width << " " << height << " " << level;
                    EXPECT_NEAR(pixel[2], 0x40, 20) << width << " " << height << " " << level;
                });
            }
        }
}

TEST(AlphaUse, SmallerLevelsOfLeavesKeepTheirDensity) {
    constexpr struct {
        uint32_t fifths;
        double most;
    } kKinds[] = {{1, 1.6}, {3, 1.2}};
    for (const auto &[fifths, most] : kKinds)
        for (const auto &[width, height] : kSizes) {
            const auto levels =
                PaintLevels(width, height, [fifths](uint32_t x, uint32_t y) { return IsLeaf(x, y, fifths) ? ~0u : 0; });
            const double wanted = GetDrawnShare(*levels, 0);
            for (uint32_t level = 1; std::min(width, height) >> level >= 8; ++level) {
                EXPECT_GT(GetDrawnShare(*levels, level), 0.9 * wanted) << fifths << " " << width << " " << level;
                EXPECT_LT(GetDrawnShare(*levels, level), most * wanted) << fifths << " " << width << " " << level;
            }
        }
}

TEST(AlphaUse, SmallerLevelsOfARoundedCardStaySolid) {
    const auto levels = PaintLevels(300, 420, [](uint32_t x, uint32_t y) {
        const double right = std::max(0., std::abs(x - 149.5) - 128), down = std::max(0., std::abs(y - 209.5) - 188);
        return uint32_t(std::clamp(22.5 - std::hypot(right, down), 0., 1.) * 255) << 24 | 0xf0e0d0;
    });
    for (uint32_t level = 1; level < 7; ++level) {
        const SurfaceData &data = *levels->GetSurface(level)->GetData();
        EXPECT_EQ(data.GetData()[data.GetHeight() / 2 * data.GetPitch() + data.GetWidth() / 2 * 4 + 3], 255) << level;
    }
}

TEST(AlphaUse, SmallerLevelsOfOtherImagesKeepTheirMean) {
    const struct {
        const char *name;
        Painter paint;
        size_t channels; // that are compared
    } kRows[] = {
        {"smoke",
         [](uint32_t x, uint32_t y) {
             const double distance = std::hypot(double(x) - 62, double(y) - 46) / 46;
             return uint32_t(std::max(0., 1 - distance) * 255) << 24 | 0x808080;
         },
         4},
        {"a wall that shines between its stones",
         [](uint32_t x, uint32_t y) {
             const uint32_t grain = (x * 7 + y * 13) % 11 * 0x030303;
             return (x % 8 && y % 8 ? 0x00c04020 : 0xff808080) + grain;
         },
         3},
    };
    for (const auto &[name, paint, channels] : kRows)
        for (const auto &[width, height] : kSizes) {
            if (width < 64) continue;
            const auto levels = PaintLevels(width, height, paint);
            const std::array<double, 4> wanted = GetMeans(*levels, 0);
            for (uint32_t level = 1; level < levels->GetLevelCount(); ++level)
                for (size_t i = 0; i < channels; ++i)
                    EXPECT_NEAR(GetMeans(*levels, level)[i], wanted[i], 3) << name << " " << width << " " << level;
        }
}

// A yellow dot, and the color that the transparent pixels around it must get.
TEST(AlphaUse, TransparentPixelsGetTheColorBesideThem) {
    constexpr uint32_t kYellow = 0xffffd030, kBeside = 0x00ffd030;
    const auto paintDot = [](uint32_t edge, uint32_t behind) {
        return [=](uint32_t x, uint32_t y) {
            const double distance = std::hypot(double(x) - 16, double(y) - 16);
            return distance < 8 ? kYellow : distance < 9 ? edge : behind;
        };
    };
    const struct {
        const char *name;
        uint32_t edge, behind;
        bool mayBePremultiplied;
        uint32_t wanted;
    } kRows[] = {
        {"soft on black", 0x80ffd030, 0, true, kBeside},
        {"soft on white", 0x80ffd030, 0x00ffffff, true, kBeside},
        {"hard", kYellow, 0, false, kBeside},
        {"hard, and maybe premultiplied", kYellow, 0, true, 0},
        {"premultiplied", 0x80806818, 0, false, 0},
        {"another colour behind, as of a second layer", 0x80ffd030, 0x00ff0000, false, 0x00ff0000},
    };
    for (const auto &row : kRows) {
        const auto levels = PaintLevels(32, 32, paintDot(row.edge, row.behind));
        FixAlphaEdges(*levels->GetSurface(0)->GetData(), row.mayBePremultiplied);
        uint32_t beside, far;
        const SurfaceData &data = *levels->GetSurface(0)->GetData();
        std::memcpy(&beside, data.GetData() + 16 * data.GetPitch() + 4 * (16 + 9), 4);
        std::memcpy(&far, data.GetData(), 4);
        EXPECT_EQ(beside, row.wanted) << row.name;
        EXPECT_EQ(far, row.behind) << row.name;
    }
}

} // namespace
} // namespace kivo::image
