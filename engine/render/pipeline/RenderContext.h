#pragma once

#include "engine/render/effect/ITechnique.h"
#include "engine/render/effect/StateSlots.h"
#include "engine/render/material/IMaterial.h"
#include "engine/render/pipeline/DrawItem.h"
#include "engine/render/pipeline/RenderGeometry.h"

namespace kivo::render {

// Instances that share a light map, and are therefore one draw.
struct InstanceBatch {
    ITexture *lightMap;
    IInstanceInfo *instances;
};

// A frame uses thousands of these, so each object contains only what a simple model needs. Everything else is in a
// second block, which is allocated on first use. A draw reads it only if the masks say that it has to. The getters are
// hot paths.
class RenderContext final : public IRenderContext {
public:
    RenderContext();
    // Shares the textures of `source`. Material and lights are copies from MaterialCopyCache and LightCopyCache.
    RenderContext(const RenderContext &source);
    RenderContext &operator=(const RenderContext &) = delete;
    ~RenderContext() override;

    void Reset() override;
    RenderGeometry &GetGeometry() override { return geometry_; }
    const RenderGeometry &GetGeometry() const { return geometry_; }

    void SetWorldMatrix(const math3d::Matrix &world) override { transform_.world = world; }
    bool SetInstances(std::span<const InstanceRecord> records) override;
    bool SetInstanceEntries(std::span<const InstanceEntry *const> entries) override;
    void SetCamera(const ICameraBase *camera) override { SetDrawState(transform_.camera, camera); }
    void SetAffectByCamera(bool on) override { SetDrawState(transform_.affectedByCamera, on); }
    void SetSortLayer(uint8_t layer) override { SetDrawState(layer_, layer); }
    uint8_t GetSortLayer() const override { return layer_; }

    void SetTechnique(ITechnique *technique) override;
    void SetMaterial(IMaterial *material) override;
    ITechnique *GetTechnique() const override { return GetMaterial() ? GetMaterial()->GetTechnique() : technique_; }
    IMaterial *GetMaterial() const override { return geometry_.material_; }
    // The technique that a context with a material was last drawn with. Null before that, and without a material.
    ITechnique *GetShownTechnique() const { return GetMaterial() ? technique_ : nullptr; }
    void SetShownTechnique(ITechnique &technique) const;
    ITechnique *SetEffectTechnique(ITechnique *technique) override;
    ITechnique *GetEffectTechnique() const;
    bool SetTexture(uint32_t stage, ITexture *texture) override;
    void SetMatrixSlot(uint32_t stage, const math3d::Matrix *matrix) override;
    void SetColor(math3d::Color32 color) override { SetDrawState(color_, color); }
    void SetLightUsage(const ILightUsage *usage, const LightOrder *order) override;
    void SetDynamicGi(const AmbientCube &light) override;

    void SetDepthStates(const DepthDesc *states) override;
    void SetStencilStates(const StencilDesc *states) override;
    void SetBlendStates(const BlendDesc *states) override;
    void SetSamplerStates(uint32_t stage, const SamplerDesc *states) override;
    void SetDepthStatesShared(const StatesPtr &states) override { SetStates(StateGroup::Depth, states); }
    void SetStencilStatesShared(const StatesPtr &states) override { SetStates(StateGroup::Stencil, states); }
    void SetBlendStatesShared(const StatesPtr &states) override { SetStates(StateGroup::Blend, states); }
    void SetSamplerStatesShared(uint32_t stage, const StatesPtr &states) override;
    void SetCullMode(fx::CullMode mode, bool wireframe) override;
    void SetBackLitLikeFront(bool on) override { SetDrawState(backLitLikeFront_, on); }
    fx::CullMode FlipCullMode() override;
    void SetDepthBias(float bias) override { SetDrawState(depthBias_, bias); }
    void SetStencilRef(uint32_t reference) override { SetDrawState(stencilRef_, reference); }

    void SetOwner(void *owner) override { owner_ = owner; }
    void *GetOwner() const override { return owner_; }
    void SetDrawCountKind(int32_t kind) override;
    void SetName(const char *name) override;
    const char *GetName() const override;
    void SetName2(const char *name) override;
    const char *GetName2() const override;

    // --- For scene contexts and steps

    // The layer in the highest byte. In the opaque band, the material's key follows.
    uint64_t GetSortKey() const { return GetItemKey() >> 24 << 24; }
    // The sort key and one more byte, which keeps the draws of a material together if several materials have the same
    // key.
    uint64_t GetItemKey() const;
    // Copies the geometry of another context, with its material and its rasterizer states.
    void SetGeometry(const RenderGeometry &geometry);
    // Draws the context now. `instances` are its instance streams, or null.
    void Commit(IInstanceInfo *instances = nullptr) const;

    // --- For the render method

