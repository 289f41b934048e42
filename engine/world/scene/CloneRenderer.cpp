/*
 * Draws clones in groups, so that the clones of one batch share the render contexts of the group's
 * first clone. RenderClones lets FormGroups assign the clones to groups and CollectInstances put
 * each group's instance data side by side. RenderGroup then draws the leader, intercepts its
 * contexts, gives them the data of the whole group and adds them to the scene. RenderAgain repeats
 * only this last step, so it needs the same clones as the RenderClones call before it. Batch
 * numbers outlast a frame.
 */
#include "engine/world/scene/CloneRenderer.h"

#include "engine/common/log/LogPrint.h"
#include "engine/render/pipeline/ISceneContext.h"
#include "engine/world/lighting/ObjectLights.h"
#include "engine/world/mesh/PointBounds.h"
#include "engine/world/scene/DrawCache.h"
#include "engine/world/space/ISpaceNode.h"

#include <algorithm>
#include <utility>

namespace kivo::world {

namespace {

// As long as it exists, it intercepts the render contexts that are added to a scene context.
class ContextHooker final : public render::ISceneContext::IHooker {
public:
    ContextHooker(render::ISceneContext &context, std::vector<render::IRenderContext *> &captured)
        : context_(context), captured_(captured) {
        captured.clear();
        context.SetHooker(this);
    }
    ~ContextHooker() override { context_.SetHooker(nullptr); }

    bool OnRenderContext(render::IRenderContext &item) override {
        if (captured_.size() < kMaxItems)
            captured_.push_back(&item);
        else
            common::LogError("Too many rendercontext to hook, clone render failed");
        return false;
    }

private:
    static constexpr size_t kMaxItems = 1024;

