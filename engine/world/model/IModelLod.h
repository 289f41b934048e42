#pragma once

#include "engine/math3d/Forward.h"
#include "engine/world/scene/ILODGroup.h"

#include <functional>
#include <optional>

namespace kivo::world {

// Scripts use these values.
enum class LodLevel : int { Full = 0, Coarse = 1, Hidden = 2 };

// Replaces a model by a coarse one at a distance, and hides it farther away.
class IModelLod {
public:
    // `farAway` never exceeds `maxVisible`: setting one of them adjusts the other. If both are below 0, which is the
    // default, the model is always visible.
    virtual void SetLodConfig(std::optional<float> farAway, std::optional<float> maxVisible) = 0;
    virtual LodDistances GetLodConfig() const = 0;
    // The name of a level in the scene's ILODGroup, or empty.
    virtual void SetLodGroup(const char *name) = 0;
    virtual const char *GetLodGroup() const = 0;
    // The coarse model, which is a child of the model's node. An empty path removes it. The getter returns null if
    // there is none.
    virtual void SetLodModel(const char *path) = 0;
    virtual const char *GetLodModel() const = 0;
    // Called with every chosen level. With a callback, both models stay visible, and the callback has to show and hide
    // them. It may destroy the model.
    virtual void SetLodCallback(std::function<void(LodLevel)> callback) = 0;
    virtual void UpdateLod(const math3d::Vector3 &camera) = 0;

protected:
    ~IModelLod() = default;
};

} // namespace kivo::world
