#pragma once

#include "engine/render/geometry/IPrimitives.h"

#include <memory>
#include <mutex>
#include <unordered_map>
#include <vector>

namespace kivo::render {

class Primitives;
class StepQueue;

// Owns all immediate primitives. They draw through the published renderer.
class PrimitivesMgr {
public:
    static PrimitivesMgr &Instance();

    // With one stream of that mask; a mask of 0 gives no stream. Null without a renderer.
    IPrimitives *Create(PrimitiveKind kind, uint32_t mask);
    // Ignores what is not its own.
    void Destroy(IPrimitives *primitives);
    // Before the device and the techniques go; nothing without a device. Those that are still held are empty from now
    // on, and go with their Destroy.
    void DestroyAll();
    // After a reset of the device; a loss changes nothing. False when a buffer is still missing.
    bool RecreateDeviceObjects();

    // --- IPrimitives::RenderOverMainView. Main thread

    void AwaitMainView(Primitives &primitives);
    // Before each run of the steps.
    void DrawWaiting(StepQueue &steps);

private:
    PrimitivesMgr();
    ~PrimitivesMgr() = delete; // lives as long as the process

    std::mutex mutex_;
    std::unordered_map<const IPrimitives *, std::unique_ptr<Primitives>> all_, orphans_;
    std::vector<Primitives *> waiting_;
};

} // namespace kivo::render
