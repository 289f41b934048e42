#pragma once

#include <array>
#include <cstdint>
#include <string>

namespace kivo::lanternplay {

inline constexpr int kPlayerVersion = 100001; // as the service is told
inline constexpr const char *kPlayerSettings = "Ostrel/Ruvo/RuvoPlayer";
inline constexpr const char *kDefaultServiceHost = "127.0.0.1";

// Where the live service is, and what has been agreed with it (docs/live-streams.md).
struct PlayerConfig {
    // Of ruvoplayer.xml.
    std::string live_cgi_server = kDefaultServiceHost;
    std::string querycgi = std::string(kDefaultServiceHost) + "/query";

    // Of the user's settings.
    std::string linkServer = kDefaultServiceHost; // until the service has named one
    uint8_t linkKeyOffset = 0;
    std::string accountSuffix = "@localhost";
    std::array<std::string, 2> pullPrefixes; // of addresses that have to be resolved; an empty one matches none

    // What is missing or cannot be read stays as it is.
    void Load(const std::string &folder);
    bool IsPullAddress(const std::string &url) const;
};

} // namespace kivo::lanternplay
