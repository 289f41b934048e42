#pragma once

#include <cstdint>
#include <optional>
#include <stop_token>
#include <string>
#include <vector>

// Loads and decodes voice messages. Thread-safe.
namespace kivo::voice {

inline constexpr size_t kMaxVoiceFileSize = 4 << 20;
inline constexpr int kMaxVoiceSeconds = 600;

// Empty unless it is a regular file, and not too large.
std::optional<std::string> ReadVoiceFile(const std::string &path);
// `path` is a URL, an absolute path, or the name of a resource. Empty if that fails.
std::string FetchVoice(const std::string &path, std::stop_token stop = {});

struct VoiceSamples {
    int rate = 0;                 // Hz
    std::vector<int16_t> samples; // one channel
};

// Decodes AMR and AMR-WB, up to the first frame that is incomplete or has no data. For other formats there are no
// samples.
VoiceSamples DecodeVoice(std::string_view file, float volume, std::stop_token stop = {});

} // namespace kivo::voice
