#pragma once

#include <cstddef>
#include <string_view>

// An AMR file (RFC 4867) is its mark, then frames of 20 ms: a byte whose bits 3 to 6 are the frame's type, and as many
// more as the type says.
namespace kivo::audio {

inline constexpr std::string_view kAmrMark = "#!AMR\n", kAmrWBMark = "#!AMR-WB\n";
inline constexpr size_t kAmrFrameSamples = 160, kAmrWBFrameSamples = 320;

} // namespace kivo::audio
