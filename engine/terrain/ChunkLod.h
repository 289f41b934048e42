#pragma once

#include "engine/render/pipeline/IRenderContext.h"
#include "engine/terrain/TerrainStyle.h"
#include "engine/world/space/VisibleObject.h"

namespace kivo::render {
class IWaterTechnique;
}

namespace kivo::terrain {

// One chunk as an object of the scene: it draws its ground at the resolutions that it is told and its water, and has
// its mesh in the collision scene. Its node owns it while it is active, the cache otherwise. Main thread only.
class ChunkLod final : public world::VisibleObject<world::IVisibleObject> {
public:
    ChunkLod(ChunkId id, float chunkSize, std::unique_ptr<ChunkData> data);
    // Null for another kind.
    static ChunkLod *Of(world::ISpaceObject *object);
    static std::string GetNameOf(ChunkId id);

    ChunkId GetId() const { return id_; }
    // The way to its middle, at the height 0, from the terrain's origin.
    const math3d::Vector3 &GetHome() const { return home_; }
    const ChunkData &GetData() const { return data_; }
    // In the world, while it has a node. Both are hot.
    const math3d::Vector3 &GetMiddle() const { return middle_; }
    const AABB &GetWorldBox() const { return worldBox_; }

    // Does nothing the second time. False when the device refuses.
    bool InitRenderResources(const std::shared_ptr<TerrainStyle> &style);
    // Takes the style's settings.
    void Restyle();

    // `ends` are the distances at which the levels end. A chunk with holes stays at full detail.
    void UpdateLod(const math3d::Vector3 &eye, std::span<const float> ends);
    // The one behind a border, or null. The finer of the two decides.
    void MeetNeighbour(size_t border, const ChunkLod *neighbour);
    const Resolutions &GetResolutions() const { return wanted_; }

    // --- Queries, in the world, while it has a node

    // A hit before `t`, or else `t`.
    float HitByRay(const math3d::Line3 &segment, float t) const;
    float HitWaterByRay(const math3d::Line3 &segment, float t) const;
    bool Locate(float x, float z, HeightField::Spot &spot) const;

    // --- As an object

    const char *GetTypeName() const override { return ITerrain::kChunkTypeName; }
    uint32_t GetTypeId() const override;
    void OnAttach(world::ISpaceNode &node) override;
    void OnMoved() override;
    void OnEnterScene(world::IScene &scene) override;
    void OnLeaveScene(world::IScene &scene) override;
    void SetRenderLevel(int level) override;
    // Not squared, and no less than the bias behind the eye.
    float GetSortDistanceAlong(const math3d::Vector3 &eye, const math3d::Vector3 &direction) const override;
    bool PrepareRender() override;
    void UpdateLights(render::ILightUsage *lights) override;
    void Render(render::ISceneContext &context, world::RenderPass pass) override;

private:
    ~ChunkLod() override;

    bool InitGround();
    bool InitWater();
    void BindWater();
    void SetGroundIndices(const IndexBuffer &indices);
    void RenderWater(render::ISceneContext &context);

    const ChunkId id_;
    math3d::Vector3 middle_;
    AABB worldBox_;
    const math3d::Vector3 home_;
    ChunkData data_;

    std::shared_ptr<TerrainStyle> style_; // from its first activation on
    Resolutions wanted_, built_;
    uint32_t groundTriangles_ = 0, waterTriangles_ = 0;
    uint64_t materialEpoch_ = 0;
    uint32_t waterKind_ = 0;
    render::IWaterTechnique *waterTechnique_ = nullptr;
    common::Held<render::IVertexBuffer> groundVertices_, waterVertices_;
    std::unique_ptr<render::IRenderContext> ground_, water_;
    render::MaterialPtr waterMaterial_; // only one that is the terrain's
};

} // namespace kivo::terrain
