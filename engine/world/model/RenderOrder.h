#pragma once

#include "engine/render/material/IMaterial.h"
#include "engine/render/pipeline/IRenderContext.h"
#include "engine/world/model/IModelPicking.h"

namespace kivo::world {

class MeshSegment;

// How one sub-mesh of a model is drawn. After a change, call MeshRenderer::OnSubMeshesChanged.
struct RenderOrder {
    MeshSegment *segment = nullptr;
    uint32_t subMesh = 0;  // within the segment
    int32_t groupSlot = 0; // slot of its material in the model's group
    render::MaterialPtr material;
    std::shared_ptr<const fx::States> sampler; // result of GetModelSampler when the material was set

    HitMask hitMask = HitMask::Default;
    bool isVisible = true;
    bool isForcedTransparent = false;
    bool isMirrored = false; // by its track
    uint8_t level = 0;       // sort layer; 0: that of the material
    uint8_t bias = 0;

    bool IsTransparent() const { return isForcedTransparent || (material && material->IsTransparent()); }
    // The sum wraps around. That is how a bias can lower the layer.
    uint8_t GetSortLayer() const { return uint8_t((level ? level : GetOwnLevel()) + bias); }

private:
    uint8_t GetOwnLevel() const {
        if (IsTransparent()) return render::layer::Transparent;
        const bool cutsOut = material && material->GetTransparentMode() == render::TransparentMode::AlphaTest;
        return cutsOut ? render::layer::AlphaTest : render::layer::Opaque;
    }
};

} // namespace kivo::world
