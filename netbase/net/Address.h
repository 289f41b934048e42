#pragma once

#include "netbase/Api.h"

namespace kivo::netbase {

// As the system has it: port and address with the highest byte first.
struct NetAddress {
    uint16_t family;
    uint16_t port;
    uint32_t ip;
    uint8_t zeros[8];
};

struct HostAddresses {
    char name[256];
    int count;
    uint32_t addresses[64]; // highest byte first
    char texts[64][16];
};

NETBASE_BEGIN

// Numbers that are passed or answered are in the machine's order. Where the result may be null, it goes into one buffer
// that all threads share.
NetAddress *netbase_addr_make(NetAddress *address, const char *host, int port);
NetAddress *netbase_addr_make_ip(NetAddress *address, uint32_t ip, int port);
// A text of digits and dots is converted; any other is looked up, which may take its time. 0; -1 for an unknown name.
int netbase_addr_resolve(NetAddress *address, const char *host);
void netbase_addr_set_family(NetAddress *address, int family);
void netbase_addr_set_ip(NetAddress *address, uint32_t ip);
int netbase_addr_set_port(NetAddress *address, int port); // answers it as it is stored
int netbase_addr_family(const NetAddress *address);
uint32_t netbase_addr_ip(const NetAddress *address);
int netbase_addr_port(const NetAddress *address);
int netbase_addr_compare(const NetAddress *a,
                         const NetAddress *b); // 10 or -10 by the host, else 1 or -1 by the port, else 0
char *netbase_addr_format(const NetAddress *address, char *buffer); // "10.0.0.1:80": up to 22 bytes

// What this machine's name stands for, highest byte first. How many; -1 without a name, -2 when it is unknown.
int netbase_sock_local_addresses(uint32_t *addresses, int capacity);
// Fills the process's one table anew.
int netbase_net_host_addresses(int flag);
const HostAddresses *netbase_net_host_table();

NETBASE_END

} // namespace kivo::netbase
