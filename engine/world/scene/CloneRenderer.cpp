#include "engine/world/scene/CloneRenderer.h"

#include "engine/common/log/LogPrint.h"
#include "engine/render/pipeline/ISceneContext.h"
#include "engine/world/lighting/ObjectLights.h"
#include "engine/world/mesh/PointBounds.h"
#include "engine/world/space/ISpaceNode.h"

#include <bit>
#include <utility>

namespace kivo::world {

namespace {

// Takes the render contexts that a scene context is offered while it lives.
class ContextHooker final : public render::ISceneContext::IHooker {
public:
    ContextHooker(render::ISceneContext &context, std::vector<render::IRenderContext *> &captured)
        : context_(context), captured_(captured) {
        captured.clear();
        context.SetHooker(this);
    }
    ~ContextHooker() override { context_.SetHooker(nullptr); }

    bool OnRenderContext(render::IRenderContext &item) override {
        if (captured_.size() < kMostItems)
            captured_.push_back(&item);
        else
            common::LogError("Too many rendercontext to hook, clone render failed");
        return false;
    }

private:
    static constexpr size_t kMostItems = 1024;

    render::ISceneContext &context_;
    std::vector<render::IRenderContext *> &captured_;
};

uint64_t HashOf(const InstanceBatch &batch) {
    constexpr uint64_t kMix = 0x9E3779B97F4A7C15;
    return ((batch.key * kMix ^ uintptr_t(batch.mesh)) * kMix ^ uintptr_t(batch.materials)) * kMix >> 32;
}

AABB GetBoxAround(const IModel &model, std::span<const render::InstanceRecord> records) {
    PointBounds all;
    for (const render::InstanceRecord &record : records) {
        AABB box = model.GetSpaceNode()->GetBounding(BoundsSpace::Local);
        box.Transform(record.world);
        all.Add(box.min);
        all.Add(box.max);
    }
    return all.ToBox();
}

// Each step may take the model out of the scene.
void Draw(const Clone &clone, render::ISceneContext &context, ObjectLights &lights, const AABB *box) {
    if (clone.model) clone.model->PrepareRender();
    if (clone.model) lights.Apply(*clone.model, box);
    if (clone.model) clone.model->Render(context, RenderPass::Opaque);
    if (clone.model) clone.model->RenderExtra(context);
    if (clone.model && clone.model->IsTransparent()) clone.model->Render(context, RenderPass::Transparent);
}

} // namespace

void CloneRenderer::RenderClones(std::span<const Clone> clones, render::ISceneContext &context, ObjectLights &lights) {
    FormGroups(clones);
    WriteRecords(clones);
    RenderAgain(clones, context, lights);
}

void CloneRenderer::RenderAgain(std::span<const Clone> clones, render::ISceneContext &context, ObjectLights &lights) {
    for (const Group &group : groups_) RenderGroup(group, clones[group.leader], context, lights);
}

void CloneRenderer::FormGroups(std::span<const Clone> clones) {
    groups_.clear();
    groupOf_.resize(clones.size());
    table_.assign(std::bit_ceil(2 * clones.size()), kNoGroup);
    uint32_t group = kNoGroup;
    for (uint32_t i = 0; i < clones.size(); ++i) {
        IModel *model = clones[i].model;
        if (!model) {
            groupOf_[i] = kNoGroup;
            continue;
        }
        // Neighbours mostly belong together.
        if (i == 0 || model != clones[i - 1].model) {
            InstanceBatch batch = model->GetInstanceBatch();
            if (batch.key == 0) batch = {.mesh = model};
            if (group == kNoGroup || groups_[group].batch != batch) group = FindGroup(batch, i);
        }
        groupOf_[i] = group;
        ++groups_[group].count;
    }
}

uint32_t CloneRenderer::FindGroup(const InstanceBatch &batch, uint32_t clone) {
    for (uint64_t place = HashOf(batch);; ++place) {
        uint32_t &group = table_[place & (table_.size() - 1)];
        if (group == kNoGroup) {
            group = uint32_t(groups_.size());
            groups_.push_back({batch, clone});
        }
        if (groups_[group].batch == batch) return group;
    }
}

void CloneRenderer::WriteRecords(std::span<const Clone> clones) {
    uint32_t total = 0;
    for (Group &group : groups_) group.end = std::exchange(total, total + group.count);
    if (records_.size() < total) records_.resize(total);
    for (size_t i = 0; i < clones.size(); ++i)
        if (groupOf_[i] != kNoGroup)
            clones[i].model->GetInstanceRecord(clones[i].instance, records_[groups_[groupOf_[i]].end++]);
}

void CloneRenderer::RenderGroup(const Group &group, const Clone &leader, render::ISceneContext &context,
                                ObjectLights &lights) {
    // A model that is alone is drawn as itself.
    if (group.count == 1 && leader.instance < 0) return Draw(leader, context, lights, nullptr);
    const auto records = std::span(records_).subspan(group.end - group.count, group.count);
    const AABB box = lights.ChoosesPerObject() && leader.model ? GetBoxAround(*leader.model, records) : AABB();
    {
        ContextHooker hooker(context, captured_);
        Draw(leader, context, lights, &box);
    }
    if (!leader.model) return;
    for (render::IRenderContext *item : captured_) {
        item->SetInstances(records);
        context.AddRenderContext(*item);
    }
}

} // namespace kivo::world
