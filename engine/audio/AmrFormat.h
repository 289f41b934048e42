#pragma once

#include <cstddef>
#include <string_view>

// An AMR file (RFC 4867) starts with one of these signatures. The rest are frames of 20 ms each. The first byte of a
// frame contains its type, in bits 3 to 6. The type determines the size of the frame.
namespace kivo::audio {

inline constexpr std::string_view kAmrMark = "#!AMR\n", kAmrWBMark = "#!AMR-WB\n";
inline constexpr size_t kAmrFrameSamples = 160, kAmrWBFrameSamples = 320;

} // namespace kivo::audio
