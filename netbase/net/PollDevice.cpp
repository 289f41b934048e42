#include "netbase/net/PollDevice.h"

#include "netbase/Inside.h"
#include "platform/Socket.h"

#include <bit>
#include <map>

namespace kivo::netbase {

struct PollDevice {
    struct Item {
        int events;
        void *user;
    };
    std::map<int, Item> items;
    int highest = 0;
    std::vector<platform::WatchedSocket> waited;
    size_t next = 0; // index of the next socket to report
};

constexpr size_t kMaxSockets = 64;
static bool s_isReady = false;

int netbase_poll_init(int driver) {
    if (s_isReady) return 1;
    s_isReady = driver <= 1;
    return s_isReady ? 0 : -1;
}

int netbase_poll_quit() {
    s_isReady = false;
    return 0;
}

int netbase_poll_create(PollDevice **device, int) {
    if (!device || !s_isReady) return -1;
    return (*device = NetNew<PollDevice>()) ? 0 : -2;
}

int netbase_poll_destroy(PollDevice *device) {
    if (!device || !s_isReady) return -1;
    NetDelete(device);
    return 0;
}

int netbase_poll_add(PollDevice *device, int socket, int events, void *user) {
    if (socket < 0 || device->items.size() == kMaxSockets) return -1;
    device->items[socket] = {events, user};
    device->highest = std::max(device->highest, socket);
    return 0;
}

int netbase_poll_set(PollDevice *device, int socket, int events) {
    if (!device->items.contains(socket)) return -1;
    device->items[socket].events = events;
    return 0;
}

int netbase_poll_del(PollDevice *device, int socket) {
    return socket > device->highest ? -1 : device->items.erase(socket) ? 0 : -2;
}

int netbase_poll_wait(PollDevice *device, int milliseconds) {
    device->waited.clear();
    device->next = 0;
    for (const auto &[socket, item] : device->items)
        if (item.events) device->waited.push_back({socket, item.events});
    if (platform::Poll(device->waited, milliseconds) < 0) return device->waited.clear(), -1;
    int count = 0;
    for (const platform::WatchedSocket &waited : device->waited) count += std::popcount(unsigned(waited.found));
    return count;
}

int netbase_poll_event(PollDevice *device, int *socket, int *events, void **user) {
    while (device->next < device->waited.size()) {
        const platform::WatchedSocket &waited = device->waited[device->next++];
        const auto item = device->items.find(waited.socket);
        if (item == device->items.end() || !(waited.found & item->second.events)) continue;
        StoreResult(socket, waited.socket);
        StoreResult(events, waited.found & item->second.events);
        StoreResult(user, item->second.user);
        return 0;
    }
    return -1;
}

} // namespace kivo::netbase
