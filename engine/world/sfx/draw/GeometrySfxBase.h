#pragma once

#include "engine/math3d/AABB.h"
#include "engine/render/material/IMaterial.h"
#include "engine/world/sfx/SfxBase.h"
#include "engine/world/sfx/ShaderParamSet.h"
#include "engine/world/sfx/draw/SameSfxList.h"
#include "engine/world/sfx/draw/SfxSharedRes.h"
#include "engine/world/sfx/draw/SfxVertex.h"

namespace kivo::render {
class ICameraBase;
class IInstanceInfo;
} // namespace kivo::render

namespace kivo::world {

// By how much the projected depth of a place changes when it comes that much nearer, but no nearer than the near plane.
float GetRoundDepthBias(const render::ICameraBase &viewer, math3d::Vector3 place, float radius);

// The base of the kinds that draw triangles of their own. The kind says what they are; this decides how they are drawn:
// material, states, layer, fog, depth bias, and whether alone or in a batch. A kind
//
//   - calls DescribeRenderItem in its InitFromData,
//   - brings its shapes up to date in UpdateGeometry, and hands their number to Submit in Draw,
//   - writes them in FillVertices, which comes at once or, in a batch, after the scene's other transparent objects.
//
// Its record is a GeometrySfxBaseData. SpriteFx is the smallest to copy from.
class GeometrySfxBase : public SfxBase {
public:
    bool InitFromData(const SfxBaseData &record, int level) override;
    void ReleaseResources() override;

    bool IsTransparent() override { return rule_ != nullptr; }
    // In the transparent pass, while it plays: UpdateGeometry for its camera, then Draw. Where the list of batches
    // repeats a frame, it offers what it has drawn alone once more.
    void Render(render::ISceneContext &context, RenderPass pass) override;
    void SetRenderLevel(int level) override;
    void SetAffectByCamera(bool affected) override;
    void SetPostProcessEnable(bool enable) override;
    void SetFogEnable(bool enable) override;
    bool IsFogEnable() const override { return hasFog_; }
    void Set2D(bool is2D) override;
    void SetPassKind(int kind) override;

    // Equal for effects that may share a draw.
    uint64_t GetBatchKey();
    // For SameSfxList: the members, of which this is the first, have `count` shapes in all.
    void DrawBatch(render::ISceneContext &context, std::span<const SfxDraw> members, uint32_t count);
    // The last draws, alone or for a batch, in another view of the same frame.
    void DrawAgain(render::ISceneContext &context);

    // Made when it is first asked for: most members of a batch never need theirs. Null for a kind that draws nothing
    // itself.
    render::IRenderContext *GetRenderItem();

protected:
    struct ItemDesc {
        const SfxBatchRule &rule; // it outlives the effect
        SfxShape shape = SfxShape::Quad();
        bool blendsFrames = false;
        bool clampsTexture = false;
    };

    explicit GeometrySfxBase(SfxType type);
    ~GeometrySfxBase() override;

    // The rest comes from the record: technique, texture, blend mode and depth test.
    void DescribeRenderItem(const ItemDesc &desc);
    virtual void CreateRenderItem();
    // In its node's space. While it is 2D it has none.
    void SetBounds(const AABB &box);

    // --- A frame. Hot

    void AdvanceTime() override;
    // Not with animated shader parameters or changing pictures, nor with a depth bias that depends on its place.
    bool CanMergeRender() const override;
    virtual void Draw(render::ISceneContext &) {}
    // Writes as many shapes as `out` holds, and answers how many. `first` is 0 unless the rule is divisible.
    virtual uint32_t FillVertices(std::span<std::byte> /*out*/, uint32_t /*first*/) { return 0; }

    // Draws so many shapes, or lets a batch do so. With a matrix they are not in the world's space, and stay alone.
    void Submit(render::ISceneContext &context, uint32_t count, const math3d::Matrix *world = nullptr);
    // One effect or a batch, through blocks of the pool. False when there is no room.
    virtual bool DrawShapes(render::ISceneContext &context, std::span<const SfxDraw> members, uint32_t count,
                            const math3d::Matrix *world);
    // As it stands, with the depth bias, the fog and the glow.
    void SubmitRenderItem(render::ISceneContext &context, const math3d::Matrix *world,
                          render::IInstanceInfo *instances = nullptr);
    // The scene's, or that of 2D effects. Null in a scene without one.
    const render::ICameraBase *GetViewer() const;
    // Gives the colour to the parameter that the record names, if it names one.
    void SetEffectColor(math3d::Color32 color);
    // What is added to the picture looks the same in any order, and is drawn last.
    bool IsOrderless() const;

    // --- What it is drawn with

    virtual render::ITechnique *GetTechnique(SfxPassKind kind);
    // Gives a new material, or an old one with another technique, all that no frame gives it.
    virtual void ApplyLook();
    // Milliseconds. Of a sheet with several pictures, all its shapes wear the one of that time.
    virtual float GetSheetTime() const { return WithinSheet(curTime_ * 1000); }
    // Where the record's sheet stands after so many milliseconds, which may be those of days.
    float WithinSheet(double time) const;
    // What the key takes beyond the item's states. Whoever changes it calls ForgetBatchKey.
    virtual uint64_t GetOwnBatchKey() const { return 0; }
    void ForgetBatchKey();
    // Of the render item's material.
    render::IParamTable &GetParams();
    bool HasGlow() const { return hasGlow_; }
    const SfxShape &GetShape() const { return shape_; }

    ShaderParamSet shaderParams_;
    float roundRadius_ = 0; // the record's, unless the kind has another

private:
    void BindPictures(float sheetTime);
    void ApplyDepthState();
    void SetLayer(bool isAfterPostProcess, int level);
    uint64_t ComputeBatchKey();
    void ApplyFog();
    void SubmitGlow(render::ISceneContext &context, const math3d::Matrix &world);

    std::unique_ptr<render::IRenderContext> item_;
    render::MaterialPtr material_;
    std::vector<render::IInstanceInfo *> draws_; // the frame's, each with its instances or null
    const SfxBatchRule *rule_ = nullptr;         // null: it draws nothing itself
    SfxShape shape_ = SfxShape::Quad();
    uint64_t batchKey_ = 0; // 0: to be computed
    AABB bounds_ = {.valid = 0};
    bool blendsFrames_ = false, clampsTexture_ = false, changesPicture_ = false;
    bool hasFog_ = false, hasGlow_ = false;
    bool isMerged_ = false; // a batch has drawn it in this frame
    bool hasComplained_ = false;
    SfxPassKind passKind_ = {};
    uint8_t layer_ = 0;
};

} // namespace kivo::world
