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
    std::string address = "0.0.0.0"; // the first IPv4 address; 0.0.0.0 if there is none
    std::string mask = "0.0.0.0";
};

// Returns the adapters in the system's order. Empty if the system does not report them.
std::vector<NetworkAdapter> ListNetworkAdapters();

// Returns the number of bytes that were sent through a TCP socket and that the peer's machine has not confirmed yet. 0
// for a closed socket.
size_t CountUnconfirmedBytes(int socket);

} // namespace platform
