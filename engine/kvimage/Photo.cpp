/*
 * Turns the bytes of an image file into a FreeImage bitmap, and cuts, scales and saves it. Loading
 * is a chain in which a null bitmap stands for failure: read the file by type, convert the colors,
 * and for JPEG apply the stored orientation. A step that fails passes null on, and the end of the
 * chain turns it into an empty optional. Cutting leaves the photo as it is, while saving uses up
 * its bitmap and has to come last.
 */
#include "engine/kvimage/Photo.h"

#include "engine/framework/Text.h"
#include "engine/kvimage/BitmapFile.h"
#include "engine/kvimage/FreeImageLibrary.h"
#include "engine/kvimage/Image.h"
#include "engine/kvimage/ImageLoader.h"
#include "engine/kvimage/JpegSegments.h"
#include "engine/kvimage/PixelFormats.h"
#include "engine/kvimage/Pyramid.h"
#include "engine/kvimage/Surface.h"

#include <algorithm>

namespace kivo::image {

namespace {

ImageFileType TypeByExtension(std::string_view name) {
    using enum ImageFileType;
    static constexpr std::pair<std::string_view, ImageFileType> kTypes[] = {{"bmp", BMP},   {"jpg", JPG}, {"jpeg", JPG},
                                                                            {"png", PNG},   {"tga", TGA}, {"gif", GIF},
                                                                            {"webp", WEBP}, {"dds", DDS}};
    // Without a dot, rfind returns npos, and npos + 1 wraps to 0. The whole name is compared then,
    // so a file called just "png" counts as PNG.
    for (const auto &[extension, type] : kTypes)
        if (sys::EqualsNoCase(name.substr(name.rfind('.') + 1), extension)) return type;
    return Unknown;
}

// Returns the first image of a container file.
BitmapPtr ReadContainer(std::string_view file) {
    const auto image = ImageLoader::Instance().Load(file.data(), uint32_t(file.size()));
    const auto pyramid = image ? image->GetPyramid() : nullptr;
    const auto surface = pyramid ? pyramid->GetSurface(0) : nullptr;
    if (!surface || (surface->GetPixelFormat() != PF_A8R8G8B8 && !surface->Convert(PF_A8R8G8B8))) return nullptr;
    // Fetched after Convert, because the call below needs the size, pitch and pixels of the 32-bit
    // data.
    SurfaceData &data = *surface->GetData();
    return BitmapPtr(FreeImage_ConvertFromRawBits(data.GetData(), int(data.GetWidth()), int(data.GetHeight()),
                                                  int(data.GetPitch()), 32, FI_RGBA_RED_MASK, FI_RGBA_GREEN_MASK,
                                                  FI_RGBA_BLUE_MASK, !pyramid->IsBottomUp()));
}

BitmapPtr ToFullColors(BitmapPtr bitmap) {
    if (bitmap && FreeImage_GetImageType(bitmap.get()) == FIT_UINT16)
        bitmap.reset(FreeImage_ConvertTo8Bits(bitmap.get()));
    // Catches both a file that could not be read and a failed conversion from 16-bit gray.
    if (!bitmap) return nullptr;
    const unsigned bits = FreeImage_GetBPP(bitmap.get());
    if (bits == 24 || bits == 32) return bitmap;
    const auto &convert = FreeImage_IsTransparent(bitmap.get()) ? FreeImage_ConvertTo32Bits : FreeImage_ConvertTo24Bits;
    return BitmapPtr(convert(bitmap.get()));
}

// `orientation` must be 1 to 8, because kWays is indexed with it minus 1. Orientation 6 picks
// entry 5: 270 degrees counterclockwise, which is a quarter turn clockwise and swaps width and
// height.
BitmapPtr ApplyOrientation(BitmapPtr bitmap, int orientation) {
    struct Way {
        bool isMirrored;
        int turn; // after mirroring, counterclockwise in degrees
    };
    constexpr Way kWays[] = {{false, 0}, {true, 0},    {false, 180}, {true, 180},
                             {true, 90}, {false, 270}, {true, 270},  {false, 90}};
    const Way way = kWays[orientation - 1];
    if (bitmap && way.isMirrored) FreeImage_FlipHorizontal(bitmap.get());
    return bitmap && way.turn ? BitmapPtr(FreeImage_Rotate(bitmap.get(), way.turn, nullptr)) : std::move(bitmap);
}

} // namespace

std::optional<Photo> Photo::Load(std::string_view name, std::string_view file) {
    // The upper limit also keeps the cast to uint32_t in ReadContainer lossless.
    if (file.empty() || file.size() > INT32_MAX) return {};
    const ImageFileType type = TypeByExtension(name);
    const std::span bytes(reinterpret_cast<const uint8_t *>(file.data()), file.size());
    BitmapPtr bitmap = ToFullColors(type == ImageFileType::DDS ? ReadContainer(file) : ReadBitmapFile(type, bytes));
    if (type == ImageFileType::JPG) bitmap = ApplyOrientation(std::move(bitmap), ReadJpegOrientation(file));
    return bitmap ? std::optional(Photo(std::move(bitmap))) : std::nullopt;
}

int Photo::GetWidth() const { return int(FreeImage_GetWidth(bitmap_.get())); }
int Photo::GetHeight() const { return int(FreeImage_GetHeight(bitmap_.get())); }

std::optional<Photo> Photo::CutMiddle(int cutWidth, int cutHeight, int width, int height) const {
    // The cut must fit inside the photo. An odd margin leaves the extra pixel at the right or
    // bottom: 50 of 101 columns start at 25 and leave 26 after them.
    const int left = (GetWidth() - cutWidth) / 2, top = (GetHeight() - cutHeight) / 2;
    const BitmapPtr cut(FreeImage_Copy(bitmap_.get(), left, top, left + cutWidth, top + cutHeight));
    BitmapPtr scaled(cut ? FreeImage_Rescale(cut.get(), width, height, FILTER_BOX) : nullptr);
    return scaled ? std::optional(Photo(std::move(scaled))) : std::nullopt;
}

// Gives the bitmap away, so callers need an rvalue, as in std::move(photo).Save(type, 0).
std::string Photo::Save(ImageFileType type, int quality) && {
    uint32_t size;
    const SharedBytes file = WriteBitmapFile(std::move(bitmap_), type, size, type == ImageFileType::JPG ? quality : 0);
    return {file.get(), file.get() + size};
}

} // namespace kivo::image
