#include "engine/kvimage/SurfaceDataFI.h"

#include "engine/kvimage/BitmapFile.h"
#include "engine/kvimage/FreeImageLibrary.h"
#include "engine/kvimage/PixelFormats.h"
#include "engine/kvimage/SurfaceDataBitmap.h"

#include <algorithm>

namespace kivo::image {

namespace {

// A pixel format in FreeImage's terms.
struct BitmapLayout {
    PixelFormat format;
    FREE_IMAGE_TYPE type;
    unsigned bits;
    unsigned red = 0, green = 0, blue = 0;
};

// The first row that matches a bitmap is used.
constexpr BitmapLayout kLayouts[] = {
    {PF_A1, FIT_BITMAP, 1},
    {PF_L8, FIT_BITMAP, 8},
    {PF_A8, FIT_BITMAP, 8},
    {PF_R8, FIT_BITMAP, 8},
    {PF_R5G6B5, FIT_BITMAP, 16, 0xF800, 0x07E0, 0x001F},
    {PF_A1R5G5B5, FIT_BITMAP, 16, 0x7C00, 0x03E0, 0x001F},
    {PF_X1R5G5B5, FIT_BITMAP, 16, 0x7C00, 0x03E0, 0x001F},
    {PF_R8G8B8, FIT_BITMAP, 24, 0xFF0000, 0xFF00, 0xFF},
    {PF_A8R8G8B8, FIT_BITMAP, 32, 0xFF0000, 0xFF00, 0xFF},
    {PF_X8R8G8B8, FIT_BITMAP, 32, 0xFF0000, 0xFF00, 0xFF},
    {PF_R16, FIT_UINT16, 16},
    {PF_R16s, FIT_INT16, 16},
    {PF_R32, FIT_UINT32, 32},
    {PF_R32s, FIT_INT32, 32},
    {PF_R32f, FIT_FLOAT, 32},
    {PF_B16G16R16, FIT_RGB16, 48},
    {PF_A16B16G16R16, FIT_RGBA16, 64},
    {PF_B32fG32fR32f, FIT_RGBF, 96},
    {PF_A32fB32fG32fR32f, FIT_RGBAF, 128},
    {PF_R64f, FIT_DOUBLE, 64},
    {PF_G64fR64f, FIT_COMPLEX, 128},
};

PixelFormat FormatOf(FIBITMAP *bitmap) {
    for (const BitmapLayout &layout : kLayouts) {
        bool same = bitmap && layout.type == FreeImage_GetImageType(bitmap) && layout.bits == FreeImage_GetBPP(bitmap);
        // 16-bit images that are not 5-6-5 are always 5-5-5.
        if (same && (layout.format != PF_R5G6B5 || FreeImage_GetGreenMask(bitmap) == layout.green))
            return layout.format;
    }
    return {};
}

// Whether an image has to be converted to 32 bits, because it is more than the plain gray that devices support.
bool NeedsColors(FIBITMAP *bitmap) {
    return FreeImage_GetColorType(bitmap) == FIC_PALETTE || FreeImage_GetTransparencyCount(bitmap) ||
           FreeImage_GetBPP(bitmap) == 4; // FreeImage also crashes when it scales these
}

// Returns a bitmap with a copy of the pixels. Without `copy`, the bitmap refers to the pixels and must not be changed.
BitmapPtr MakeBitmap(const SurfaceData &data, const BitmapLayout &layout, bool copy, bool topDown) {
    return BitmapPtr(FreeImage_ConvertFromRawBitsEx(copy, const_cast<BYTE *>(data.GetData()), layout.type,
                                                    int(data.GetWidth()), int(data.GetHeight()), int(data.GetPitch()),
                                                    layout.bits, layout.red, layout.green, layout.blue, topDown));
}

BitmapPtr Rescale(const BitmapPtr &bitmap, uint32_t width, uint32_t height) {
    return BitmapPtr(bitmap ? FreeImage_Rescale(bitmap.get(), int(width), int(height), FILTER_BILINEAR) : nullptr);
}

// FreeImage can scale single bytes, whatever the channels mean, and single floats. For all others, WideChannels is
// used.
bool CanScaleInPlace(PixelFormat format, BitmapLayout &layout) {
    PixelFormatDesc desc;
    if (!format.Decode(desc) || desc.compressed) return false;
    uint32_t count = format.GetChannelCount();
    if (desc.channels[0] == ChannelDesc{desc.channels[0].kind, 32, false, true}) {
        layout = {format, FIT_FLOAT, 32};
        return count == 1;
    }
    layout = {format, FIT_BITMAP, 8 * count};
    return count != 2 && std::all_of(desc.channels.begin(), desc.channels.begin() + count, [](const ChannelDesc &c) {
               return c == ChannelDesc{c.kind, 8, false, false};
           });
}

// Converts packed pixels of 1 to 4 bytes to 16 bits per channel, which FreeImage can scale, and back.
class WideChannels {
public:
    explicit WideChannels(PixelFormat format) {
        uint32_t pixels;
        bytes_ = format.GetBytesPerPixel(pixels);
        usable_ = !format.IsCompressed() && pixels == 1 && bytes_ <= 4;
        uint32_t shift = bytes_ * 8;
        ChannelDesc channel;
        for (; format.DecodeChannel(count_, channel); ++count_) {
            usable_ &= !channel.isFloat && channel.bits <= 16 && channel.bits <= shift;
            if (!usable_) return;
            shift -= channel.bits;
            uint32_t limit = (1u << channel.bits) - 1;
            channels_[count_] = {shift, limit, channel.isSigned ? limit / 2 + 1 : 0};
        }
    }

