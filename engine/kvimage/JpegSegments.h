#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

namespace kivo::image {

// A part of a JPEG file: FF, a code, a 16-bit length that includes itself, and the content.
struct JpegSegment {
    static constexpr uint8_t kJfif = 0xE0, kExif = 0xE1, kAdobe = 0xEE, kLastApplication = 0xEF, kComment = 0xFE;

    uint8_t code;
    size_t begin, end; // offsets in the file
    std::string_view content;

    // Whether it is a frame header. These have the codes C0 to CF, except for two kinds of tables and a reserved one.
    bool HasSize() const { return code >= 0xC0 && code <= 0xCF && code != 0xC4 && code != 0xC8 && code != 0xCC; }
};

// Finds the first segment at or after `offset`, also between scans. Nothing is found after the end of the image.
std::optional<JpegSegment> FindJpegSegment(std::string_view file, size_t offset);

// Whether the file is a JPEG file with a complete image. Phones often store more data after the image.
bool IsCompleteJpeg(std::string_view file);

// Returns the orientation from the Exif data, from 1 (upright) to 8. 1 if the file does not contain it.
int ReadJpegOrientation(std::string_view file);

} // namespace kivo::image
