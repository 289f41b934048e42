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

// A color, 0xRRGGBB; ignores alpha in the top byte. Two colors are equal if no channel differs by more than the larger
// of their tolerances.
struct Rgb {
    uint32_t value;
    int tolerance;

    constexpr Rgb(uint32_t rgb, int allowed = 0) : value(rgb & 0xffffff), tolerance(allowed) {}
    friend bool operator==(const Rgb &a, const Rgb &b);
    friend std::ostream &operator<<(std::ostream &out, const Rgb &color);
};

// An image of what was drawn. Pixels count from the top left:
//
//     EXPECT_EQ(picture.At(10, 4), Rgb(0xff8000, 2));
//     EXPECT_EQ(picture.Letters(4, 2), "rr.. ..bb");
class Picture {
public:
    Picture() = default;
    explicit Picture(const image::SurfaceData &pixels);
    // Requests a picture of the next frame. The result stays empty until the device presents that frame.
    static std::shared_ptr<Picture> Request(device::KivoDevice &device);

    uint32_t GetWidth() const { return width_; }
    uint32_t GetHeight() const { return height_; }
    // These throw if the pixel is outside of the picture, which fails the test.
    Rgb At(uint32_t x, uint32_t y) const { return Argb(x, y); }
    uint32_t Argb(uint32_t x, uint32_t y) const;
    // Counts the pixels of this color.
    uint32_t Count(Rgb color) const;
    // Divides the picture into a grid, and returns a letter for the color at the center of each cell, row by row: r, g,
    // b, c, m, y, w for pure colors, '.' for black, '?' for anything else.
    std::string Letters(uint32_t columns, uint32_t rows) const;
    // Saves a PNG file, for debugging.
    bool Save(const std::string &path) const;

private:
    uint32_t width_ = 0;
    uint32_t height_ = 0;
    std::vector<uint32_t> pixels_;
};

} // namespace kivo::tests
