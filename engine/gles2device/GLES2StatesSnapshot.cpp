#include "engine/gles2device/GLES2StatesSnapshot.h"

#include <bit>
#include <cstring>

// Layout of a snapshot: the masks, followed by the target, area, render states, and units that have changed, in this
// order.

namespace kivo::device {
namespace {

template <class Value>
void Put(std::byte *&to, const Value &value) {
    std::memcpy(to, &value, sizeof value);
    to += sizeof value;
}

template <class Value>
Value Take(const std::byte *&from) {
    Value value;
    std::memcpy(&value, from, sizeof value);
    from += sizeof value;
    return value;
}

template <class Action>
void ForEachBit(uint64_t mask, Action action) {
    for (; mask; mask &= mask - 1) action(uint32_t(std::countr_zero(mask)));
}

} // namespace

void GLES2StatesSnapshot::SetViewport(const Viewport &viewport) {
    if (std::exchange(area_.viewport, viewport) != viewport) changed_.others |= kArea;
}

void GLES2StatesSnapshot::SetScissor(const math3d::IntRect &scissor) {
    if (std::exchange(area_.scissor, scissor) != scissor) changed_.others |= kArea;
}

void GLES2StatesSnapshot::SetTarget(const Target &target) {
    target_ = target;
    const auto width = int32_t(target.width), height = int32_t(target.height);
    area_ = {{0, 0, width, height, area_.viewport.minDepth, area_.viewport.maxDepth}, {0, 0, width, height}};
    changed_.others |= kTarget | kArea;
}

size_t GLES2StatesSnapshot::CountBytes() const {
    const size_t size = sizeof(Masks) + (changed_.others & kTarget ? sizeof(Target) : 0) +
                        (changed_.others & kArea ? sizeof(Area) : 0) +
                        size_t(std::popcount(changed_.renderStates)) * sizeof(uint32_t) +
                        size_t(std::popcount(changed_.units)) * sizeof(SamplerStates);
    return (size + alignof(void *) - 1) / alignof(void *) * alignof(void *);
}

void GLES2StatesSnapshot::TakeSnapshot(std::byte *to) {
    const Masks changed = std::exchange(changed_, {});
    Put(to, changed);
    if (changed.others & kTarget) Put(to, target_);
    if (changed.others & kArea) Put(to, area_);
    ForEachBit(changed.renderStates, [&](uint32_t id) { Put(to, renderStates_[id]); });
    ForEachBit(changed.units, [&](uint32_t unit) { Put(to, units_[unit]); });
}

void GLES2StatesSnapshot::Replay(const std::byte *snapshot, GLES2CommandExecutor &executor) {
    RenderStates &states = executor.GetRenderStates();
    const auto changed = Take<Masks>(snapshot);
    if (changed.others & kTarget) {
        const auto [framebuffer, width, height] = Take<Target>(snapshot);
        executor.SetTarget(framebuffer, width, height);
    }
    if (changed.others & kArea) {
        const auto [viewport, scissor] = Take<Area>(snapshot);
        states.SetViewport(viewport);
        states.SetScissor(scissor);
    }
    ForEachBit(changed.renderStates, [&](uint32_t id) { states.Set(id, Take<uint32_t>(snapshot)); });
    ForEachBit(changed.units, [&](uint32_t unit) { executor.SetSamplerStates(unit, Take<SamplerStates>(snapshot)); });
}

} // namespace kivo::device
