#include "engine/kvimage/PixelFormats.h"
#include "engine/kvimage/SurfaceDataBitmap.h"
#include "samples/assets/Assets.h"
#include "tests/support/Files2D.h"

#include <cmath>

namespace kivo::samples {

using namespace tests;

namespace {

// White shapes, which the script tints, side by side in one picture.
class Atlas {
public:
    // `getOpacity` is asked for the middle of each pixel, counted from that of the square.
    void Paint(const std::string &name, uint32_t side, const std::function<float(float, float)> &getOpacity) {
        for (uint32_t y = 0; y < side; ++y)
            for (uint32_t x = 0; x < side; ++x) {
                const float middle = float(side - 1) / 2, opacity = getOpacity(float(x) - middle, float(y) - middle);
                pixels_->GetData()[y * pixels_->GetPitch() + 4 * (left_ + x) + 3] =
                    uint8_t(255 * std::clamp(opacity, 0.f, 1.f));
            }
        clips_.push_back({name, float(left_), 0, float(side), float(side)});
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
        for (size_t byte = 0; byte < pixels->GetPitch() * kHeight; ++byte)
            pixels->GetData()[byte] = byte % 4 < 3 ? 255 : 0;
        return pixels;
    }

    const std::shared_ptr<image::SurfaceDataBitmap> pixels_ = MakeClear();
    std::vector<Clip> clips_;
    uint32_t left_ = 0;
};

// From 0 to 1 within a pixel of where `inside` is 0.
float Edge(float inside) { return std::clamp(inside + 0.5f, 0.f, 1.f); }

// How far the point lies inside a square with round corners.
float InSquare(float x, float y, float half, float radius) {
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
    // Both look along x.
    atlas.Paint("arrow", 16, [](float x, float y) {
        return Edge(std::min((7 - x) * 0.38f - std::abs(y) * 0.92f, x + 3 + std::abs(y) * 0.6f));
    });
    atlas.Paint("gaze", 64, [](float x, float y) {
        const float far = std::min(std::hypot(x + 32, y) / 62, 1.f);
        return Edge((x + 32) * 0.45f - std::abs(y) * 0.89f) * (1 - far) * (1 - far);
    });
    atlas.AddTo(assets);
}

} // namespace kivo::samples
