#include "engine/kvimage/BitmapFile.h"

#include "engine/common/ByteReader.h"
#include "engine/framework/ByteHash.h"
#include "engine/kvimage/BitmapFixes.h"
#include "engine/kvimage/FreeImageLibrary.h"
#include "engine/kvimage/ImageLog.h"
#include "engine/kvimage/JpegSegments.h"

#include <algorithm>
#include <cstring>

namespace kivo::image {

namespace {

FREE_IMAGE_FORMAT ToFreeImageFormat(ImageFileType type) {
    switch (type) {
    case ImageFileType::BMP:
        return FIF_BMP;
    case ImageFileType::JPG:
        return FIF_JPEG;
    case ImageFileType::PNG:
        return FIF_PNG;
    case ImageFileType::TGA:
        return FIF_TARGA;
    case ImageFileType::GIF:
        return FIF_GIF;
    case ImageFileType::WEBP:
        return FIF_WEBP;
    default:
        return FIF_UNKNOWN;
    }
}

// Returns 0 if there is no image. Needed because FreeImage 3.18 cannot read only the header of a GIF.
uint64_t GetGifPixelCount(std::span<const uint8_t> file) {
    constexpr uint8_t kExtension = 0x21, kPicture = 0x2C;
    common::ByteReader reader(file);
    reader.Skip(10); // "GIF89a", the screen's size
    uint8_t flags = reader.Read<uint8_t>();
    reader.Skip(2); // background, aspect
    if (flags & 0x80) reader.Skip(3 * (2 << (flags & 7)));
    uint8_t block = reader.Read<uint8_t>();
    for (; block == kExtension; block = reader.Read<uint8_t>()) {
        reader.Skip(1); // its kind
        while (uint8_t length = reader.Read<uint8_t>()) reader.Skip(length);
    }
    if (block != kPicture) return 0;
    reader.Skip(4); // position
    uint64_t width = reader.Read<uint16_t>();
    return width * reader.Read<uint16_t>();
}

// Returns 0 if there is no image, or if it has more than four channels: FreeImage 3.18 would write past the end of its
// rows. Also avoids that FreeImage decodes a whole progressive JPEG to read its header.
uint64_t GetJpegPixelCount(std::span<const uint8_t> file) {
    const std::string_view text(reinterpret_cast<const char *>(file.data()), file.size());
    auto segment = FindJpegSegment(text, 0);
    while (segment && !segment->HasSize()) segment = FindJpegSegment(text, segment->end);
    if (!segment) return 0;
    common::ByteReader reader(segment->content.data(), segment->content.size(), common::ByteOrder::Big);
    reader.Skip(1); // bits per channel
    const uint64_t height = reader.Read<uint16_t>(), pixels = height * reader.Read<uint16_t>();
    return reader.Read<uint8_t>() > 4 ? 0 : pixels;
}

// Checks sizes and checksums. The PNG library allocates the size that a chunk claims to have before it looks for the
// data, and the FreeImage 3.18 of Debian 13 crashes if a checksum after the last row is wrong.
bool HasValidPngChunks(std::span<const uint8_t> file) {
    common::ByteReader reader(file, common::ByteOrder::Big);
    reader.Skip(8); // signature
    bool isSound = true;
    for (bool isLast = false; !isLast && reader.Remaining() && reader.Ok();) {
        const uint32_t length = reader.Read<uint32_t>();
        const std::string_view chunk = reader.ReadText(uint64_t(length) + 4); // name and data
        uint32_t sum = ~0u;
        sys::Crc32Update(sum, chunk.data(), chunk.size());
        isSound &= reader.Read<uint32_t>() == ~sum || !chunk.starts_with("IDAT");
        isLast = chunk.starts_with("IEND");
    }
    if (!reader.Ok())
        ImageLogError("PNG file ends too early!");
    else if (!isSound)
        ImageLogError("PNG file is damaged!");
    return reader.Ok() && isSound;
}

// FreeImage 3.18 leaves pixels black if they are missing in a BMP file. Files with run lengths may leave out pixels.
// The padding of the last row may be missing, too.
bool HasAllBmpPixels(std::span<const uint8_t> file, FIBITMAP *header) {
    constexpr uint32_t kOldHeaderSize = 12, kRunLengths8 = 1, kRunLengths4 = 2;
    common::ByteReader reader(file);
    reader.Seek(10);
    uint32_t start = reader.Read<uint32_t>(), headerSize = reader.Read<uint32_t>();
    reader.Seek(30);
    uint32_t compression = headerSize > kOldHeaderSize ? reader.Read<uint32_t>() : 0;
    if (compression == kRunLengths8 || compression == kRunLengths4) return true;
    uint64_t size =
        uint64_t(FreeImage_GetPitch(header)) * (FreeImage_GetHeight(header) - 1) + FreeImage_GetLine(header);
    if (reader.Seek(start) && reader.Remaining() >= size) return true;
    ImageLogError("BMP file ends too early!");
    return false;
}

// The fourth byte of a BMP pixel is read as alpha. If it is 0 in the whole image it is just unused, and would make the
// image invisible.
void FillSpareBytes(FIBITMAP *bitmap) {
    if (FreeImage_GetBPP(bitmap) != 32) return;
    const std::span pixels(FreeImage_GetBits(bitmap), size_t(FreeImage_GetPitch(bitmap)) * FreeImage_GetHeight(bitmap));
    for (size_t i = 3; i < pixels.size(); i += 4)
        if (pixels[i]) return;
    for (size_t i = 3; i < pixels.size(); i += 4) pixels[i] = 255;
}

struct CloseMemory {
    void operator()(FIMEMORY *memory) const { FreeImage_CloseMemory(memory); }
};
using MemoryPtr = std::unique_ptr<FIMEMORY, CloseMemory>;

// Whether the file can contain the image that its header describes.
bool IsHeaderPlausible(FREE_IMAGE_FORMAT format, FIMEMORY *memory, std::span<const uint8_t> file) {
    if (format == FIF_GIF) return IsReasonableSize(GetGifPixelCount(file), 8, file.size());
    if (format == FIF_JPEG) return IsReasonableSize(GetJpegPixelCount(file), 24, file.size());
    BitmapPtr header(FreeImage_LoadFromMemory(format, memory, FIF_LOAD_NOPIXELS));
    if (!header || (format == FIF_BMP && !HasAllBmpPixels(file, header.get()))) return false;
    uint64_t pixels = uint64_t(FreeImage_GetWidth(header.get())) * FreeImage_GetHeight(header.get());
    FreeImage_SeekMemory(memory, 0, SEEK_SET);
    return IsReasonableSize(pixels, FreeImage_GetBPP(header.get()), file.size());
}

// FreeImage 3.18 does not check this itself: it crashes, or writes the bytes in the wrong layout.
bool CanWrite(FREE_IMAGE_FORMAT format, FIBITMAP *bitmap) {
    FREE_IMAGE_TYPE type = FreeImage_GetImageType(bitmap);
    if (type != FIT_BITMAP) return FreeImage_FIFSupportsExportType(format, type);
    int bits = int(FreeImage_GetBPP(bitmap));
    if (bits == 16) return format == FIF_BMP;  // the only one that stores the layout of packed colors
    if (bits == 32) return format != FIF_JPEG; // JPEG would treat them as CMYK
    return FreeImage_FIFSupportsExportBPP(format, bits);
}

void StartFreeImage() {
    [[maybe_unused]] static const bool isStarted = [] {
        FreeImage_Initialise(false);
        FreeImage_SetOutputMessage([](FREE_IMAGE_FORMAT format, const char *text) {
            ImageLogPrint(0, "FREE_IMAGE_FORMAT %d: %s", int(format), text);
        });
        return true;
    }();
}

} // namespace

bool IsReasonableSize(uint64_t pixels, uint32_t bitsPerPixel, size_t fileSize) {
    constexpr uint64_t kMaxBytes = uint64_t(1) << 30; // 16384 x 16384 in 32 bits
    constexpr uint64_t kMaxPixelsPerByte = 32768;     // a WebP file with a single color has 25000
    // Images with a palette are expanded to 32 bits.
    uint64_t bytes = pixels * std::max(bitsPerPixel, 32u) / 8;
    bool reasonable = pixels && bytes <= kMaxBytes && pixels <= kMaxPixelsPerByte * fileSize;
    if (!reasonable)
        ImageLogError("Image of %llu pixels in %zu bytes can't be loaded!", (unsigned long long)pixels, fileSize);
    return reasonable;
}

BitmapPtr ReadBitmapFile(ImageFileType type, std::span<const uint8_t> file) {
    StartFreeImage();
    FREE_IMAGE_FORMAT format = ToFreeImageFormat(type);
    if (format == FIF_TARGA) return ReadTarga(file);
    if (format == FIF_PNG && !HasValidPngChunks(file)) return nullptr;
    const std::optional<std::string> mended = FixBitmapFile(type, file);
    if (mended) file = {reinterpret_cast<const uint8_t *>(mended->data()), mended->size()};
    MemoryPtr memory(FreeImage_OpenMemory(const_cast<BYTE *>(file.data()), DWORD(file.size())));
    if (format == FIF_UNKNOWN || !IsHeaderPlausible(format, memory.get(), file)) return nullptr;
    // By default, FreeImage decodes the colors of a JPEG less accurately, which is 10 % faster.
    const int flags = format == FIF_JPEG ? JPEG_ACCURATE : 0;
    BitmapPtr bitmap(FreeImage_LoadFromMemory(format, memory.get(), flags));
    if (format == FIF_BMP && bitmap) FillSpareBytes(bitmap.get());
    return bitmap;
}

SharedBytes WriteBitmapFile(BitmapPtr bitmap, ImageFileType type, uint32_t &size, int flags) {
    size = 0;
    StartFreeImage();
    FREE_IMAGE_FORMAT format = ToFreeImageFormat(type);
    if (!bitmap || format == FIF_UNKNOWN) return nullptr;
    if (!CanWrite(format, bitmap.get())) bitmap.reset(FreeImage_ConvertTo24Bits(bitmap.get()));
    MemoryPtr memory(FreeImage_OpenMemory(nullptr, 0));
    BYTE *bytes = nullptr;
    DWORD length = 0;
    if (!bitmap || !FreeImage_SaveToMemory(format, bitmap.get(), memory.get(), flags) ||
        !FreeImage_AcquireMemory(memory.get(), &bytes, &length))
        return nullptr;
    SharedBytes file(new uint8_t[length]);
    std::memcpy(file.get(), bytes, length);
    size = length;
    return file;
}

} // namespace kivo::image
