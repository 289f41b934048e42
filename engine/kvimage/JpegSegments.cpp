#include "engine/kvimage/JpegSegments.h"

#include "engine/common/ByteReader.h"

#include <algorithm>

namespace kivo::image {

std::optional<JpegSegment> FindJpegSegment(std::string_view file, size_t offset) {
    constexpr uint8_t kFirst = 0xC0, kRestart = 0xD0, kEnd = 0xD9, kFilling = 0xFF;
    for (size_t at = file.find('\xFF', offset); at != file.npos && at + 4 <= file.size();
         at = file.find('\xFF', at + 1)) {
        const auto code = uint8_t(file[at + 1]);
        if (code == kEnd) break;
        if (code < kFirst || code == kFilling || (code >= kRestart && code < kEnd)) continue; // data, or a marker alone
        const size_t length = std::max(uint8_t(file[at + 2]) << 8 | uint8_t(file[at + 3]), 2);
        return JpegSegment{code, at, std::min(at + 2 + length, file.size()), file.substr(at + 4, length - 2)};
    }
    return std::nullopt;
}

bool IsCompleteJpeg(std::string_view file) {
    constexpr std::string_view kStart = "\xFF\xD8", kEnd = "\xFF\xD9";
    if (!file.starts_with(kStart)) return false;
    size_t at = kStart.size(); // after the last segment, because previews in segments have an end, too
    while (const auto segment = FindJpegSegment(file, at)) at = segment->end;
    return file.find(kEnd, at) != file.npos;
}

// Exif data is a TIFF file without an image: a byte order, and the offset of a directory with 12 bytes per entry.
static int ReadTiffOrientation(std::string_view tiff) {
    constexpr uint16_t kOrientation = 0x112;
    common::ByteReader reader(tiff.data(), tiff.size(),
                              tiff.starts_with("II") ? common::ByteOrder::Little : common::ByteOrder::Big);
    reader.Seek(4);
    reader.Seek(reader.Read<uint32_t>());
    for (int left = reader.Read<uint16_t>(); left > 0 && reader.Ok(); --left) {
        const auto tag = reader.Read<uint16_t>();
        reader.Skip(6); // type and count
        const auto value = reader.Read<uint16_t>();
        reader.Skip(2);
        if (tag == kOrientation && value >= 1 && value <= 8) return value;
    }
    return 1;
}

int ReadJpegOrientation(std::string_view file) {
    constexpr std::string_view kSign("Exif\0\0", 6);
    for (auto segment = FindJpegSegment(file, 0); segment; segment = FindJpegSegment(file, segment->end))
        if (segment->code == JpegSegment::kExif && segment->content.starts_with(kSign))
            return ReadTiffOrientation(segment->content.substr(kSign.size()));
    return 1;
}

} // namespace kivo::image
