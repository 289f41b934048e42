#include "engine/fx/BaseEffect.h"

#include "engine/fx/Annotation.h"
#include "engine/fx/EffectLog.h"

namespace kivo::fx {

BaseEffect::~BaseEffect() = default;

std::shared_ptr<BaseEffect> BaseEffect::NewChild() {
    std::shared_ptr<BaseEffect> child = CreateChild();
    if (child) AddChild(child);
    return child;
}

void BaseEffect::AddChild(std::shared_ptr<BaseEffect> child) {
    if (child->parent_) {
        LogError("BaseEffect::AddChild failed! Child already has parent.");
        return;
    }
    child->samplerTextures_ = samplerTextures_;
    child->parent_ = this;
    children_.push_back(std::move(child));
}

uint32_t BaseEffect::FindTechnique(const std::string &name) const {
    for (uint32_t i = 0; i < children_.size(); ++i)
        if (children_[i]->name_ == name) return i + 1;
    return 0;
}

States *BaseEffect::SetRenderStateIds(const uint32_t *ids, size_t count) {
    renderStates_.reset(count ? NewStates(ids, count, StateKind::Render) : nullptr);
    return renderStates_.get();
}

States *BaseEffect::SetRenderStateMask(uint64_t mask) { return SetRenderStates(mask, nullptr); }

States *BaseEffect::SetRenderStates(uint64_t mask, const uint32_t *values) {
    renderStates_.reset(mask ? NewRenderStatesFromMaskValues(mask, values) : nullptr);
    return renderStates_.get();
}

States *BaseEffect::SetSamplerStateIds(uint32_t unit, const uint32_t *ids, size_t count) {
    return ReplaceSamplerStates(unit, OwnedStates(count ? NewStates(ids, count, StateKind::Sampler) : nullptr));
}

States *BaseEffect::SetSamplerStateMask(uint32_t unit, uint64_t mask) { return SetSamplerStates(unit, mask, nullptr); }

States *BaseEffect::SetSamplerStates(uint32_t unit, uint64_t mask, const uint32_t *values) {
    return ReplaceSamplerStates(unit, OwnedStates(mask ? NewStatesFromMaskValues(mask, values) : nullptr));
}

States *BaseEffect::ReplaceSamplerStates(uint32_t unit, OwnedStates states) {
    if (unit >= kSamplerUnitCount) return nullptr;
    if (unit >= samplerStates_.size()) {
        if (!states) return nullptr;
        samplerStates_.resize(unit + 1);
    }
    samplerStates_[unit] = std::move(states);
    return samplerStates_[unit].get();
}

States *BaseEffect::GetSamplerStates(uint32_t unit) const {
    return unit < samplerStates_.size() ? samplerStates_[unit].get() : nullptr;
}

bool BaseEffect::GetSamplerStateValue(uint32_t unit, uint32_t id, uint32_t *value) const {
    const States *states = GetSamplerStates(unit);
    return states && fx::GetStateValue(states, id, value);
}

bool BaseEffect::GetSamplerState(uint32_t unit, uint32_t id, int32_t *value) const {
    const States *states = GetSamplerStates(unit);
    return states && fx::GetState(states, id, value);
}

bool BaseEffect::GetSamplerStateFloat(uint32_t unit, uint32_t id, float *value) const {
    const States *states = GetSamplerStates(unit);
    return states && fx::GetStateFloat(states, id, value);
}

bool BaseEffect::SetRenderStateValue(uint32_t id, uint32_t value) {
    bool taken = renderStates_ && fx::SetStateValue(renderStates_.get(), id, value);
    for (const auto &child : children_) taken |= child->SetRenderStateValue(id, value);
    return taken;
}

bool BaseEffect::SetSamplerStateValue(uint32_t unit, uint32_t id, uint32_t value) {
    States *states = GetSamplerStates(unit);
    bool taken = states && fx::SetStateValue(states, id, value);
    for (const auto &child : children_) taken |= child->SetSamplerStateValue(unit, id, value);
    return taken;
}

bool BaseEffect::SetSamplerTexture(uint32_t unit, uint32_t param) {
    if (unit >= kSamplerUnitCount) return false;
    if (unit >= samplerTextures_.size()) samplerTextures_.resize(unit + 1);
    samplerTextures_[unit] = param;
    for (const auto &child : children_) child->SetSamplerTexture(unit, param);
    return true;
}

size_t BaseEffect::GetMemorySize() const {
    size_t size = sizeof(BaseEffect) + GetStatesMemorySize(renderStates_.get()) + name_.capacity();
    size += samplerStates_.capacity() * sizeof(samplerStates_[0]);
    for (const auto &states : samplerStates_) size += GetStatesMemorySize(states.get());
    if (annotations_) size += annotations_->MemorySize();
    size += children_.capacity() * sizeof(children_[0]);
    for (const auto &child : children_) size += child->GetMemorySize();
    return size;
}

} // namespace kivo::fx
