#pragma once

#include "engine/render/effect/ITechnique.h"
#include "engine/render/effect/StateSlots.h"
#include "engine/render/material/IMaterial.h"
#include "engine/render/pipeline/DrawItem.h"
#include "engine/render/pipeline/RenderGeometry.h"

namespace kivo::render {

// Instances that share a light map, and so are one draw.
struct InstanceBatch {
    ITexture *lightMap;
    IInstanceInfo *instances;
};

// A frame goes through thousands of these, so each holds only what a plain model needs. Everything else lies in a
// second block, made at first use, which a draw looks at only where the masks say so. The getters are hot.
class RenderContext final : public IRenderContext {
public:
    RenderContext();
    // Shares the source's textures; material and lights are those of the copy caches.
    RenderContext(const RenderContext &source);
    RenderContext &operator=(const RenderContext &) = delete;
    ~RenderContext() override;

    void Reset() override;
    RenderGeometry &GetGeometry() override { return geometry_; }
    const RenderGeometry &GetGeometry() const { return geometry_; }

    void SetWorldMatrix(const math3d::Matrix &world) override { transform_.world = world; }
    bool SetInstances(std::span<const InstanceRecord> records) override;
    bool SetInstanceEntries(std::span<const InstanceEntry *const> entries) override;
    void SetCamera(const ICameraBase *camera) override { SetLook(transform_.camera, camera); }
    void SetAffectByCamera(bool on) override { SetLook(transform_.affectedByCamera, on); }
    void SetSortLayer(uint8_t layer) override { SetLook(layer_, layer); }
    uint8_t GetSortLayer() const override { return layer_; }

    void SetTechnique(ITechnique *technique) override;
    void SetMaterial(IMaterial *material) override;
    ITechnique *GetTechnique() const override { return GetMaterial() ? GetMaterial()->GetTechnique() : technique_; }
    IMaterial *GetMaterial() const override { return geometry_.material_; }
    // What a context with a material was drawn with last; null before that.
    ITechnique *GetShownTechnique() const { return GetMaterial() ? technique_ : nullptr; }
    void SetShownTechnique(ITechnique &technique) const;
    ITechnique *SetEffectTechnique(ITechnique *technique) override;
    ITechnique *GetEffectTechnique() const;
    bool SetTexture(uint32_t stage, ITexture *texture) override;
    void SetMatrixSlot(uint32_t stage, const math3d::Matrix *matrix) override;
    void SetColor(math3d::Color32 color) override { SetLook(color_, color); }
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
    fx::CullMode FlipCullMode() override;
    void SetDepthBias(float bias) override { SetLook(depthBias_, bias); }
    void SetStencilRef(uint32_t reference) override { SetLook(stencilRef_, reference); }

    void SetOwner(void *owner) override { owner_ = owner; }
    void *GetOwner() const override { return owner_; }
    void SetDrawCountKind(int32_t kind) override;
    void SetName(const char *name) override;
    const char *GetName() const override;
    void SetName2(const char *name) override;
    const char *GetName2() const override;

    // --- For scene contexts and steps

    // The layer in the highest byte; in the opaque band the material's key follows.
    uint64_t GetSortKey() const { return GetItemKey() >> 24 << 24; }
    // With a byte below that keeps the draws of each material together where several have one key.
    uint64_t GetItemKey() const;
    // Another context's, with its material and its faces.
    void SetGeometry(const RenderGeometry &geometry);
    // Draws it now, with these instance streams if there are any.
    void Commit(IInstanceInfo *instances = nullptr) const;

    // --- For the render method

