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

    // Creates an object with one stream of this mask, or without streams if `mask` is 0. Null without a renderer.
    IPrimitives *Create(PrimitiveKind kind, uint32_t mask);
    // Ignores objects that were not created here.
    void Destroy(IPrimitives *primitives);
    // Call before the device and the techniques are destroyed. Does nothing without a device. Empties all objects;
    // those that are still in use exist until their Destroy.
    void DestroyAll();
    // Call after a reset of the device. Not necessary when the device is lost. Returns false if a buffer is still
    // missing.
    bool RecreateDeviceObjects();

    // --- IPrimitives::RenderOverMainView. Main thread

    void QueueForMainView(Primitives &primitives);
    // Draws the waiting primitives, if there is a main view. Called before each run of the steps.
    void FlushQueuedDraws(StepQueue &steps);

private:
    PrimitivesMgr();
    ~PrimitivesMgr() = delete; // lives as long as the process

    std::mutex mutex_;
    std::unordered_map<const IPrimitives *, std::unique_ptr<Primitives>> all_, orphans_;
    std::vector<Primitives *> waiting_;
};

} // namespace kivo::render
