#pragma once

#include "engine/math3d/Forward.h"
#include "engine/render/effect/IParamTable.h"

#include <map>
#include <span>

namespace kivo {
struct AABB;
}
namespace kivo::render {
class IExtTechnique;
class ISceneContext;
} // namespace kivo::render

namespace kivo::world {

struct MeshBatch;

// The extended techniques that a model has shown so far, each with the model's own parameters. Main thread only.
class ModelTechniques {
public:
    // Ignores kinds that the renderer does not have.
    void Show(int32_t kind, bool on);
    bool IsShown(int32_t kind) const;
    bool IsAnyShown() const;
    // Returns null if the kind has never been shown, or has no parameters.
    render::IParamTable *GetValues(int32_t kind) const;

    // Adds all batches to the scene context, once for each technique that is on. Hot path.
    void Draw(render::ISceneContext &context, std::span<const MeshBatch> batches, const math3d::Matrix &world,
              const AABB &bounds, bool withScene) const;

private:
    struct Entry {
        render::IExtTechnique *technique;
        render::ParamTablePtr values;
        bool isShown = true;
    };

    std::map<int32_t, Entry> entries_; // by kind
};

} // namespace kivo::world
