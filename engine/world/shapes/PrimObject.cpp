/*
 * Creates objects that draw a batch of primitives at their node, and chooses a technique and
 * states for them from the vertex format. The look is checked at construction and at each Init,
 * while Draw uploads pending vertices and places the batch.
 */
#include "engine/world/shapes/PrimObject.h"

#include "engine/render/IRenderer.h"
#include "engine/render/effect/IStatesCache.h"
#include "engine/render/effect/ITechnique.h"

namespace kivo::world {

using namespace render;

PrimObjectFactory &PrimObjectFactory::Instance() {
    // Never destroyed, so objects can still reach their factory while the program shuts down.
    static auto &factory = *new PrimObjectFactory;
    return factory;
}

IPrimObject *PrimObjectFactory::CreatePrimObject(PrimitiveKind kind, uint32_t format, bool hasDefaultLook) {
    PrimitivesPtr batch = CreatePrimitives(kind, format);
    if (!batch) return nullptr;
    auto *object = new PrimObject(std::move(batch), hasDefaultLook);
    Adopt(*object);
    return object;
}

PrimObject::PrimObject(PrimitivesPtr batch, bool hasDefaultLook)
    : batch_(std::move(batch)), hasDefaultLook_(hasDefaultLook) {
    UpdateDefaultLook();
}

void PrimObject::UpdateDefaultLook() {
    constexpr uint32_t kTextureSets = 0xF00;
    const uint32_t format = GetVertexFormat();
    // The format is remembered even if it has no colors. As long as it stays the same, a further
    // Init returns here and keeps the sampler and depth states that the caller has set since.
    if (!hasDefaultLook_ || std::exchange(lookFormat_, format) == format || !(format & MaskColor)) return;

    const bool isOnScreen = (format & MaskPositionT) && !(format & MaskPosition);
    const fx::TextureFilter filter = isOnScreen ? fx::FilterNearest : fx::FilterLinear;
    SetSamplerDesc(0, {.minFilter = filter, .magFilter = filter, .mipFilter = filter});
    SetDepthDesc({.test = !isOnScreen, .write = !isOnScreen});
    if (hasOwnTechnique_) return;
    const TechniquePtr technique = common::g_interfaces.renderer->GetSimpleTechnique(
        format & MaskPositionT ? SimplePosition::Screen : SimplePosition::WorldInFog,
        format & kTextureSets ? SimpleColor::VertexTexture : SimpleColor::Vertex);
    batch_->SetTechnique(technique.get());
}

bool PrimObject::Init(int32_t count, int32_t vertexCount, bool indexed) {
    // The format may have changed since the constructor ran, so the look is checked again.
    UpdateDefaultLook();
    return batch_->Create(count, vertexCount, indexed);
}

void PrimObject::SetTechnique(ITechnique *technique) {
    // Null gives up the own technique, so the next change of format can choose a default one
    // again.
    hasOwnTechnique_ = technique != nullptr;
    isTransparent_ = (technique && technique->GetKind() == ITechnique::kEffectKind) || GetBlendDesc().enable;
    batch_->SetTechnique(technique);
}

void PrimObject::SetBlendDesc(const BlendDesc &desc) {
    isTransparent_ = desc.enable;
    batch_->SetBlendState(desc);
}

void PrimObject::Draw(int32_t first, int32_t count) {
    if (std::exchange(hasChanged_, false)) CommitVertices(0);
    // Without a node, the batch keeps its last world matrix, which is initially the identity.
    if (const ISpaceNode *node = GetSpaceNode()) batch_->SetWorldMatrix(node->GetWorldMatrix());
    batch_->Render(first, count);
}

} // namespace kivo::world
