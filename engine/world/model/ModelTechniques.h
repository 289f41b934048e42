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

// The extended techniques that a model has ever shown, each with values of the model's own. Main thread.
class ModelTechniques {
public:
    // Nothing happens for a kind that the renderer does not have.
    void Show(int32_t kind, bool on);
    bool IsShown(int32_t kind) const;
    bool IsAnyShown() const;
    // Null for a kind that has never been shown, or has no values.
    render::IParamTable *GetValues(int32_t kind) const;

    // Offers all batches to each technique that is shown. Hot.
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
