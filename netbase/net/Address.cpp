#include "netbase/net/Address.h"

#include "engine/common/ByteReader.h"
#include "netbase/Inside.h"
#include "platform/Socket.h"

#include <cstdio>

namespace kivo::netbase {

using common::detail::SwapBytes;

constexpr uint16_t kInternet = 2;
static HostAddresses s_host;

NetAddress *netbase_addr_make(NetAddress *address, const char *host, int port) {
    static NetAddress shared;
    address = netbase_addr_make_ip(address ? address : &shared, 0, port);
    netbase_addr_resolve(address, host);
    return address;
}

NetAddress *netbase_addr_make_ip(NetAddress *address, uint32_t ip, int port) {
    *address = {kInternet, SwapBytes(uint16_t(port)), SwapBytes(ip)};
    return address;
}

int netbase_addr_resolve(NetAddress *address, const char *host) {
    const std::string name(TextOf(host));
    const bool isDotted = name.find_first_not_of("0123456789.") == name.npos;
    const std::vector<uint32_t> found = isDotted ? std::vector{platform::ParseHost(name)} : platform::LookUpHost(name);
    constexpr uint32_t kEverybody = 0xFFFFFFFF; // also the result for text that is not an address
    if (found.empty() || (found.front() == kEverybody && name != "255.255.255.255")) return -1;
    netbase_addr_set_ip(address, found.front());
    return 0;
}

void netbase_addr_set_family(NetAddress *address, int family) { address->family = uint16_t(family); }
void netbase_addr_set_ip(NetAddress *address, uint32_t ip) { address->ip = SwapBytes(ip); }
int netbase_addr_set_port(NetAddress *address, int port) { return address->port = SwapBytes(uint16_t(port)); }
int netbase_addr_family(const NetAddress *address) { return address->family; }
uint32_t netbase_addr_ip(const NetAddress *address) { return SwapBytes(address->ip); }
int netbase_addr_port(const NetAddress *address) { return SwapBytes(address->port); }

int netbase_addr_compare(const NetAddress *a, const NetAddress *b) {
    if (a->ip != b->ip) return netbase_addr_ip(a) > netbase_addr_ip(b) ? 10 : -10;
    return std::clamp(netbase_addr_port(a) - netbase_addr_port(b), -1, 1);
}

char *netbase_addr_format(const NetAddress *address, char *buffer) {
    static char shared[22];
    if (!buffer) buffer = shared;
    const auto *bytes = reinterpret_cast<const uint8_t *>(&address->ip);
    std::sprintf(buffer, "%d.%d.%d.%d:%d", bytes[0], bytes[1], bytes[2], bytes[3], SwapBytes(address->port));
    return buffer;
}

int netbase_sock_local_addresses(uint32_t *addresses, int capacity) {
    const std::string name = platform::OwnHostName();
    if (name.empty()) return -1;
    const std::vector<uint32_t> found = platform::LookUpHost(name);
    if (found.empty()) return -2;
    const int count = std::clamp(capacity, 0, int(found.size()));
    std::transform(found.begin(), found.begin() + count, addresses, SwapBytes<uint32_t>);
    return count;
}

int netbase_net_host_addresses(int) {
    const std::string name = platform::OwnHostName();
    WriteText(s_host.name, name.empty() ? "unknowhost" : name);
    s_host.count = std::max(netbase_sock_local_addresses(s_host.addresses, std::size(s_host.addresses)), 0);
    for (int i = 0; i < s_host.count; ++i) {
        const NetAddress address = {.ip = s_host.addresses[i]};
        char text[22];
        WriteText(s_host.texts[i], {text, TextOf(netbase_addr_format(&address, text)).find(':')});
    }
    return 0;
}

const HostAddresses *netbase_net_host_table() { return &s_host; }

} // namespace kivo::netbase
