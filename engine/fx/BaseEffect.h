#pragma once

#include "engine/fx/States.h"

#include <memory>
#include <string>
#include <vector>

namespace kivo::fx {

class Annotation;

// What an effect, its techniques and their passes have in common: a name, annotations, render and sampler states, the
// textures bound to sampler units, and children. Children are numbered from 1; 0 stands for none.
class BaseEffect {
public:
    // Texture units are 0 to 63; operations refuse others.
    static constexpr uint32_t kSamplerUnitCount = 64;

    BaseEffect() = default;
    BaseEffect(const BaseEffect &) = delete;
    BaseEffect &operator=(const BaseEffect &) = delete;
    virtual ~BaseEffect();

    // A new node of the child kind, not yet added; null from a pass.
    virtual std::shared_ptr<BaseEffect> CreateChild() const = 0;
    virtual size_t GetMemorySize() const;

    std::shared_ptr<BaseEffect> NewChild();
    // The child takes over this node's texture bindings. A child that has a parent is refused with a log line.
    void AddChild(std::shared_ptr<BaseEffect> child);
    const std::shared_ptr<BaseEffect> &GetChild(uint32_t number) const { return children_[number - 1]; }
    uint32_t GetChildCount() const { return uint32_t(children_.size()); }
    BaseEffect *GetParent() const { return parent_; }
    // Number of the first child with that name: a technique of an effect, a pass of a technique.
    uint32_t FindTechnique(const std::string &name) const;

    const std::string &GetName() const { return name_; }
    void SetName(const char *name) { name_ = name; }
    const std::shared_ptr<Annotation> &GetAnnotations() const { return annotations_; }
    void SetAnnotations(std::shared_ptr<Annotation> annotations) { annotations_ = std::move(annotations); }

    // Replace this node's render block, or a unit's sampler block, by a new one for the given ids; without ids there is
    // no block afterwards. They return the new block or null.
    States *SetRenderStateIds(const uint32_t *ids, size_t count);
    States *SetRenderStateMask(uint64_t mask);
    States *SetRenderStates(uint64_t mask, const uint32_t *values);
    States *SetSamplerStateIds(uint32_t unit, const uint32_t *ids, size_t count);
    States *SetSamplerStateMask(uint32_t unit, uint64_t mask);
    States *SetSamplerStates(uint32_t unit, uint64_t mask, const uint32_t *values);

    States *GetRenderStates() const { return renderStates_.get(); }
    States *GetSamplerStates(uint32_t unit) const;
    // Length of the list of sampler blocks, units without a block included.
    uint32_t GetSamplerStatesCount() const { return uint32_t(samplerStates_.size()); }
    bool GetSamplerStateValue(uint32_t unit, uint32_t id, uint32_t *value) const;
    bool GetSamplerState(uint32_t unit, uint32_t id, int32_t *value) const;
    bool GetSamplerStateFloat(uint32_t unit, uint32_t id, float *value) const;

    // Write a value into every block of the subtree that holds the id; blocks never gain ids by it. True when any did.
    bool SetRenderStateValue(uint32_t id, uint32_t value);
    bool SetRenderState(uint32_t id, int32_t value) { return SetRenderStateValue(id, uint32_t(value)); }
    bool SetRenderStateFloat(uint32_t id, float value) {
        return SetRenderStateValue(id, std::bit_cast<uint32_t>(value));
    }
    bool SetSamplerStateValue(uint32_t unit, uint32_t id, uint32_t value);
    bool SetSamplerState(uint32_t unit, uint32_t id, int32_t value) {
        return SetSamplerStateValue(unit, id, uint32_t(value));
    }
    bool SetSamplerStateFloat(uint32_t unit, uint32_t id, float value) {
        return SetSamplerStateValue(unit, id, std::bit_cast<uint32_t>(value));
    }

    // Binds the texture of an effect's parameter (its number, 0 for none) to a unit, here and in all descendants. False
    // for a unit out of range.
    bool SetSamplerTexture(uint32_t unit, uint32_t param);
    const std::vector<uint32_t> &GetSamplerTextures() const { return samplerTextures_; }

protected:
    struct StatesDeleter {
        void operator()(States *states) const { FreeStates(states); }
    };
    using OwnedStates = std::unique_ptr<States, StatesDeleter>;

    OwnedStates renderStates_;
    std::vector<OwnedStates> samplerStates_; // by texture unit; entries may be null

private:
    States *ReplaceSamplerStates(uint32_t unit, OwnedStates states);

    std::string name_;
    std::shared_ptr<Annotation> annotations_;
    std::vector<std::shared_ptr<BaseEffect>> children_;
    std::vector<uint32_t> samplerTextures_;
    BaseEffect *parent_ = nullptr;
};

} // namespace kivo::fx
