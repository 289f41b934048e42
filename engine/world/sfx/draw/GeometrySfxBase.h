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

// By how much the projected depth of a place changes if it moves closer by `radius`, but not past the near plane.
float GetRoundDepthBias(const render::ICameraBase &viewer, math3d::Vector3 position, float radius);

// Base class of effects that draw triangles of their own. The subclass provides the triangles. This class decides how
// they are drawn: material, render states, layer, fog, depth bias, and whether alone or in a batch. A subclass
//
//   - calls DescribeRenderItem in InitFromData,
//   - updates its shapes in UpdateGeometry, and passes their number to Submit in Draw,
//   - writes the vertices in FillVertices. That is called at once or, for a batch, after the scene's other transparent
//     objects.
//
// Its record must be a GeometrySfxBaseData. SpriteFx is the smallest example.
class GeometrySfxBase : public SfxBase {
public:
    bool InitFromData(const SfxBaseData &record, int level) override;
    void ReleaseResources() override;

    bool IsTransparent() override { return rule_ != nullptr; }
    // Calls UpdateGeometry for the active camera, then Draw. Only in the transparent pass, and while the effect plays.
    // If the frame is repeated for another view (see SameSfxList), submits the last draws again instead.
    void Render(render::ISceneContext &context, RenderPass pass) override;
    void SetRenderLevel(int level) override;
    void SetAffectByCamera(bool affected) override;
    void SetPostProcessEnable(bool enable) override;
    void SetFogEnable(bool enable) override;
    bool IsFogEnable() const override { return hasFog_; }
    void Set2D(bool is2D) override;
    void SetPassKind(int kind) override;

    // Effects with equal keys may be drawn in one batch.
    uint64_t GetBatchKey();
    // Called by SameSfxList on the first member of a batch. `count` is the number of shapes of all members.
    void DrawBatch(render::ISceneContext &context, std::span<const SfxDraw> members, uint32_t count);
    // Submits the last draws again, for another view of the same frame.
    void DrawAgain(render::ISceneContext &context);

    // Created on first use, because most members of a batch never need their own. Null if the effect draws nothing
    // itself.
    render::IRenderContext *GetRenderItem();

protected:
    struct ItemDesc {
        const SfxBatchRule &rule; // must outlive the effect
        SfxShape shape = SfxShape::Quad();
        bool blendsFrames = false;
        bool clampsTexture = false;
    };

    explicit GeometrySfxBase(SfxType type);
    ~GeometrySfxBase() override;

    // Technique, texture, blend mode and depth test come from the record.
    void DescribeRenderItem(const ItemDesc &desc);
    virtual void CreateRenderItem();
    // In the node's local space. Ignored while the effect is 2D.
    void SetBounds(const AABB &box);

    // --- Called every frame (hot path)

    void AdvanceTime() override;
    // False if shader parameters are animated, if the sheet consists of several textures, or if the depth bias depends
    // on the position.
    bool CanMergeRender() const override;
    virtual void Draw(render::ISceneContext &) {}
    // Writes as many shapes as fit into `out`, from shape `first` on, and returns their number. `first` is 0 unless the
    // batch rule is divisible.
    virtual uint32_t FillVertices(std::span<std::byte> /*out*/, uint32_t /*first*/) { return 0; }

    // Draws `count` shapes, or leaves them to a batch. With a matrix the vertices are in its local space, and not
    // batched.
    void Submit(render::ISceneContext &context, uint32_t count, const math3d::Matrix *world = nullptr);
    // Writes and draws the shapes of one effect or a batch. False if SfxGeometryPool has no room.
    virtual bool DrawShapes(render::ISceneContext &context, std::span<const SfxDraw> members, uint32_t count,
                            const math3d::Matrix *world);
    // Draws the render item as it is, with its depth bias and its glow.
    void SubmitRenderItem(render::ISceneContext &context, const math3d::Matrix *world,
                          render::IInstanceInfo *instances = nullptr);
    // The scene's active camera, or the 2D camera for 2D effects. Null if the scene has none.
    const render::ICameraBase *GetViewer() const;
    // Sets the shader parameter that the record names for this, if any.
    void SetEffectColor(math3d::Color32 color);
    // Whether the effect is additive. It then looks the same in any order, and is drawn last.
    bool IsOrderIndependent() const;

    // --- Material

    virtual render::ITechnique *GetTechnique(SfxPassKind kind);
    // Sets everything that does not change from frame to frame. Called for a new material, and when its technique
    // changes.
    virtual void ApplyLook();
    // Time within the sheet in milliseconds. If the sheet consists of several textures, all shapes use the same one.
    virtual float GetSheetTime() const { return WithinSheet(curTime_ * 1000); }
    // Wraps a time in milliseconds to the length of the sheet. Double, because endless effects run for days.
    float WithinSheet(double time) const;
    // What the subclass adds to the batch key. Call InvalidateBatchKey when it changes.
    virtual uint64_t GetOwnBatchKey() const { return 0; }
    void InvalidateBatchKey();
    // Parameters of the render item's material.
    render::IParamTable &GetParams();
    bool HasGlow() const { return hasGlow_; }
    const SfxShape &GetShape() const { return shape_; }

    ShaderParamSet shaderParams_;
    float roundRadius_ = 0; // from the record, unless the subclass changes it

private:
    void BindTextures(float sheetTime);
    void ApplyDepthState();
    void SetLayer(bool isAfterPostProcess, int level);
    uint64_t ComputeBatchKey();
    void ApplyFog();
    void SubmitGlow(render::ISceneContext &context, const math3d::Matrix &world);

    std::unique_ptr<render::IRenderContext> item_;
    render::MaterialPtr material_;
    std::vector<render::IInstanceInfo *> draws_; // draws of this frame, each with its instances or null
    const SfxBatchRule *rule_ = nullptr;         // null: it draws nothing itself
    SfxShape shape_ = SfxShape::Quad();
    uint64_t batchKey_ = 0; // 0: to be computed
    AABB bounds_ = {.valid = 0};
    bool blendsFrames_ = false, clampsTexture_ = false, hasAnimatedTexture_ = false;
    bool hasFog_ = false, hasGlow_ = false;
    bool isMerged_ = false; // a batch has drawn it in this frame
    bool hasLoggedError_ = false;
    SfxPassKind passKind_ = {};
    uint8_t layer_ = 0;
};

} // namespace kivo::world
