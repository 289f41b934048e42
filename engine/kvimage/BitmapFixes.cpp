#include "engine/kvimage/BitmapFixes.h"

#include "engine/common/ByteReader.h"
#include "engine/framework/ByteHash.h"
#include "engine/kvimage/JpegSegments.h"

#include <algorithm>
#include <array>
#include <bit>
#include <cstdlib>

namespace kivo::image {

namespace {

using common::ByteReader;
using FixedFile = std::optional<std::string>;

void Store32(std::string &file, size_t offset, uint64_t value) {
    for (size_t i = 0; i < 4; ++i) file[offset + i] = char(value >> 8 * i);
}

// --- JPEG. FreeImage 3.18 follows invalid offsets in Exif data out of the file and crashes. The engine uses no
// metadata.

FixedFile WithoutJpegMetadata(std::string_view file) {
    using Segment = JpegSegment;
    std::string kept;
    size_t copied = 0;
    for (auto segment = FindJpegSegment(file, 0); segment; segment = FindJpegSegment(file, segment->end)) {
        const uint8_t code = segment->code;
        const bool isMetadata =
            code == Segment::kComment || (code >= Segment::kJfif && code <= Segment::kLastApplication);
        if (!isMetadata || code == Segment::kAdobe) continue;
        if (code == Segment::kJfif && segment->content.starts_with("JFIF")) continue;
        kept += file.substr(copied, segment->begin - copied);
        // Keep an empty segment. Otherwise a fill byte before it and the bytes after it could form a marker.
        kept.append("\xFF\xEF\0\2", 4);
        copied = segment->end;
    }
    return copied ? FixedFile(kept += file.substr(copied)) : std::nullopt;
}

// --- WebP. FreeImage 3.18 reads its Exif data in the same way. A file contains "RIFF", a size, "WEBP", and then
// chunks. A chunk is a name, a size, and the data, padded to an even size.

FixedFile WithoutWebpMetadata(std::string_view file, ByteReader reader) {
    constexpr size_t kHeaderSize = 12, kChunkHeaderSize = 8;
    constexpr char kMetadataFlags = 0x2C; // in the first byte of "VP8X"
    std::string kept(file.substr(0, kHeaderSize));
    bool hasMetadata = false;
    for (size_t at = kHeaderSize; reader.Seek(at) && reader.Remaining() >= kChunkHeaderSize;) {
        const std::string_view name = reader.ReadText(4);
        const uint64_t size = (reader.Read<uint32_t>() + uint64_t(1)) & ~uint64_t(1);
        const std::string_view chunk = file.substr(at, kChunkHeaderSize + size);
        at += chunk.size();
        if (name == "EXIF" || name == "XMP " || name == "ICCP") {
            hasMetadata = true;
            continue;
        }
        kept += chunk;
        if (name == "VP8X" && chunk.size() > kChunkHeaderSize)
            kept[kept.size() - chunk.size() + kChunkHeaderSize] &= ~kMetadataFlags;
    }
    if (!hasMetadata) return std::nullopt;
    Store32(kept, 4, kept.size() - kChunkHeaderSize);
    return kept;
}

// --- PNG. The FreeImage 3.18 of Debian 13 crashes on every error after the pixels. The engine does not need that part.
// A file is a signature, followed by chunks: a size, a name, the data, and a checksum. FreeImage also scales gray
// pixels of less than 8 bits, but not the gray that is transparent.

// `at` is the position of the data in the chunk "tRNS".
void ScaleTransparentGray(std::string &file, size_t at, int bits) {
    file[at] = 0;
    file[at + 1] = char((uint8_t(file[at + 1]) & ((1 << bits) - 1)) * 255 / ((1 << bits) - 1));
    uint32_t sum = ~0u;
    sys::Crc32Update(sum, &file[at - 4], 6);
    for (size_t i = 0; i < 4; ++i) file[at + 2 + i] = char(~sum >> (24 - 8 * i));
}

FixedFile PlainPng(std::string_view file, ByteReader reader) {
    constexpr std::string_view kEnd("\0\0\0\0IEND\xAE\x42\x60\x82", 12);
    constexpr size_t kBits = 24, kColorType = 25, kHeaderEnd = 33;
    size_t pixelsEnd = 0, transparentGray = 0;
    for (reader.Skip(8); reader.Ok();) {
        const uint64_t size = reader.Read<uint32_t>();
        const std::string_view name = reader.ReadText(4);
        const bool isPixels = name == "IDAT";
        if (pixelsEnd && !isPixels) break;
        if (name == "tRNS" && size == 2 && reader.Position() > kHeaderEnd && file[kColorType] == 0)
            transparentGray = reader.Position();
        if (reader.Skip(size + 4) && isPixels) pixelsEnd = reader.Position();
    }
    const int bits = transparentGray ? file[kBits] : 8;
    const bool hasFewBits = bits == 1 || bits == 2 || bits == 4;
    if (!pixelsEnd || (file.substr(pixelsEnd) == kEnd && !hasFewBits)) return std::nullopt;
    std::string plain(file.substr(0, pixelsEnd + kEnd.size()));
    plain.replace(pixelsEnd, plain.npos, kEnd);
    if (hasFewBits) ScaleTransparentGray(plain, transparentGray, bits);
    return plain;
}

// --- BMP. FreeImage 3.18 expects colors and pixels after a plain header even if the header is longer. It only supports
// the masks of 5-5-5, 5-6-5, and 8-8-8 bits. It also fails if run lengths end with an end-of-line mark.

struct Bmp {
    using Masks = std::array<uint32_t, 4>; // red, green, blue, alpha

