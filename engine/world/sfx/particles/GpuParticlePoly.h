#pragma once

#include "engine/world/sfx/particles/ParticlePoly.h"

namespace kivo::world {

// What the graphics card gets of one particle.
struct ParticleInstance {
    math3d::Vector3 position; // in the emitter's space
    float phase;
    float width, height; // halves, before the curves
    float lifeFraction, age;
    float rotation, spin;
    float unused[2];
};
static_assert(sizeof(ParticleInstance) == 48 && offsetof(ParticleInstance, lifeFraction) == 24);

// A particle system whose quads are made by "gpu_particle.fx", each an instance of one unit quad. The particles still
// move on the processor, and the picture is the same. Where the shader cannot follow the record, it is a ParticlePoly.
class GpuParticlePoly final : public ParticlePoly {
public:
    // They are made for the first system that needs them.
    static void ReleaseUnitQuads();

    bool IsOnGpu() const { return isOnGpu_; }

    // Of the living particles from `first` on. Hot.
    void FillInstances(std::span<ParticleInstance> out, uint32_t first) const;

private:
    void PrepareDrawing() override;
    void CreateRenderItem() override;
    void ApplyLook() override;
    void OnAlphaChanged() override { ForgetBatchKey(); }
    render::ITechnique *GetTechnique(SfxPassKind kind) override;
    uint64_t GetOwnBatchKey() const override;
    bool DrawShapes(render::ISceneContext &context, std::span<const SfxDraw> members, uint32_t count,
                    const math3d::Matrix *world) override;

    bool CanDrawOnGpu() const;
    render::ITechnique *GetOwnTechnique() const;
    void SetTables();
    void SetSystems(std::span<const SfxDraw> members);

    bool isOnGpu_ = false;
};

} // namespace kivo::world
