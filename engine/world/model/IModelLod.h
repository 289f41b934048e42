#pragma once

#include "engine/math3d/Forward.h"
#include "engine/world/scene/ILODGroup.h"

#include <functional>
#include <optional>

namespace kivo::world {

// Scripts know the numbers.
enum class LodLevel : int { Full = 0, Coarse = 1, Hidden = 2 };

// A model that gives way to a coarse one with the distance, and then vanishes.
class IModelLod {
public:
    // What is given pushes the other distance aside. With both below 0, as at first, it is always shown.
    virtual void SetLodConfig(std::optional<float> farAway, std::optional<float> maxVisible) = 0;
    virtual LodDistances GetLodConfig() const = 0;
    // The name of a level of the scene's ILODGroup; empty for none.
    virtual void SetLodGroup(const char *name) = 0;
    virtual const char *GetLodGroup() const = 0;
    // The coarse one, which hangs below its node; the empty path removes it. The getter gives null without one.
    virtual void SetLodModel(const char *path) = 0;
    virtual const char *GetLodModel() const = 0;
    // Hears of every choice, and has to act on it: both models are then left shown. It may destroy the model.
    virtual void SetLodCallback(std::function<void(LodLevel)> callback) = 0;
    virtual void UpdateLod(const math3d::Vector3 &camera) = 0;

protected:
    ~IModelLod() = default;
};

} // namespace kivo::world