    // Offsets in the file. The masks are part of a longer header, or follow after the plain one.
    static constexpr size_t kPixelStart = 10, kHeaderSize = 14, kBits = 28, kCompression = 30, kMasks = 54;
    static constexpr uint32_t kPlainHeader = 40, kHeaderWithAlpha = 56;
    static constexpr uint32_t kUncompressed = 0, kRunLengths8 = 1, kMasked = 3;

    bool Read(ByteReader reader) {
        reader.Seek(kPixelStart);
        start = reader.Read<uint32_t>();
        headerSize = reader.Read<uint32_t>();
        width = reader.Read<uint32_t>();
        rows = uint32_t(std::abs(int64_t(reader.Read<int32_t>())));
        reader.Seek(kBits);
        bits = reader.Read<uint16_t>();
        compression = reader.Read<uint32_t>();
        reader.Seek(kMasks);
        const size_t maskCount = compression != kMasked ? 0 : headerSize >= kHeaderWithAlpha ? 4 : 3;
        for (size_t i = 0; i < maskCount; ++i) masks[i] = reader.Read<uint32_t>();
        return reader.Seek(start) && headerSize >= kPlainHeader && start >= kHeaderSize + uint64_t(headerSize);
    }
    // FreeImage 3.18 also reads 5-5-5, but it would treat the unused bit as alpha.
    bool NeedsUnmasking() const {
        if (bits == 16 && masks == Masks{0xF800, 0x7E0, 0x1F}) return false;
        return compression == kMasked ? bits == 16 || bits == 32 : compression == kUncompressed && bits == 16;
    }

    uint32_t start, headerSize, width, rows, bits, compression;
    Masks masks{0x7C00, 0x3E0, 0x1F};
};

uint8_t TakeChannel(uint32_t pixel, uint32_t mask, uint8_t withoutMask) {
    if (!mask) return withoutMask;
    const int shift = std::countr_zero(mask);
    const uint64_t largest = mask >> shift;
    return uint8_t((uint64_t((pixel & mask) >> shift) * 255 + largest / 2) / largest);
}

// Converts the pixels to blue, green, red, and alpha, with a byte for each.
FixedFile Unmasked(std::string_view file, ByteReader reader, const Bmp &bmp) {
    const uint64_t pitch = (uint64_t(bmp.width) * bmp.bits / 8 + 3) & ~uint64_t(3);
    if (!pitch || (file.size() - bmp.start) / pitch < bmp.rows) return std::nullopt;
    std::string plain(file.substr(0, Bmp::kMasks));
    Store32(plain, Bmp::kPixelStart, Bmp::kMasks);
    Store32(plain, Bmp::kHeaderSize, Bmp::kPlainHeader);
    Store32(plain, Bmp::kCompression, Bmp::kUncompressed);
    plain[Bmp::kBits] = 32;
    for (uint32_t y = 0; y < bmp.rows; ++y) {
        reader.Seek(bmp.start + y * pitch);
        for (uint32_t x = 0; x < bmp.width; ++x) {
            const uint32_t pixel = bmp.bits == 16 ? reader.Read<uint16_t>() : reader.Read<uint32_t>();
            for (size_t channel : {2, 1, 0, 3})
                plain += char(TakeChannel(pixel, bmp.masks[channel], channel == 3 ? 255 : 0));
        }
    }
    return plain;
}

// Replaces the end-of-line mark after the last row with an end-of-bitmap mark.
void EndWithLastRow(std::string &file, size_t at, uint32_t rows) {
    constexpr uint8_t kEndOfLine = 0, kEndOfBitmap = 1, kMove = 2;
    for (uint64_t row = 0; at + 4 <= file.size(); at += 2) {
        if (file[at]) continue; // a run
        const auto code = uint8_t(file[at + 1]);
        if (code == kEndOfLine && ++row >= rows) file[at + 1] = kEndOfBitmap;
        if (file[at + 1] == kEndOfBitmap) return;
        if (code == kMove) row += uint8_t(file[at + 3]);
        at += (code + 1u) & ~1u; // the two bytes of a move, or uncompressed pixels
    }
}

FixedFile PlainBmp(std::string_view file, ByteReader reader) {
    Bmp bmp;
    if (!bmp.Read(reader)) return std::nullopt;
    const bool isMasked = bmp.compression == Bmp::kMasked;
    if (bmp.NeedsUnmasking()) return Unmasked(file, reader, bmp);
    const bool isLong = std::ranges::count(std::array{52u, 56u, 108u, 124u}, bmp.headerSize);
    if (!isLong && bmp.compression != Bmp::kRunLengths8) return std::nullopt;

    std::string plain(file);
    if (bmp.compression == Bmp::kRunLengths8) EndWithLastRow(plain, bmp.start, bmp.rows);
    if (isLong) {
        const size_t keep = Bmp::kMasks + (isMasked ? 12 : 0), surplus = Bmp::kHeaderSize + bmp.headerSize - keep;
        plain.erase(keep, surplus);
        Store32(plain, Bmp::kPixelStart, bmp.start - surplus);
        Store32(plain, Bmp::kHeaderSize, Bmp::kPlainHeader);
    }
    return plain;
}

} // namespace

std::optional<std::string> FixBitmapFile(ImageFileType type, std::span<const uint8_t> file) {
    const std::string_view text(reinterpret_cast<const char *>(file.data()), file.size());
    switch (type) {
    case ImageFileType::JPG:
        return WithoutJpegMetadata(text);
    case ImageFileType::WEBP:
        return WithoutWebpMetadata(text, ByteReader(file));
    case ImageFileType::PNG:
        return PlainPng(text, ByteReader(file, common::ByteOrder::Big));
    case ImageFileType::BMP:
        return PlainBmp(text, ByteReader(file));
    default:
        return std::nullopt;
    }
}

} // namespace kivo::image
