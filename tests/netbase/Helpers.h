#pragma once

#include "netbase/Netbase.h"

#include <span>
#include <string>
#include <vector>

namespace kivo::netbase {

// A string value that is freed at the end of the scope.
struct Text : Value {
    explicit Text(std::string_view text = "") { netbase_val_init_text(this, text.data(), int(text.size())); }
    Text(const Text &) = delete;
    ~Text() { netbase_val_clear(this); }
    std::string Get() const { return {data.text, size_t(size)}; }
};

// Returns the items and deletes the list.
inline std::vector<std::string> ItemsOf(StringList *list) {
    std::vector<std::string> items;
    for (int i = 0; const Value *item = netbase_list_item(list, i); ++i)
        items.emplace_back(item->data.text, item->size);
    netbase_list_delete(list);
    return items;
}

// Simulates a peer that has sent these bytes.
inline void Feed(PageQueue &queue, std::span<const uint8_t> bytes) {
    netbase_pq_write(&queue, bytes.data(), int(bytes.size()));
}

// A listening socket on loopback. The system chooses the port.
struct Listener {
    Listener() {
        netbase_sock_bind(socket, netbase_addr_make(&address, "127.0.0.1", 0));
        netbase_sock_listen(socket, 8);
        netbase_sock_local_name(socket, &address);
    }
    ~Listener() { netbase_sock_close(socket); }
    std::string Port() const { return std::to_string(netbase_addr_port(&address)); }

    const int socket = netbase_sock_create(2, 1, 0);
    NetAddress address;
};

} // namespace kivo::netbase