    bool IsUsable() const { return usable_; }

    void Widen(const uint8_t *row, uint16_t *wide, uint32_t width) const {
        for (; width--; row += bytes_, wide += 4) {
            uint32_t pixel = 0;
            for (uint32_t i = 0; i < bytes_; ++i) pixel |= uint32_t(row[i]) << 8 * i;
            for (uint32_t i = 0; i < count_; ++i) {
                uint32_t value = (pixel >> channels_[i].shift ^ channels_[i].sign) & channels_[i].limit;
                wide[i] = uint16_t((value * 0xFFFF + channels_[i].limit / 2) / channels_[i].limit);
            }
        }
    }

    void Narrow(const uint16_t *wide, uint8_t *row, uint32_t width) const {
        for (; width--; row += bytes_, wide += 4) {
            uint32_t pixel = 0;
            for (uint32_t i = 0; i < count_; ++i) {
                uint32_t value = (wide[i] * channels_[i].limit + 0x7FFF) / 0xFFFF;
                pixel |= (value ^ channels_[i].sign) << channels_[i].shift;
            }
            for (uint32_t i = 0; i < bytes_; ++i) row[i] = uint8_t(pixel >> 8 * i);
        }
    }

private:
    struct Channel {
        uint32_t shift, limit;
        uint32_t sign; // converts signed values to unsigned ones, in the same order
    };
    std::array<Channel, 4> channels_;
    uint32_t count_ = 0, bytes_ = 0;
    bool usable_ = false;
};

std::shared_ptr<SurfaceData> ResizePacked(const SurfaceData &data, uint32_t width, uint32_t height) {
    WideChannels channels(data.GetPixelFormat());
    if (!channels.IsUsable()) return nullptr;
    BitmapPtr wide(FreeImage_AllocateT(FIT_RGBA16, int(data.GetWidth()), int(data.GetHeight()), 64, 0, 0, 0));
    for (uint32_t y = 0; wide && y < data.GetHeight(); ++y)
        channels.Widen(data.GetData() + size_t(y) * data.GetPitch(),
                       reinterpret_cast<uint16_t *>(FreeImage_GetScanLine(wide.get(), int(y))), data.GetWidth());
    wide = Rescale(wide, width, height);
    std::shared_ptr<SurfaceData> resized =
        wide ? SurfaceDataBitmap::Create(width, height, data.GetPixelFormat(), 2) : nullptr;
    for (uint32_t y = 0; resized && y < height; ++y)
        channels.Narrow(reinterpret_cast<uint16_t *>(FreeImage_GetScanLine(wide.get(), int(y))),
                        resized->GetData() + size_t(y) * resized->GetPitch(), width);
    return resized;
}

} // namespace

void BitmapRelease::operator()(FIBITMAP *bitmap) const { FreeImage_Unload(bitmap); }

std::shared_ptr<SurfaceData> SurfaceData::Resize(uint32_t width, uint32_t height) const {
    BitmapLayout layout;
    if (!CanScaleInPlace(GetPixelFormat(), layout)) return ResizePacked(*this, width, height);
    BitmapPtr resized = Rescale(MakeBitmap(*this, layout, false, false), width, height);
    if (!resized) return nullptr;
    auto data = std::make_shared<SurfaceDataFI>(std::move(resized));
    data->SetPixelFormat(GetPixelFormat());
    return data;
}

SharedBytes SurfaceData::Save(ImageFileType type, uint32_t &size) const {
    size = 0;
    PixelFormat format = GetPixelFormat().SetSRGB(false); // the files do not store this
    for (const BitmapLayout &layout : kLayouts) {
        if (layout.format != format || layout.bits < 8 || layout.bits > 32) continue;
        BitmapPtr bitmap = MakeBitmap(*this, layout, true, true);
        // Remove the unused channel, because it would be treated as alpha and could hide the image.
        if (format == PF_X8R8G8B8) bitmap.reset(FreeImage_ConvertTo24Bits(bitmap.get()));
        return WriteBitmapFile(std::move(bitmap), type, size);
    }
    // Convert to a format that FreeImage supports, and try once more.
    PixelFormat known = format == PF_A1 ? PF_A8 : format.HasAlpha() ? PF_A8R8G8B8 : PF_R8G8B8;
    std::shared_ptr<SurfaceData> converted = format == known || format.IsCompressed() ? nullptr : Convert(known);
    return converted ? converted->Save(type, size) : nullptr;
}

SurfaceDataFI::SurfaceDataFI(BitmapPtr bitmap) : bitmap_(std::move(bitmap)) {
    if (bitmap_ && NeedsColors(bitmap_.get()))
        bitmap_.reset(FreeImage_ConvertTo32Bits(bitmap_.get()));
    else if (bitmap_ && FreeImage_GetColorType(bitmap_.get()) == FIC_MINISWHITE) // gray levels that begin with white
        bitmap_.reset(FreeImage_ConvertToGreyscale(bitmap_.get()));
    format_ = FormatOf(bitmap_.get());
}

uint8_t *SurfaceDataFI::GetData() { return FreeImage_GetBits(bitmap_.get()); }
const uint8_t *SurfaceDataFI::GetData() const { return FreeImage_GetBits(bitmap_.get()); }
uint32_t SurfaceDataFI::GetPitch() const { return FreeImage_GetPitch(bitmap_.get()); }
uint32_t SurfaceDataFI::GetWidth() const { return FreeImage_GetWidth(bitmap_.get()); }
uint32_t SurfaceDataFI::GetHeight() const { return FreeImage_GetHeight(bitmap_.get()); }

bool SurfaceDataFI::SetPixelFormat(PixelFormat format) {
    bool fits = format_.HasSamePixelSize(format);
    if (fits) format_ = format;
    return fits;
}

std::shared_ptr<SurfaceData> SurfaceDataFI::Resize(uint32_t width, uint32_t height) const {
    BitmapPtr resized = Rescale(bitmap_, width, height);
    // FreeImage unpacks packed colors when it scales them.
    if (resized && FreeImage_GetBPP(resized.get()) != FreeImage_GetBPP(bitmap_.get()))
        return SurfaceData::Resize(width, height);
    if (!resized) return nullptr;
    auto data = std::make_shared<SurfaceDataFI>(std::move(resized));
    data->format_ = format_;
    return data;
}

bool SurfaceDataFI::FlipVertical() { return FreeImage_FlipVertical(bitmap_.get()); }
bool SurfaceDataFI::FlipHorizontal() { return FreeImage_FlipHorizontal(bitmap_.get()); }

SharedBytes SurfaceDataFI::Save(ImageFileType type, uint32_t &size) const {
    BitmapPtr flipped(FreeImage_Clone(bitmap_.get()));
    if (flipped) FreeImage_FlipVertical(flipped.get());
    return WriteBitmapFile(std::move(flipped), type, size);
}

} // namespace kivo::image