    const DrawTransform &GetTransform() const { return transform_; }
    math3d::Color32 GetColor() const { return color_; }
    const ILightUsage *GetLightUsage() const { return lights_; }
    const LightOrder *GetLightOrder() const { return lightOrder_; }
    const AmbientCube &GetDynamicGi() const;
    fx::CullMode GetCullMode() const { return fx::CullMode(cullMode_); }
    float GetDepthBias() const { return depthBias_; }
    uint32_t GetStencilRef() const { return stencilRef_; }
    uint32_t GetDrawCountKind() const { return drawCountKind_; }
    // Of depth, stencil or blending, and of a sampler. Null: the preset.
    const fx::States *GetStates(StateGroup group) const { return uses_ & Bit(group) ? FindStates(group) : nullptr; }
    const fx::States *GetSamplerStates(uint32_t stage) const;
    // A bit for each stage that has sampler states of its own, and for each that has a texture.
    uint32_t GetSamplerMask() const { return samplerMask_; }
    uint32_t GetTextureMask() const { return textureMask_; }
    // Up to the last that is set.
    std::span<ITexture *const> GetTextures() const { return textureMask_ ? FindTextures() : std::span<ITexture *>(); }
    // The part of a clip or sprite, else the material's transform, else the context's own matrix.
    math3d::Matrix GetTextureMatrix(uint32_t stage) const;
    // Without either, that depends on the material alone.
    bool HasTexturesOrMatrices() const { return textureMask_ || uses_ & Matrices; }
    // Contexts that have one number beside one material are drawn with the same states, colour and camera. 0: that is
    // not known, or textures of its own may change it at any time.
    uint64_t GetLook() const { return look_; }
    // Finds the number of one that has none: that of `other`, which may be null, if both are drawn alike.
    uint64_t FindLook(const RenderContext *other) const;
    // Of this frame.
    bool HasInstances() const { return uses_ & Instances && AreInstancesFresh(); }
    std::span<const InstanceRecord> GetInstanceRecords() const;
    std::span<const InstanceBatch> GetInstanceBatches() const;
    void NameRequest(DrawRequest &request) const;

private:
    struct Extras;
    enum Use : uint8_t { Matrices = 16, Instances = 32, MaterialName = 64, ModelName = 128 }; // below: state groups

    static constexpr uint8_t Bit(StateGroup group) { return uint8_t(1 << uint32_t(group)); }
    void SetUse(uint8_t bit, bool on) { uses_ = on ? uses_ | bit : uses_ & ~bit; }
    // For all that the look stands for.
    template <class Field>
    void SetLook(Field &field, std::type_identity_t<Field> value) {
        if (field == value) return;
        field = value;
        look_ = 0;
    }
    bool IsDrawnLike(const RenderContext &other) const;
    Extras &GetExtras();
    // For this frame. Answers the list for the batches.
    std::vector<InstanceBatch> &BeginInstances(std::span<const InstanceRecord> records, bool any);
    void CopyExtras(const RenderContext &source);
    void Bind(ITechnique *technique, IMaterial *material);
    void SetStates(StateGroup group, const StatesPtr &states);
    void SetRasterizer(fx::CullMode mode, bool wireframe);
    const fx::States *FindStates(StateGroup group) const;
    std::span<ITexture *const> FindTextures() const;
    bool AreInstancesFresh() const;

    // Submitting reads the first line of cache alone.
    uint8_t layer_ = layer::Opaque;
    uint8_t uses_ = 0;
    uint8_t drawCountKind_ = 0;
    uint16_t textureMask_ = 0, samplerMask_ = 0;
    mutable uint64_t look_ = 0;
    mutable ITechnique *technique_ = nullptr; // held; with a material, the shown one
    RenderGeometry geometry_;                 // its material is held
    uint8_t cullMode_ = fx::CullBack;
    bool wireframe_ = false;
    math3d::Color32 color_ = 0xffffffff;
    float depthBias_ = 0;
    uint32_t stencilRef_ = 0;
    const ILightUsage *lights_ = nullptr;
    const LightOrder *lightOrder_ = nullptr;
    DrawTransform transform_;
    std::unique_ptr<Extras> extras_;
    void *owner_ = nullptr;
};

// Sorted by material, contexts lie all over the memory: each is fetched while a few before it are drawn. Hot.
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
