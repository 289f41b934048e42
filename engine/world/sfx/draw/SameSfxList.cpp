/*
 * Groups effect draws by key and rule, so that one render item can draw many effects. Add files
 * each draw under a label, and one index serves both labels_ and batches_. Render draws what is
 * left and clears the labels, while drawn_ lasts until the next Open because Repeat needs it.
 */
#include "engine/world/sfx/draw/SameSfxList.h"

#include "engine/utils/profiling/PerfScope.h"
#include "engine/world/WorldController.h"
#include "engine/world/sfx/draw/GeometrySfxBase.h"

namespace kivo::world {

void SameSfxList::Open() {
    drawn_.clear();
    s_open = WorldController::Instance().IsSfxMergeRender() ? this : nullptr;
}

size_t SameSfxList::FindOrBegin(const Label &label) {
    const auto index = size_t(std::ranges::find(labels_, label) - labels_.begin());
    if (index == labels_.size()) labels_.push_back(label);
    if (index == batches_.size()) batches_.emplace_back();
    return index;
}

void SameSfxList::Add(const SfxDraw &draw, const SfxBatchRule &rule, uint64_t key, render::ISceneContext &context) {
    size_t index = FindOrBegin({key, &rule});
    // Summed in 64 bits, so it cannot wrap. With maxShapes 100, a batch of 90 is full for a draw
    // of 20. A draw above the limit by itself still goes into an empty batch.
    if (Batch &found = batches_[index];
        uint64_t(found.count) + draw.count > rule.maxShapes || found.members.size() == rule.maxEffects) {
        if (rule.waitsWhenFull) {
            // Without its rule the label matches no later draw, so the next lookup starts a new
            // batch. That may reallocate batches_, so `found` must not be used afterwards.
            labels_[index].rule = nullptr;
            index = FindOrBegin({key, &rule});
        } else {
            Draw(found, context);
        }
    }
    batches_[index].members.push_back(draw);
    batches_[index].count += draw.count;
}

void SameSfxList::Render(render::ISceneContext &context) {
    s_open = nullptr;
    if (labels_.empty()) return;
    const utils::PerfScope<"SfxRender"> scope;
    for (size_t i = 0; i < labels_.size(); ++i) Draw(batches_[i], context);
    labels_.clear();
}

void SameSfxList::Draw(Batch &batch, render::ISceneContext &context) {
    if (batch.members.empty()) return;
    drawn_.push_back(batch.members.front().effect);
    drawn_.back()->DrawBatch(context, batch.members, batch.count);
    batch.members.clear();
    batch.count = 0;
}

void SameSfxList::Repeat(render::ISceneContext &context) {
    s_isRepeating = false;
    for (GeometrySfxBase *first : drawn_) first->DrawAgain(context);
}

} // namespace kivo::world
