#pragma once

#include "engine/world/sfx/draw/SfxQuads.h"
#include "engine/world/sfx/particles/Emitter.h"
#include "engine/world/sfx/particles/LifeCurves.h"
#include "engine/world/sfx/particles/ParticleAxes.h"

namespace kivo::world {

// An emitter whose particles are quads. The CPU writes them straight into SfxGeometryPool.
class ParticlePoly : public Emitter {
public:
    ParticlePoly() : Emitter(SfxType::ParticlePoly) {}

    bool InitFromData(const SfxBaseData &record, int level) override;
    float GetSortDistance(const math3d::Vector3 &eye) const override;
    void UpdateGeometry(const math3d::Matrix &view, const math3d::Matrix &cameraWorld) override;
    uint32_t FillVertices(std::span<std::byte> out, uint32_t first) override;

protected:
    void AdvanceTime() override;

    // The record's "ColorType" and "SprWorkMode". These values are stored in files.
    enum ColorType : uint32_t { kOfEffect, kOfParticle, kProduct, kAverage };
    enum SheetMode : uint32_t { kOnceInALife, kByTime, kLastFrame };

    // Called at the end of InitFromData.
    virtual void PrepareDrawing();
    bool CanMergeRender() const override;

    // Set by UpdateGeometry.
    ParticleAxes axes_;
    Transform reference_;
    math3d::Color32 effectColor_;

private:
    void InitParticle(uint32_t index) override;
    void Draw(render::ISceneContext &context) override;
    float GetSheetTime() const override;

    float GetLargestExtent() const;
    ParticleTint GetTint() const;
    SheetFrame GetFrame(uint32_t index, float lifeFraction) const;
    math3d::Vector3 FindMoveDirection(uint32_t index);
    math3d::Vector3 GetSideOf(const math3d::Vector3 &moveDirection) const;
    template <bool isSimple, bool turns>
    void WriteQuads(std::byte *out, uint32_t first, uint32_t end);

    SfxQuadWriter writer_;
    std::vector<math3d::Vector3> lastDirections_; // by slot, for quads aligned with the motion
};

} // namespace kivo::world
