#pragma once

#include "engine/world/sfx/particles/ParticlePoly.h"

namespace kivo::world {

// What the GPU needs to know about a particle.
struct ParticleInstance {
    math3d::Vector3 position; // in the emitter's space
    float phase;
    float width, height; // half the size, before the curves
    float lifeFraction, age;
    float rotation, spin;
    float unused[2];
};
static_assert(sizeof(ParticleInstance) == 48 && offsetof(ParticleInstance, lifeFraction) == 24);

// A particle system whose quads are built on the GPU by "gpu_particle.fx", as instances of a unit quad. The particles
// are still simulated on the CPU, and the picture is the same. If the shader does not support the record, it works like
// ParticlePoly.
class GpuParticlePoly final : public ParticlePoly {
public:
    // Releases the quads that all systems share. They are created on first use.
    static void ReleaseUnitQuads();

    bool IsOnGpu() const { return isOnGpu_; }

    // Writes the particles from `first` on. Hot path.
    void FillInstances(std::span<ParticleInstance> out, uint32_t first) const;

private:
    void PrepareDrawing() override;
    void CreateRenderItem() override;
    void ApplyLook() override;
    void OnAlphaChanged() override { InvalidateBatchKey(); }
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
