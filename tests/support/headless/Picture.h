#pragma once

#include <cstdint>
#include <iosfwd>
#include <memory>
#include <string>
#include <vector>

namespace kivo::device {
class KivoDevice;
}
namespace kivo::image {
class SurfaceData;
}

namespace kivo::tests {

// 0xRRGGBB; an alpha in front of it is dropped. Two are equal when no channel differs by more than either one's
// tolerance.
struct Rgb {
    uint32_t value;
    int tolerance;

    constexpr Rgb(uint32_t rgb, int allowed = 0) : value(rgb & 0xffffff), tolerance(allowed) {}
    friend bool operator==(const Rgb &a, const Rgb &b);
    friend std::ostream &operator<<(std::ostream &out, const Rgb &color);
};

// What was drawn, in pixels from the top left:
//
//     EXPECT_EQ(picture.At(10, 4), Rgb(0xff8000, 2));
//     EXPECT_EQ(picture.Letters(4, 2), "rr.. ..bb");
class Picture {
public:
    Picture() = default;
    explicit Picture(const image::SurfaceData &pixels);
    // Empty until the device presents its next frame.
    static std::shared_ptr<Picture> Request(device::KivoDevice &device);

    uint32_t GetWidth() const { return width_; }
    uint32_t GetHeight() const { return height_; }
    // These throw outside the picture, which fails the test.
    Rgb At(uint32_t x, uint32_t y) const { return Argb(x, y); }
    uint32_t Argb(uint32_t x, uint32_t y) const;
    // Pixels of that colour.
    uint32_t Count(Rgb color) const;
    // The middles of so many equal parts, row by row: r, g, b, c, m, y, w for the full colours, '.' for black and '?'
    // for all else.
    std::string Letters(uint32_t columns, uint32_t rows) const;
    // As PNG, to look at.
    bool Save(const std::string &path) const;

private:
    uint32_t width_ = 0;
    uint32_t height_ = 0;
    std::vector<uint32_t> pixels_;
};

} // namespace kivo::tests
