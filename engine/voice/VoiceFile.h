#pragma once

#include <cstdint>
#include <optional>
#include <stop_token>
#include <string>
#include <vector>

// From a voice message's name to its samples. Any thread.
namespace kivo::voice {

inline constexpr size_t kLargestVoiceFile = 4 << 20;
inline constexpr int kLongestVoiceSeconds = 600;

// Nothing unless it is a regular file, and not too large.
std::optional<std::string> ReadVoiceFile(const std::string &path);
// By an address, an absolute path, or the name of a resource. Empty for any failure.
std::string FetchVoice(const std::string &path, std::stop_token stop = {});

struct VoiceSamples {
    int rate = 0;                 // Hz
    std::vector<int16_t> samples; // one channel
};

// AMR and AMR-WB, up to the first frame that is cut or has no data. Anything else has no samples.
VoiceSamples DecodeVoice(std::string_view file, float volume, std::stop_token stop = {});

} // namespace kivo::voice
