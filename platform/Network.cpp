#include "platform/Network.h"

#include <arpa/inet.h>
#include <ifaddrs.h>
#include <linux/sockios.h>
#include <net/if_arp.h>
#include <netpacket/packet.h>
#include <sys/ioctl.h>

#include <algorithm>
#include <filesystem>
#include <memory>

namespace platform {

namespace {

struct NamedAdapter {
    std::string name;
    NetworkAdapter adapter;
};

AdapterKind KindOf(const std::string &name, int hardwareType) {
    if (hardwareType != ARPHRD_ETHER) return AdapterKind::Other;
    std::error_code error;
    bool wireless = std::filesystem::exists("/sys/class/net/" + name + "/wireless", error);
    return wireless ? AdapterKind::Wireless : AdapterKind::Ethernet;
}

std::string ToText(const sockaddr *address) {
    char text[INET_ADDRSTRLEN] = "";
    if (address) inet_ntop(AF_INET, &reinterpret_cast<const sockaddr_in *>(address)->sin_addr, text, sizeof text);
    return text;
}

} // namespace

std::vector<NetworkAdapter> ListNetworkAdapters() {
    ifaddrs *first = nullptr;
    if (getifaddrs(&first) != 0) return {};
    std::unique_ptr<ifaddrs, void (*)(ifaddrs *)> owner(first, freeifaddrs);

    // The list has one entry per adapter and address family. The hardware entries come first.
    std::vector<NamedAdapter> found;
    for (const ifaddrs *entry = first; entry; entry = entry->ifa_next) {
        if (!entry->ifa_addr || entry->ifa_addr->sa_family != AF_PACKET) continue;
        const auto *link = reinterpret_cast<const sockaddr_ll *>(entry->ifa_addr);
        NamedAdapter &made = found.emplace_back(NamedAdapter{entry->ifa_name, {}});
        made.adapter.kind = KindOf(made.name, link->sll_hatype);
        std::copy_n(link->sll_addr, made.adapter.hardware.size(), made.adapter.hardware.begin());
    }
    for (const ifaddrs *entry = first; entry; entry = entry->ifa_next) {
        if (!entry->ifa_addr || entry->ifa_addr->sa_family != AF_INET) continue;
        auto its = std::find_if(found.begin(), found.end(),
                                [&](const NamedAdapter &candidate) { return candidate.name == entry->ifa_name; });
        if (its == found.end() || its->adapter.address != NetworkAdapter().address) continue;
        its->adapter.address = ToText(entry->ifa_addr);
        its->adapter.mask = ToText(entry->ifa_netmask);
    }
    std::vector<NetworkAdapter> adapters;
    for (NamedAdapter &each : found) adapters.push_back(std::move(each.adapter));
    return adapters;
}

size_t CountUnconfirmedBytes(int socket) {
    int count = 0;
    return ioctl(socket, SIOCOUTQ, &count) == 0 ? size_t(count) : 0;
}

} // namespace platform
