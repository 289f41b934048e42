#pragma once

#include "engine/render/pipeline/IRenderContext.h"
#include "engine/terrain/TerrainStyle.h"
#include "engine/world/space/VisibleObject.h"

namespace kivo::render {
class IWaterTechnique;
}

namespace kivo::terrain {

// One chunk as an object of the scene. It draws its water, and its ground at the chosen resolutions, and puts its mesh
// into the collision scene. Owned by its node while it is active, and by the cache otherwise. Main thread only.
class ChunkLod final : public world::VisibleObject<world::IVisibleObject> {
public:
    ChunkLod(ChunkId id, float chunkSize, std::unique_ptr<ChunkData> data);
    // Returns null if the object is not a chunk.
    static ChunkLod *Of(world::ISpaceObject *object);
    static std::string GetNameOf(ChunkId id);

    ChunkId GetId() const { return id_; }
    // The center of the chunk, relative to the terrain's origin and at height 0.
    const math3d::Vector3 &GetHome() const { return home_; }
    const ChunkData &GetData() const { return data_; }
    // In world space, and only valid while the chunk has a node. Hot path.
    const math3d::Vector3 &GetMiddle() const { return middle_; }
    const AABB &GetWorldBox() const { return worldBox_; }

    // Returns false if the device fails. Does nothing if the resources exist already.
    bool InitRenderResources(const std::shared_ptr<TerrainStyle> &style);
    // Applies the settings of the style.
    void Restyle();

    // Chooses the level of detail. `ends` are the distances at which the levels end. A chunk with holes stays at full
    // detail.
    void UpdateLod(const math3d::Vector3 &eye, std::span<const float> ends);
    // Gives a border the finer resolution of the two chunks that meet there. `neighbour` may be null.
    void MatchNeighbour(size_t border, const ChunkLod *neighbour);
    const Resolutions &GetResolutions() const { return wanted_; }

    // --- Queries in world space, only while the chunk has a node

    // Return where the ray hits, as a fraction of the segment, or `t` if there is no hit before that.
    float HitByRay(const math3d::Line3 &segment, float t) const;
    float HitWaterByRay(const math3d::Line3 &segment, float t) const;
    bool Locate(float x, float z, HeightField::Spot &spot) const;

    // --- IVisibleObject

    const char *GetTypeName() const override { return ITerrain::kChunkTypeName; }
    uint32_t GetTypeId() const override;
    void OnAttach(world::ISpaceNode &node) override;
    void OnMoved() override;
    void OnEnterScene(world::IScene &scene) override;
    void OnLeaveScene(world::IScene &scene) override;
    void SetRenderLevel(int level) override;
    // Returns the distance, not its square. It is never less than the sort bias, even behind the camera.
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

    std::shared_ptr<TerrainStyle> style_; // null before the first activation
    Resolutions wanted_, built_;
    uint32_t groundTriangles_ = 0, waterTriangles_ = 0;
    uint64_t materialEpoch_ = 0;
    uint32_t waterKind_ = 0;
    render::IWaterTechnique *waterTechnique_ = nullptr;
    common::Held<render::IVertexBuffer> groundVertices_, waterVertices_;
    std::unique_ptr<render::IRenderContext> ground_, water_;
    render::MaterialPtr waterMaterial_; // null if the terrain leaves its water to the technique
};

} // namespace kivo::terrain
