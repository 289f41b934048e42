/*
 * Turns a captured or loaded surface into a gapless array of 32-bit ARGB pixels and answers
 * questions about it. A request hands the device a callback that shares a picture with the caller,
 * and the callback fills that picture in place once the frame arrives. Color queries use the
 * tolerant comparison of Rgb, which ignores alpha, while Argb returns it.
 */
#include "tests/support/headless/Picture.h"

#include "engine/device/KivoDevice.h"
#include "engine/kvimage/PixelFormats.h"
#include "engine/kvimage/Surface.h"
#include "engine/kvimage/SurfaceDataBitmap.h"

#include <algorithm>
#include <cstring>
#include <fstream>
#include <iomanip>
#include <stdexcept>

namespace kivo::tests {
namespace {

// Shares its picture with the caller of Request, so the result outlives the callback. Without an
// image or its data, the picture stays empty.
struct Capture final : device::ICaptureCallback {
    void OnCaptured(std::shared_ptr<image::Surface> image) override {
        if (image && image->GetData()) *picture = Picture(*image->GetData());
    }
    const std::shared_ptr<Picture> picture = std::make_shared<Picture>();
};

char ToLetter(Rgb color) {
    // Red counts 4, green 2 and blue 1: 0xffff00 gives index 6, which is 'y'.
    constexpr char kLetters[] = ".bgcrmyw"; // by red, green and blue as bits
    for (uint32_t bits = 0; bits < 8; ++bits)
        if (color == Rgb((bits & 4 ? 0xff0000 : 0) | (bits & 2 ? 0xff00 : 0) | (bits & 1 ? 0xff : 0)))
            return kLetters[bits];
    return '?';
}

} // namespace

bool operator==(const Rgb &a, const Rgb &b) {
    for (int shift : {0, 8, 16})
        if (std::abs(int(a.value >> shift & 255) - int(b.value >> shift & 255)) > std::max(a.tolerance, b.tolerance))
            return false;
    return true;
}

std::ostream &operator<<(std::ostream &out, const Rgb &color) {
    out << "0x" << std::hex << std::setw(6) << std::setfill('0') << color.value << std::dec;
    return color.tolerance ? out << " within " << color.tolerance : out;
}

Picture::Picture(const image::SurfaceData &pixels)
    : width_(pixels.GetWidth()), height_(pixels.GetHeight()), pixels_(size_t(width_) * height_) {
    const auto converted = pixels.Convert(image::PF_A8R8G8B8); // empty if the format is already right
    const image::SurfaceData &argb = converted ? *converted : pixels;
    // Rows are copied one by one because the pitch of the source may exceed 4 * width_, while
    // pixels_ has no gaps.
    for (uint32_t y = 0; y < height_; ++y)
        std::memcpy(&pixels_[y * width_], argb.GetData() + y * argb.GetPitch(), 4 * width_);
}

std::shared_ptr<Picture> Picture::Request(device::KivoDevice &device) {
    auto capture = std::make_shared<Capture>();
    device.RequestCapture(capture);
    return capture->picture;
}

uint32_t Picture::Argb(uint32_t x, uint32_t y) const {
    if (x >= width_ || y >= height_) throw std::out_of_range("this pixel lies outside the picture");
    return pixels_[y * width_ + x];
}

uint32_t Picture::Count(Rgb color) const {
    return uint32_t(std::ranges::count_if(pixels_, [&](uint32_t pixel) { return Rgb(pixel) == color; }));
}

std::string Picture::Letters(uint32_t columns, uint32_t rows) const {
    std::string text;
    for (uint32_t row = 0; row < rows; ++row) {
        if (row) text += ' ';
        // Samples the cell centers in integers: with a width of 64 and 4 columns, x is 8, 24, 40
        // and 56.
        for (uint32_t column = 0; column < columns; ++column)
            text += ToLetter(At(width_ * (2 * column + 1) / (2 * columns), height_ * (2 * row + 1) / (2 * rows)));
    }
    return text;
}

bool Picture::Save(const std::string &path) const {
    const auto opaque = image::SurfaceDataBitmap::Create(width_, height_, image::PF_A8R8G8B8, 2);
    if (!opaque) return false;
    // Alpha is forced to opaque, or else pixels drawn with low alpha would look transparent in the
    // PNG. They are written as one run, so rows must be exactly 4 * width_ bytes apart.
    std::ranges::transform(pixels_, reinterpret_cast<uint32_t *>(opaque->GetData()),
                           [](uint32_t pixel) { return pixel | 0xff000000; });
    uint32_t size = 0;
    const image::SharedBytes file = opaque->Save(image::ImageFileType::PNG, size);
    return file && std::ofstream(path, std::ios::binary).write(reinterpret_cast<const char *>(file.get()), size);
}

} // namespace kivo::tests
