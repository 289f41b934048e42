#pragma once

#include <array>
#include <cstdint>
#include <string>

namespace kivo::lanternplay {

inline constexpr int kPlayerVersion = 100001; // version number sent to the service
inline constexpr const char *kPlayerSettings = "Ostrel/Ruvo/RuvoPlayer";
inline constexpr const char *kDefaultServiceHost = "127.0.0.1";

// The addresses of the live service, and parameters that were agreed with it (see docs/live-streams.md).
struct PlayerConfig {
    // From ruvoplayer.xml.
    std::string live_cgi_server = kDefaultServiceHost;
    std::string querycgi = std::string(kDefaultServiceHost) + "/query";

    // From the user's settings.
    std::string linkServer = kDefaultServiceHost; // used until the service has sent a server list
    uint8_t linkKeyOffset = 0;
    std::string accountSuffix = "@localhost";
    std::array<std::string, 2> pullPrefixes; // prefixes of URLs that must be resolved; an empty prefix matches none

    // Values that are missing or cannot be read keep their defaults.
    void Load(const std::string &folder);
    bool IsPullAddress(const std::string &url) const;
};

} // namespace kivo::lanternplay
