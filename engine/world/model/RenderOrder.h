#pragma once

#include "engine/render/material/IMaterial.h"
#include "engine/render/pipeline/IRenderContext.h"
#include "engine/world/model/IModelPicking.h"

namespace kivo::world {

class MeshSegment;

// One sub-mesh of one model: with what it is drawn, whether, and when. Whoever changes it tells the mesh renderer.
struct RenderOrder {
    MeshSegment *segment = nullptr;
    uint32_t subMesh = 0;  // within the segment
    int32_t groupSlot = 0; // of its material, in the model's group
    render::MaterialPtr material;
    std::shared_ptr<const fx::States> sampler; // the models', when it got the material

    HitMask hitMask = HitMask::Default;
    bool isVisible = true;
    bool isForcedTransparent = false;
    bool isMirrored = false; // by its track
    uint8_t level = 0;       // a sort layer; 0: its material's
    uint8_t bias = 0;

    bool IsTransparent() const { return isForcedTransparent || (material && material->IsTransparent()); }
    // The sum wraps round, which is how a bias lowers it.
    uint8_t GetSortLayer() const { return uint8_t((level ? level : GetOwnLevel()) + bias); }

private:
    uint8_t GetOwnLevel() const {
        if (IsTransparent()) return render::layer::Transparent;
        const bool cutsOut = material && material->GetTransparentMode() == render::TransparentMode::AlphaTest;
        return cutsOut ? render::layer::AlphaTest : render::layer::Opaque;
    }
};

} // namespace kivo::world
