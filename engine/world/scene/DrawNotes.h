#pragma once

#include "engine/render/material/MaterialEpoch.h"
#include "engine/render/pipeline/InstanceEntry.h"
#include "engine/world/space/SphereHandle.h"

#include <algorithm>
#include <memory>
#include <vector>

namespace kivo::world {

// What a scene's view has found out about the draws of its models, sphere by sphere. A frame in which nothing changes
// reads it from these dense arrays and touches no model: each has promised to tell its node when it no longer holds
// (IModel::WatchDraw). Changed materials end all of it. Hot; main thread only.
class DrawNotes {
public:
    // The model is settled: this is its one draw.
    void NoteDraw(SphereHandle sphere, render::IRenderContext &draw) {
        Page &page = EnsurePage(sphere);
        page.kinds[GetSlot(sphere)] = kSettled;
        page.draws[GetSlot(sphere)] = &draw;
    }
    // It is an instance of the batch with that number.
    void NoteInstance(SphereHandle sphere, uint32_t batch, const render::InstanceRecord &record) {
        Page &page = EnsurePage(sphere);
        page.kinds[GetSlot(sphere)] = kInstance;
        page.batches[GetSlot(sphere)] = batch;
        page.instances[GetSlot(sphere)] = render::InstanceEntry::Of(record);
    }
    void Drop(SphereHandle sphere) {
        if (Page *page = FindPage(sphere)) page->kinds[GetSlot(sphere)] = kNothing;
    }
    void DropAll() {
        for (const auto &page : pages_)
            if (page) std::ranges::fill(page->kinds, kNothing);
    }
    // Before a look at them, once a material may have changed.
    void CheckMaterials() {
        if (std::exchange(epoch_, render::MaterialEpoch::Get()) != epoch_) DropAll();
    }

    // Null unless that is noted.
    render::IRenderContext *GetDraw(SphereHandle sphere) const {
        const Page *page = FindPage(sphere);
        return page && page->kinds[GetSlot(sphere)] == kSettled ? page->draws[GetSlot(sphere)] : nullptr;
    }
    // Null unless that is noted. What it points to stays as it is until the view looks at the model again.
    const render::InstanceEntry *GetInstance(SphereHandle sphere, uint32_t &batch) const {
        const Page *page = FindPage(sphere);
        if (!page || page->kinds[GetSlot(sphere)] != kInstance) return nullptr;
        batch = page->batches[GetSlot(sphere)];
        return &page->instances[GetSlot(sphere)];
    }
    bool IsInstance(SphereHandle sphere) const {
        const Page *page = FindPage(sphere);
        return page && page->kinds[GetSlot(sphere)] == kInstance;
    }

private:
    static constexpr uint32_t kPageSize = 1024;
    enum Kind : uint8_t { kNothing, kSettled, kInstance };

    struct Page {
        Kind kinds[kPageSize] = {};
        render::IRenderContext *draws[kPageSize];
        uint32_t batches[kPageSize];
        render::InstanceEntry instances[kPageSize];
    };

    static uint32_t GetSlot(SphereHandle sphere) { return uint32_t(sphere) % kPageSize; }
    Page *FindPage(SphereHandle sphere) const {
        const uint32_t page = uint32_t(sphere) / kPageSize;
        return page < pages_.size() ? pages_[page].get() : nullptr;
    }
    Page &EnsurePage(SphereHandle sphere) {
        const uint32_t page = uint32_t(sphere) / kPageSize;
        if (page >= pages_.size()) pages_.resize(page + 1);
        // Not make_unique, which would write all of it.
        if (!pages_[page]) pages_[page].reset(new Page);
        return *pages_[page];
    }

    std::vector<std::unique_ptr<Page>> pages_; // only for parts of the scene that have been in view
    uint64_t epoch_ = render::MaterialEpoch::kNever;
};

} // namespace kivo::world
