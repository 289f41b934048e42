/*
 * Creates and owns immediate primitives under one mutex, and draws those that wait for the main
 * view. Create puts an object into all_, where it stays until Destroy takes it out or DestroyAll
 * empties it and moves it to orphans_. QueueForMainView collects plain pointers in waiting_, and
 * FlushQueuedDraws renders them once the step queue has a main view. Destroy therefore has to
 * clear an object out of waiting_ as well as out of its map.
 */
#include "engine/render/geometry/PrimitivesMgr.h"

#include "engine/device/KivoDevice.h"
#include "engine/render/IRenderer.h"
#include "engine/render/geometry/Primitives.h"
#include "engine/render/pipeline/StepQueue.h"

namespace kivo::render {

PrimitivesMgr::PrimitivesMgr() = default;

PrimitivesMgr &PrimitivesMgr::Instance() {
    static PrimitivesMgr &manager = *new PrimitivesMgr;
    return manager;
}

IPrimitives *PrimitivesMgr::Create(PrimitiveKind kind, uint32_t mask) {
    IRenderer *renderer = common::g_interfaces.renderer;
    std::unique_ptr<IRenderContext> context = renderer ? renderer->CreateRenderContext() : nullptr;
    if (!context) return nullptr;
    auto made = std::make_unique<Primitives>(*renderer, std::move(context), kind, mask);
    IPrimitives *primitives = made.get();
    std::lock_guard lock(mutex_);
    all_.emplace(primitives, std::move(made));
    return primitives;
}

// Deletes the object after unlocking, because that releases materials and textures.
void PrimitivesMgr::Destroy(IPrimitives *primitives) {
    // Declared before the lock and so destroyed after it, because locals go in reverse order.
    // Stays empty if neither map knows the pointer.
    decltype(all_)::node_type doomed;
    std::lock_guard lock(mutex_);
    std::erase(waiting_, primitives);
    doomed = (orphans_.contains(primitives) ? orphans_ : all_).extract(primitives);
}

void PrimitivesMgr::DestroyAll() {
    if (!device::KivoDevice::Current()) return;
    std::lock_guard lock(mutex_);
    waiting_.clear();
    for (const auto &[key, primitives] : all_) {
        if (IRenderContext *context = primitives->GetRenderContext()) context->Reset();
        primitives->SetTechnique(nullptr);
        primitives->ReleaseBuffers();
    }
    // Moves the map nodes, not the objects, so the pointers that callers hold still work for
    // Destroy. RecreateDeviceObjects no longer reaches these objects.
    orphans_.merge(all_);
}

bool PrimitivesMgr::RecreateDeviceObjects() {
    std::lock_guard lock(mutex_);
    bool all = true;
    // &= does not short-circuit: the remaining objects are restored even after one has failed.
    for (const auto &[key, primitives] : all_) all &= primitives->RestoreBuffers();
    return all;
}

void PrimitivesMgr::QueueForMainView(Primitives &primitives) {
    std::lock_guard lock(mutex_);
    if (!std::ranges::count(waiting_, &primitives)) waiting_.push_back(&primitives);
}

void PrimitivesMgr::FlushQueuedDraws(StepQueue &steps) {
    constexpr uint8_t kHighest = 7; // the highest layer of a band, relative to its middle
    // Held while the primitives render. The mutex is not recursive, so nothing called from there
    // may enter this manager.
    std::lock_guard lock(mutex_);
    if (waiting_.empty()) return;
    const bool isThere = steps.VisitMainView([&](StepType type) {
        for (Primitives *primitives : waiting_) {
            const uint8_t band = type == StepType::UI ? layer::TopGui : layer::Scene2D;
            primitives->GetRenderContext()->SetSortLayer(band + kHighest);
            primitives->Render(-1, -1);
        }
    });
    // Without a main view the queue is kept for the next call.
    if (isThere) waiting_.clear();
}

} // namespace kivo::render
