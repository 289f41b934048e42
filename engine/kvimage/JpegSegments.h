#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

namespace kivo::image {

// A part of a JPEG file: FF, a code, a length of 16 bits that counts itself, and the rest of so many bytes.
struct JpegSegment {
    static constexpr uint8_t kJfif = 0xE0, kExif = 0xE1, kAdobe = 0xEE, kLastApplication = 0xEF, kComment = 0xFE;

    uint8_t code;
    size_t begin, end; // offsets in the file
    std::string_view content;

    // Of a frame: C0 to CF but for the tables and the reserved one among them.
    bool HasSize() const { return code >= 0xC0 && code <= 0xCF && code != 0xC4 && code != 0xC8 && code != 0xCC; }
};

// The first one that begins at the offset or behind it, also between scans. Nothing behind the picture's end.
std::optional<JpegSegment> FindJpegSegment(std::string_view file, size_t offset);

// How the camera was held, as the number from 1 (upright) to 8 that Exif has for it; 1 when the file does not tell.
int ReadJpegOrientation(std::string_view file);

} // namespace kivo::image
