#pragma once

#include <array>
#include <cstdint>
#include <string>
#include <vector>

namespace platform {

enum class AdapterKind { Ethernet, Wireless, Other };

struct NetworkAdapter {
    AdapterKind kind = AdapterKind::Other;
    std::array<uint8_t, 6> hardware{};
    std::string address = "0.0.0.0"; // the first of version 4; this one when there is none
    std::string mask = "0.0.0.0";
};

// In the system's order. Empty when it does not tell.
std::vector<NetworkAdapter> ListNetworkAdapters();

// What a TCP socket has taken from its sender and the peer's machine has not confirmed yet. 0 for a closed one.
size_t CountUnconfirmedBytes(int socket);

} // namespace platform
