#pragma once

#include "netbase/Api.h"

namespace kivo::netbase {

// The same layout as the system's address structure. Port and IP address are big-endian.
struct NetAddress {
    uint16_t family;
    uint16_t port;
    uint32_t ip;
    uint8_t zeros[8];
};

struct HostAddresses {
    char name[256];
    int count;
    uint32_t addresses[64]; // big-endian
    char texts[64][16];
};

NETBASE_BEGIN

// IP addresses and ports in parameters and results are in host byte order. If the output parameter of a function may be
// null, the function uses a static buffer that all threads share.
NetAddress *netbase_addr_make(NetAddress *address, const char *host, int port);
NetAddress *netbase_addr_make_ip(NetAddress *address, uint32_t ip, int port);
// Converts a dotted address, or looks up a host name, which may take some time. Returns 0, or -1 if the name is
// unknown.
int netbase_addr_resolve(NetAddress *address, const char *host);
void netbase_addr_set_family(NetAddress *address, int family);
void netbase_addr_set_ip(NetAddress *address, uint32_t ip);
int netbase_addr_set_port(NetAddress *address, int port); // returns the port in network byte order
int netbase_addr_family(const NetAddress *address);
uint32_t netbase_addr_ip(const NetAddress *address);
int netbase_addr_port(const NetAddress *address);
int netbase_addr_compare(const NetAddress *a,
                         const NetAddress *b); // 10 or -10 if the hosts differ, 1 or -1 if only the ports do, else 0
char *netbase_addr_format(const NetAddress *address, char *buffer); // "10.0.0.1:80"; the buffer needs up to 22 bytes

// Stores up to `capacity` addresses of this machine's host name in big-endian order, and returns their number. Returns
// -1 if the machine has no name, and -2 if the name cannot be resolved.
int netbase_sock_local_addresses(uint32_t *addresses, int capacity);
// Updates the global table that netbase_net_host_table returns.
int netbase_net_host_addresses(int flag);
const HostAddresses *netbase_net_host_table();

NETBASE_END

} // namespace kivo::netbase
