#include "lanternplay/meshrelay/meshrelay.h"

#include "platform/Worker.h"

namespace {

class Refuser {
public:
    explicit Refuser(const MeshRelayParams &params) : params_(params) {}

    void Add() {
        std::lock_guard lock(mutex_);
        ++waiting_;
        added_.notify_one();
    }
    void Run(std::stop_token stop) {
        while (Take(stop))
            if (params_.notify) params_.notify(params_.user, kMeshRelayNetworkError, "");
    }

private:
    bool Take(std::stop_token stop) {
        std::unique_lock lock(mutex_);
        added_.wait(lock, stop, [this] { return waiting_ > 0; });
        return !stop.stop_requested() && waiting_--;
    }

    const MeshRelayParams params_;
    std::mutex mutex_;
    std::condition_variable_any added_;
    size_t waiting_ = 0; // addresses without an answer
};

} // namespace

struct MeshRelay {
    std::shared_ptr<Refuser> refuser;
    platform::Worker thread;
};

MeshRelay *MeshRelayCreate(MeshRelayParams params) {
    const auto refuser = std::make_shared<Refuser>(params);
    return new MeshRelay{refuser, platform::Worker([refuser](std::stop_token stop) { refuser->Run(stop); })};
}

void MeshRelayDestroy(MeshRelay *layer) { delete layer; }

void P2PPushNewVpAddress(MeshRelay *layer, const char *, int32_t) {
    if (layer) layer->refuser->Add();
}

void P2PSetDelayMode(MeshRelay *, int) {}