    render::ISceneContext &context_;
    std::vector<render::IRenderContext *> &captured_;
};

// Returns the box around instances of a model. `getWorld` returns the matrix of an instance.
AABB GetBoxAround(const IModel &model, const auto &instances, auto getWorld) {
    PointBounds all;
    for (const auto &instance : instances) {
        AABB box = model.GetSpaceNode()->GetBounding(BoundsSpace::Local);
        box.Transform(getWorld(instance));
        all.Add(box.min);
        all.Add(box.max);
    }
    return all.ToBox();
}

// Each of these calls may remove the model from the scene.
void Draw(const Clone &clone, render::ISceneContext &context, ObjectLights &lights, const AABB *box) {
    if (clone.model) clone.model->PrepareRender();
    if (clone.model) lights.Apply(*clone.model, box);
    if (clone.model) clone.model->Render(context, RenderPass::Opaque);
    if (clone.model) clone.model->RenderExtra(context);
    if (clone.model && clone.model->IsTransparent()) clone.model->Render(context, RenderPass::Transparent);
}

} // namespace

// --- Batches

size_t CloneRenderer::BatchHash::operator()(const InstanceBatch &batch) const {
    constexpr uint64_t kMix = 0x9E3779B97F4A7C15;
    // The upper half of a product depends on all lower bits of the input, so pointers that differ
    // in few bits still spread.
    return ((batch.key * kMix ^ uintptr_t(batch.mesh)) * kMix ^ uintptr_t(batch.materials)) * kMix >> 32;
}

uint32_t CloneRenderer::GetNumber(const InstanceBatch &batch) {
    // ReleaseOldBatches leaves lastBatch_ as it is, so the remembered number only counts while
    // batches_ has elements.
    if (batch == lastBatch_ && !batches_.empty()) return lastNumber_;
    // A number is an index into batches_. Both containers grow and are cleared together, so the
    // size is the next number.
    const auto [entry, isNew] = numbers_.try_emplace(batch, uint32_t(batches_.size()));
    if (isNew) batches_.emplace_back();
    lastBatch_ = batch;
    return lastNumber_ = entry->second;
}

void CloneRenderer::CacheInstance(IModel &model, SphereHandle sphere, DrawCache &cache) {
    const InstanceBatch batch = model.GetInstanceBatch();
    // Key 0 means that the model shares its batch with no other model, so there is nothing to
    // cache.
    if (batch.key == 0) return;
    render::InstanceRecord record;
    model.GetInstanceRecord(-1, record);
    cache.SetInstance(sphere, GetNumber(batch), record);
}

// The meshes and materials of many batches may not exist any more.
bool CloneRenderer::ReleaseOldBatches() {
    constexpr size_t kFewBatches = 1024;
    // The limit follows the largest number of groups seen since the last release. With 100 groups
    // it is 1024 + 4 * 100 = 1424, and the 1425th batch triggers the release.
    maxBatches_ = std::max(maxBatches_, groups_.size());
    if (batches_.size() <= kFewBatches + 4 * maxBatches_) return false;
    maxBatches_ = 0;
    // Invalidates all numbers given out so far, including those that CacheInstance passed to a
    // DrawCache. The caller learns this from the result, and must not use such entries for
    // FormGroups again.
    numbers_.clear();
    batches_.clear();
    return true;
}

// --- Every frame

void CloneRenderer::RenderClones(std::span<const Clone> clones, const DrawCache &cache, render::ISceneContext &context,
                                 ObjectLights &lights) {
    // Not done in RenderAgain, so records made for earlier items stay until the next RenderClones.
    ownRecords_.clear();
    FormGroups(clones, cache);
    CollectInstances(clones);
    RenderAgain(clones, context, lights);
}

void CloneRenderer::RenderAgain(std::span<const Clone> clones, render::ISceneContext &context, ObjectLights &lights) {
    for (const Group &group : groups_) RenderGroup(group, clones, context, lights);
}

void CloneRenderer::FormGroups(std::span<const Clone> clones, const DrawCache &cache) {
    groups_.clear();
    members_.clear();
    ++frame_;
    const IModel *last = nullptr;
    uint32_t batch = 0;
    for (uint32_t i = 0; i < clones.size(); ++i) {
        IModel *model = clones[i].model;
        if (!model) {
            // Keeps members_ parallel to the clones, which CollectInstances relies on.
            members_.push_back({kNoGroup, nullptr});
            continue;
        }
        const render::InstanceEntry *entry = cache.GetInstance(clones[i].sphere, batch);
        // Consecutive clones of one model keep the number found before, which saves the lookup.
        if (!entry && model != last) {
            const InstanceBatch own = model->GetInstanceBatch();
            // Without a key, the model's own address identifies the batch, so only clones of this
            // very model form a group.
            batch = GetNumber(own.key == 0 ? InstanceBatch{.mesh = model} : own);
        }
        last = model;
        BatchGroup &place = batches_[batch];
        // True for the first clone of a batch in this frame. The frame stamp avoids resetting all
        // batches each time.
        if (std::exchange(place.frame, frame_) != frame_) {
            place.group = uint32_t(groups_.size());
            groups_.push_back({i});
        }
        Group &group = groups_[place.group];
        // A single clone without an entry makes the whole group use records, since a group is
        // drawn from one array only.
        group.isCached &= entry != nullptr;
        ++group.count;
        members_.push_back({place.group, entry});
    }
}

void CloneRenderer::CollectInstances(std::span<const Clone> clones) {
    uint32_t entryCount = 0, recordCount = 0;
    for (Group &group : groups_) {
        uint32_t &total = group.isCached ? entryCount : recordCount;
        // First sets `end` to the group's start; the loop below moves it to the real end. Cached
        // groups of 3 and 2 start at 0 and 3, and end at 3 and 5.
        group.end = std::exchange(total, total + group.count);
    }
    // The arrays only grow, so they may have old elements at the end. Users must go by the range
    // of a group.
    if (entries_.size() < entryCount) entries_.resize(entryCount);
    if (records_.size() < recordCount) records_.resize(recordCount);
    for (size_t i = 0; i < clones.size(); ++i) {
        if (members_[i].group == kNoGroup) continue;
        Group &group = groups_[members_[i].group];
        if (group.isCached)
            entries_[group.end++] = members_[i].entry;
        else
            clones[i].model->GetInstanceRecord(clones[i].instance, records_[group.end++]);
    }
}

void CloneRenderer::RenderGroup(const Group &group, std::span<const Clone> clones, render::ISceneContext &context,
                                ObjectLights &lights) {
    const Clone &leader = clones[group.leader];
    // A single model is drawn without instancing.
    if (group.count == 1 && leader.instance < 0) return Draw(leader, context, lights, nullptr);
    std::span<const render::InstanceEntry *const> entries;
    std::span<const render::InstanceRecord> records;
    if (group.isCached)
        entries = std::span(entries_).subspan(group.end - group.count, group.count);
    else
        records = std::span(records_).subspan(group.end - group.count, group.count);

    AABB box;
    if (lights.ChoosesPerObject() && leader.model)
        box = group.isCached
                  ? GetBoxAround(*leader.model, entries, [](const auto *entry) { return entry->ToRecord().world; })
                  : GetBoxAround(*leader.model, records, [](const auto &record) { return record.world; });
    {
        // The hooker must be gone before the items are added below. Otherwise they would be
        // intercepted again, into the very list that is being read.
        ContextHooker hooker(context, captured_);
        Draw(leader, context, lights, &box);
    }
    // Drawing may have removed the model, and then the captured items are not used.
    if (!leader.model) return;
    for (render::IRenderContext *item : captured_) {
        if (!group.isCached) {
            item->SetInstances(records);
        } else if (!item->SetInstanceEntries(entries)) {
            // An item that does not take entries gets its own copy as records, which has to
            // outlast this function.
            std::vector<render::InstanceRecord> &own = ownRecords_.emplace_back();
            for (const render::InstanceEntry *entry : entries) own.push_back(entry->ToRecord());
            item->SetInstances(own);
        }
        context.AddRenderContext(*item);
    }
}

} // namespace kivo::world
