#pragma once

#include "engine/render/material/MaterialEpoch.h"
#include "engine/render/pipeline/InstanceEntry.h"
#include "engine/world/space/SphereHandle.h"

#include <algorithm>
#include <memory>
#include <utility>
#include <vector>

namespace kivo::world {

// The cached draws of the models in a scene, stored for each sphere. While nothing changes, a frame only reads these
// compact arrays, and does not access the models. Each model calls SpaceNode::InvalidateDraw when its entry is not
// valid any more (see IModel::WatchDraw). A changed material invalidates all entries. Hot path. Main thread only.
class DrawCache {
public:
    // The model is a single draw, and ready (see IModel::GetSettledDraw).
    void SetDraw(SphereHandle sphere, render::IRenderContext &draw) {
        Page &page = EnsurePage(sphere);
        page.kinds[GetSlot(sphere)] = kSettled;
        page.draws[GetSlot(sphere)] = &draw;
    }
    // The model is an instance of the batch with this number.
    void SetInstance(SphereHandle sphere, uint32_t batch, const render::InstanceRecord &record) {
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
    // Call before you read entries if a material may have changed.
    void CheckMaterials() {
        if (std::exchange(epoch_, render::MaterialEpoch::Get()) != epoch_) DropAll();
    }

    // Returns null if there is no such entry.
    render::IRenderContext *GetDraw(SphereHandle sphere) const {
        const Page *page = FindPage(sphere);
        return page && page->kinds[GetSlot(sphere)] == kSettled ? page->draws[GetSlot(sphere)] : nullptr;
    }
    // Returns null if there is no such entry. The result does not change until the view looks at the model again.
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
        // make_unique would initialize the whole page.
        if (!pages_[page]) pages_[page].reset(new Page);
        return *pages_[page];
    }

    std::vector<std::unique_ptr<Page>> pages_; // only for parts of the scene that have been in view
    uint64_t epoch_ = render::MaterialEpoch::kNever;
};

} // namespace kivo::world
