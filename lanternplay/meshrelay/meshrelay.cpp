/*
 * Stands in for a relay by refusing every address: P2PPushNewVpAddress queues it, and the layer's
 * thread takes it out and reports a network error through `notify`.
 */
#include "lanternplay/meshrelay/meshrelay.h"

#include "engine/framework/WorkQueue.h"
#include "platform/Worker.h"

namespace {

struct Refuser {
    void Run(std::stop_token stop) {
        while (addresses.Take(stop))
            if (params.notify) params.notify(params.user, kMeshRelayNetworkError, "");
    }

    const MeshRelayParams params;
    kivo::framework::WorkQueue<std::string> addresses;
};

} // namespace

struct MeshRelay {
    std::shared_ptr<Refuser> refuser;
    platform::Worker thread;
};

MeshRelay *MeshRelayCreate(MeshRelayParams params) {
    // The thread's function holds its own reference, so the Refuser does not depend on the
    // MeshRelay object alone.
    const auto refuser = std::make_shared<Refuser>(params);
    return new MeshRelay{refuser, platform::Worker([refuser](std::stop_token stop) { refuser->Run(stop); })};
}

void MeshRelayDestroy(MeshRelay *layer) { delete layer; }

void P2PPushNewVpAddress(MeshRelay *layer, const char *address, int32_t) {
    // A null address is queued as an empty text, so it is answered too.
    if (layer) layer->refuser->addresses.Push(address ? address : "");
}

void P2PSetDelayMode(MeshRelay *, int) {}
