#pragma once

#include "engine/math3d/Rect.h"
#include "engine/world/sfx/draw/Viewpoint.h"
#include "engine/world/sfx/particles/Emitter.h"

namespace kivo::world {

// An emitter whose particles each draw a ribbon through their recent positions.
class ParticlePolyTube final : public Emitter {
public:
    static constexpr uint32_t kMaxPoints = 1'000'000; // of all its trails

    ParticlePolyTube() : Emitter(SfxType::ParticlePolyTube) {}

    bool InitFromData(const SfxBaseData &record, int level) override;
    void UpdateGeometry(const math3d::Matrix &view, const math3d::Matrix &cameraWorld) override;

private:
    struct Point {
        math3d::Vector3 position;
        float length; // approximate distance from the point before it
    };
    // The points of a trail are a ring buffer.
    struct Trail {
        uint32_t head; // the newest; the older ones follow
        uint32_t count;
        float timer; // seconds since the newest point
    };
    // A cross-section of the ribbon.
    struct Edge {
        math3d::Vector3 center, side;
        uint32_t color;
        float along; // distance from the particle, along the ribbon
    };

    void InitParticle(uint32_t index) override;
    void MoveParticles(const math3d::Vector3 &offset) override;
    void AdvanceTime() override;
    void OnStepped(float step) override;
    bool CanMergeRender() const override { return false; }
    void ApplyLook() override;
    void Draw(render::ISceneContext &context) override;
    uint32_t FillVertices(std::span<std::byte> out, uint32_t first) override;

    void RecordPoint(uint32_t index);
    const Point &GetPoint(uint32_t slot, uint32_t fromHead) const;
    math3d::Color32 GetHeadColor(float lifeFraction) const;
    math3d::Rect GetFrame(float age, float lifeFraction) const;
    math3d::Vector3 GetSide(const math3d::Vector3 &from, const math3d::Vector3 &to) const;
    void FindEdges(uint32_t index);

    uint32_t ringSize_ = 1;
    float stepTime_ = 0;
    std::vector<Trail> trails_;           // by slot
    std::vector<Point> points_;           // ringSize_ points for each trail
    std::vector<math3d::Color32> colors_; // along a whole trail; only if the record uses them
    std::vector<float> widths_;
    std::vector<Edge> edges_; // of the trail that is being drawn
    Viewpoint viewpoint_;     // in the particles' space
};

} // namespace kivo::world