    const DrawTransform &GetTransform() const { return transform_; }
    math3d::Color32 GetColor() const { return color_; }
    const ILightUsage *GetLightUsage() const { return lights_; }
    const LightOrder *GetLightOrder() const { return lightOrder_; }
    const AmbientCube &GetDynamicGi() const;
    fx::CullMode GetCullMode() const { return fx::CullMode(cullMode_); }
    // The triangles that show their front if nothing is culled. Otherwise, always FrontFaceCW.
    fx::FrontFace GetFrontFace() const { return fx::FrontFace(frontFace_); }
    bool IsBackLitLikeFront() const { return backLitLikeFront_; }
    float GetDepthBias() const { return depthBias_; }
    uint32_t GetStencilRef() const { return stencilRef_; }
    uint32_t GetDrawCountKind() const { return drawCountKind_; }
    // The states for depth, stencil, or blending, and those of a sampler. Null means the preset.
    const fx::States *GetStates(StateGroup group) const { return uses_ & Bit(group) ? FindStates(group) : nullptr; }
    const fx::States *GetSamplerStates(uint32_t stage) const;
    // One bit for each stage with its own sampler states, and for each stage with a texture.
    uint32_t GetSamplerMask() const { return samplerMask_; }
    uint32_t GetTextureMask() const { return textureMask_; }
    // The textures up to the last one that is set.
    std::span<ITexture *const> GetTextures() const { return textureMask_ ? FindTextures() : std::span<ITexture *>(); }
    // If the texture is a clip or a sprite, the transform to its part of the image. Otherwise the material's transform,
    // if it has one, or else the context's own matrix.
    math3d::Matrix GetTextureMatrix(uint32_t stage) const;
    // If false, the texture matrix depends only on the material.
    bool HasTexturesOrMatrices() const { return textureMask_ || uses_ & Matrices; }
    // Contexts with the same material and the same number are drawn with the same states, color, and camera. 0 if this
    // is not known yet, or if the context has its own textures or matrices, which may change at any time.
    uint64_t GetDrawStateId() const { return drawStateId_; }
    // Assigns a number if there is none: that of `other` if both are drawn in the same way, or else a new one. `other`
    // may be null.
    uint64_t AssignDrawStateId(const RenderContext *other) const;
    // True if there are instances for this frame.
    bool HasInstances() const { return uses_ & Instances && AreInstancesFresh(); }
    std::span<const InstanceRecord> GetInstanceRecords() const;
    std::span<const InstanceBatch> GetInstanceBatches() const;
    void SetRequestNames(DrawRequest &request) const;

private:
    struct Extras;
    enum Use : uint8_t { Matrices = 16, Instances = 32, MaterialName = 64, ModelName = 128 }; // others: state groups

    static constexpr uint8_t Bit(StateGroup group) { return uint8_t(1 << uint32_t(group)); }
    void SetUse(uint8_t bit, bool on) { uses_ = on ? uses_ | bit : uses_ & ~bit; }
    // For everything that GetDrawStateId depends on.
    template <class Field>
    void SetDrawState(Field &field, std::type_identity_t<Field> value) {
        if (field == value) return;
        field = value;
        drawStateId_ = 0;
    }
    bool HasSameDrawState(const RenderContext &other) const;
    Extras &GetExtras();
    // Starts the instances of this frame. Returns the list for the batches.
    std::vector<InstanceBatch> &BeginInstances(std::span<const InstanceRecord> records, bool any);
    void CopyExtras(const RenderContext &source);
    void Bind(ITechnique *technique, IMaterial *material);
    void SetStates(StateGroup group, const StatesPtr &states);
    void SetRasterizer(fx::CullMode mode, bool wireframe, fx::FrontFace front = fx::FrontFaceCW);
    const fx::States *FindStates(StateGroup group) const;
    std::span<ITexture *const> FindTextures() const;
    bool AreInstancesFresh() const;

    // Submitting a context reads only the first cache line, so these members come first.
    uint8_t layer_ = layer::Opaque;
    uint8_t uses_ = 0;
    uint8_t drawCountKind_ = 0;
    uint16_t textureMask_ = 0, samplerMask_ = 0;
    mutable uint64_t drawStateId_ = 0;
    mutable ITechnique *technique_ = nullptr; // keeps a reference; with a material, the one last drawn
    RenderGeometry geometry_;                 // keeps a reference to its material
    uint8_t cullMode_ = fx::CullBack;
    uint8_t frontFace_ = fx::FrontFaceCW;
    bool wireframe_ = false;
    bool backLitLikeFront_ = false;
    math3d::Color32 color_ = 0xffffffff;
    float depthBias_ = 0;
    uint32_t stencilRef_ = 0;
    const ILightUsage *lights_ = nullptr;
    const LightOrder *lightOrder_ = nullptr;
    DrawTransform transform_;
    std::unique_ptr<Extras> extras_;
    void *owner_ = nullptr;
};

// Items that are sorted by material are scattered in memory, so each is prefetched while earlier ones are drawn. Hot
// path.
void ForEachDrawItem(std::span<const DrawItem> items, const auto &action) {
    constexpr size_t kLookAhead = 4, kCacheLine = 64;
    for (size_t i = 0; i < items.size(); ++i) {
        if (i + kLookAhead < items.size())
            for (size_t offset = 0; offset < sizeof(RenderContext); offset += kCacheLine)
                __builtin_prefetch(reinterpret_cast<const char *>(items[i + kLookAhead].context) + offset);
        action(items[i]);
    }
}

} // namespace kivo::render
