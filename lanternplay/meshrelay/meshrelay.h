#pragma once

#include <cstdint>

// libmeshrelay.so, the peer-to-peer layer. This one has no transport: it answers each address with
// kMeshRelayNetworkError, so that the player takes another line. LanternPlayApp loads it from its own folder, so
// another of that name can take its place.
extern "C" {

struct MeshRelay;

#pragma GCC visibility push(default)

enum MeshRelayNotification { kMeshRelayNewAddress, kMeshRelayNetworkError, kMeshRelayServer };

// The callbacks come on threads of the layer's. A stream's id is two words, the low one first.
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
// No callback comes after it.
void MeshRelayDestroy(MeshRelay *layer);
// Subscribes to the stream there.
void P2PPushNewVpAddress(MeshRelay *layer, const char *address, int32_t userId);
void P2PSetDelayMode(MeshRelay *layer, int mode);

#pragma GCC visibility pop
}
