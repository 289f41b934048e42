#pragma once

#include <cstdint>

// libmeshrelay.so, the peer-to-peer layer. This implementation cannot transfer data. It answers each address with
// kMeshRelayNetworkError, so that the player switches to another CDN. LanternPlayApp loads it from its own folder, so
// it can be replaced by another library of the same name.
extern "C" {

struct MeshRelay;

#pragma GCC visibility push(default)

enum MeshRelayNotification { kMeshRelayNewAddress, kMeshRelayNetworkError, kMeshRelayServer };

// Callbacks are called on threads of the layer. The id of a stream consists of two words, `low` and `high`.
struct MeshRelayParams {
    void *user;
    intptr_t reserved;
    void (*createStream)(void *user, uint32_t low, uint32_t high, int32_t anchor);
    void (*streamData)(void *user, uint32_t low, uint32_t high, intptr_t a, intptr_t b, intptr_t c);
    void (*closeStream)(void *user, uint32_t low, uint32_t high);
    int (*getBufLen)(void *user, uint32_t low, uint32_t high);
    void (*notify)(void *user, int code, const char *text);
};
static_assert(sizeof(MeshRelayParams) == 7 * sizeof(void *));

MeshRelay *MeshRelayCreate(MeshRelayParams params);
// Afterwards there are no more callbacks.
void MeshRelayDestroy(MeshRelay *layer);
// Subscribes to the stream at this address.
void P2PPushNewVpAddress(MeshRelay *layer, const char *address, int32_t userId);
void P2PSetDelayMode(MeshRelay *layer, int mode);

#pragma GCC visibility pop
}
