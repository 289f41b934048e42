/*
 * Paints white shapes into one texture, with the picture in the alpha channel alone, and stores it
 * with files that refer to it: a texture group, a sprite, a color animation and a particle
 * emitter. Each shape is a function that turns a pixel's offset from the middle into an opacity,
 * mostly by way of a signed distance that `Edge` softens. `Atlas` places the shapes from left to
 * right and remembers their rectangles, so its files can only be written after the last shape is
 * painted. The other files find the shapes by the names given to `Paint`.
 */
#include "engine/kvimage/PixelFormats.h"
#include "engine/kvimage/SurfaceDataBitmap.h"
#include "tests/game/props/Assets.h"
#include "tests/support/Files2D.h"

#include <algorithm>
#include <cmath>
#include <functional>

namespace kivo::props {

using namespace tests;

namespace {

// White shapes, side by side in one texture. Scripts tint them.
class Atlas {
public:
    // `getOpacity` is called with the center of each pixel, relative to the center of the square.
    void Paint(const std::string &name, uint32_t side, const std::function<float(float, float)> &getOpacity) {
        for (uint32_t y = 0; y < side; ++y)
            for (uint32_t x = 0; x < side; ++x) {
                // For a side of 24 the middle is 11.5, so the offsets run from -11.5 to 11.5 and
                // no pixel lies exactly at 0.
                const float middle = float(side - 1) / 2, opacity = getOpacity(float(x) - middle, float(y) - middle);
                // Byte 3 of a pixel is its alpha. The color bytes keep the white from `MakeClear`.
                pixels_->GetData()[y * pixels_->GetPitch() + 4 * (left_ + x) + 3] =
                    uint8_t(255 * std::clamp(opacity, 0.f, 1.f));
            }
        clips_.push_back({name, float(left_), 0, float(side), float(side)});
        // Two clear columns keep a filtered shape from picking up its neighbor. All shapes share
        // one row of 1024 pixels; with the present ones `left_` ends at 874.
        left_ += side + 2;
    }

    void AddTo(Assets &assets) const {
        uint32_t size = 0;
        const image::SharedBytes file = pixels_->Save(image::ImageFileType::PNG, size);
        assets["panel/parts.png"].assign(reinterpret_cast<const char *>(file.get()), size);
        assets["panel/parts.txg"] = EncodeTextXml(InFile(MakeTextureGroup("parts.png", clips_)));
    }

private:
    static std::shared_ptr<image::SurfaceDataBitmap> MakeClear() {
        constexpr uint32_t kWidth = 1024, kHeight = 256;
        auto pixels = image::SurfaceDataBitmap::Create(kWidth, kHeight, image::PF_A8R8G8B8, 2);
        // Clear pixels are white too, otherwise filtering would darken the rims of the shapes.
        for (size_t byte = 0; byte < pixels->GetPitch() * kHeight; ++byte)
            pixels->GetData()[byte] = byte % 4 < 3 ? 255 : 0;
        return pixels;
    }

    const std::shared_ptr<image::SurfaceDataBitmap> pixels_ = MakeClear();
    std::vector<ImageClip> clips_;
    uint32_t left_ = 0;
};

// Anti-aliasing: changes from 0 to 1 within a pixel around `inside` = 0.
float Edge(float inside) { return std::clamp(inside + 0.5f, 0.f, 1.f); }

// Distance of the point from the edge of a square with round corners. Positive inside.
float InSquare(float x, float y, float half, float radius) {
    // Both are measured from the center of the corner's circle, so they are negative in the inner
    // part. There the last term adds the depth: for half = 11 and radius = 2 the center gives 2 -
    // 0 + 9 = 11.
    const float across = std::abs(x) - half + radius, down = std::abs(y) - half + radius;
    return radius - std::hypot(std::max(across, 0.f), std::max(down, 0.f)) - std::min(std::max(across, down), 0.f);
}

} // namespace

void AddPanel(Assets &assets) {
    Atlas atlas;
    atlas.Paint("board", 136, [](float x, float y) { return Edge(InSquare(x, y, 68, 10)); });
    atlas.Paint("crate", 24, [](float x, float y) {
        const float inside = InSquare(x, y, 11, 2);
        return Edge(inside) * (1 - 0.45f * Edge(inside - 2.5f));
    });
    // Both point along x.
    atlas.Paint("arrow", 16, [](float x, float y) {
        // The smaller of two distances: to the slanted sides that meet at x = 7, and to a notched
        // back that starts at x = -3 in the middle and reaches farther back at the sides.
        return Edge(std::min((7 - x) * 0.38f - std::abs(y) * 0.92f, x + 3 + std::abs(y) * 0.6f));
    });
    atlas.Paint("gaze", 64, [](float x, float y) {
        // Fades to 0 at 62 pixels from the tip, just before the right border of the square.
        const float far = std::min(std::hypot(x + 32, y) / 62, 1.f);
        return Edge((x + 32) * 0.45f - std::abs(y) * 0.89f) * (1 - far) * (1 - far);
    });
    atlas.Paint("spark", 16, [](float x, float y) { return std::pow(std::max(1 - std::hypot(x, y) / 8, 0.f), 1.5f); });

    // A ring that grows and becomes thinner.
    constexpr int kPingFrames = 16;
    std::vector<std::string> ping;
    for (int frame = 0; frame < kPingFrames; ++frame) {
        // The radius goes from 3 to almost 16, fast at first and then slower. `left` also fades
        // the ring, down to 1/16 in the last frame.
        const float left = 1 - float(frame) / kPingFrames, radius = 16 - 13 * left * left;
        atlas.Paint(ping.emplace_back("ping" + std::to_string(frame)), 36,
                    [=](float x, float y) { return Edge(0.7f - std::abs(std::hypot(x, y) - radius)) * left; });
    }
    atlas.AddTo(assets);
    assets["panel/ping.xml"] = EncodeTextXml(InFile(MakeSprite("panel/parts.txg", ping, 900, true)));

    assets["panel/breath.xml"] =
        EncodeTextXml(InFile(MakeAnimation("Color", {{"CycleType", "turn_back"}, {"AttachType", "alpha"}},
                                           {{{"Color", "220,0,0,0"}}, {{"Time", 1200.f}, {"Color", "90,0,0,0"}}})));

    const XmlAttributes sparks = {{"ParticlePerSec", 36u},     {"LifeTimeMin", 700.f},
                                  {"LifeTimeMax", 1500.f},     {"SpeedMin", 2.f},
                                  {"SpeedMax", 9.f},           {"SpreadRange", 3.14f},
                                  {"StartSize", 3.5f},         {"EndSize", 1.f},
                                  {"SizeVar", 0.5f},           {"StartColor", "255,255,214,130"},
                                  {"EndColor", "0,255,90,30"}, {"BlendMode", 1}};
    assets["panel/sparks.xml"] = EncodeTextXml(InFile(MakeEmitter("panel/parts.txg|spark", sparks)));
}

} // namespace kivo::props
