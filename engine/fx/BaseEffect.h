#pragma once

#include "engine/fx/States.h"

#include <memory>
#include <string>
#include <vector>

namespace kivo::fx {

class Annotation;

// Base class of effects, techniques, and passes. It has a name, annotations, render and sampler states, textures bound
// to sampler units, and children. Children are numbered from 1; 0 means none.
class BaseEffect {
public:
    // Texture units are numbered from 0 to 63. Functions reject other numbers.
    static constexpr uint32_t kSamplerUnitCount = 64;

    BaseEffect() = default;
    BaseEffect(const BaseEffect &) = delete;
    BaseEffect &operator=(const BaseEffect &) = delete;
    virtual ~BaseEffect();

    // Creates a node of the right type for a child, without adding it. Null for a pass.
    virtual std::shared_ptr<BaseEffect> CreateChild() const = 0;
    virtual size_t GetMemorySize() const;

    std::shared_ptr<BaseEffect> NewChild();
    // Also copies the texture bindings of this node to the child. Logs an error if the child already has a parent.
    void AddChild(std::shared_ptr<BaseEffect> child);
    const std::shared_ptr<BaseEffect> &GetChild(uint32_t number) const { return children_[number - 1]; }
    uint32_t GetChildCount() const { return uint32_t(children_.size()); }
    BaseEffect *GetParent() const { return parent_; }
    // Returns the number of the first child with that name: a technique of an effect, or a pass of a technique.
    uint32_t FindTechnique(const std::string &name) const;

    const std::string &GetName() const { return name_; }
    void SetName(const char *name) { name_ = name; }
    const std::shared_ptr<Annotation> &GetAnnotations() const { return annotations_; }
    void SetAnnotations(std::shared_ptr<Annotation> annotations) { annotations_ = std::move(annotations); }

    // These replace the node's render states, or the sampler states of a unit, with a new block for the given ids.
    // Without ids, the old block is only removed. They return the new block or null.
    States *SetRenderStateIds(const uint32_t *ids, size_t count);
    States *SetRenderStateMask(uint64_t mask);
    States *SetRenderStates(uint64_t mask, const uint32_t *values);
    States *SetSamplerStateIds(uint32_t unit, const uint32_t *ids, size_t count);
    States *SetSamplerStateMask(uint32_t unit, uint64_t mask);
    States *SetSamplerStates(uint32_t unit, uint64_t mask, const uint32_t *values);

    States *GetRenderStates() const { return renderStates_.get(); }
    States *GetSamplerStates(uint32_t unit) const;
    // Size of the list of sampler states, including units without a block.
    uint32_t GetSamplerStatesCount() const { return uint32_t(samplerStates_.size()); }
    bool GetSamplerStateValue(uint32_t unit, uint32_t id, uint32_t *value) const;
    bool GetSamplerState(uint32_t unit, uint32_t id, int32_t *value) const;
    bool GetSamplerStateFloat(uint32_t unit, uint32_t id, float *value) const;

    // Set a value in each block of this node and its descendants that contains the id. Never add an id to a block.
    // Return true if any block contains it.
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

    // Binds the texture of a parameter to a unit, here and in all descendants. `param` is the parameter's number, or 0
    // for none. False if the unit is out of range.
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
