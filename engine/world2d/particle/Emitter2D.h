#pragma once

#include "engine/render/resource/ITexture.h"
#include "engine/utils/Random.h"
#include "engine/utils/curves/PlayClock.h"
#include "engine/world2d/particle/EmitterSettings.h"
#include "engine/world2d/tree/SpaceObject2D.h"

namespace kivo::world2d {

// Rates are per millisecond.
struct Particle2D {
    math3d::Vector2 position, velocity;
    math3d::Vector2 xAxis, yAxis; // unit vectors
    math3d::Vector2 scale;        // half the length of its edges
    float age = 0, life = 0;
    float radialAccel = 0, tangentialAccel = 0, gravity = 0;
    float sizeRate = 0, spinRate = 0;
    uint32_t birthColor = 0; // from device::ToVertexColor
};

// Spawns square particles at a fixed rate, moves them, and draws them. The same seed and the same frame times give the
// same particles. Particles that follow the emitter are in its local space. The others start at its local transform,
// but are in the space of the canvas, so the emitter's parents have no effect on them.
class Emitter2D final : public SpaceObject2D {
public:
    static constexpr size_t kMaxParticles = 16384; // further ones are not spawned

    explicit Emitter2D(const char *name);

    // Another follow mode removes all particles.
    void SetSettings(const EmitterSettings &settings);
    const EmitterSettings &GetSettings() const { return settings_; }
    void SetTexture(render::ITexture &texture) { texture_ = render::Hold(&texture); }
    // Initially null, which draws the particles as plain squares.
    render::ITexture *GetTexture() const { return texture_.get(); }

    // Restarts the time and the random numbers. Keeps the particles, and the time that has passed since the last one
    // was spawned.
    void Reset();
    void ClearParticles();
    // The oldest first.
    std::span<const Particle2D> GetParticles() const { return particles_; }

    // Errors are logged, and do not change the settings. As soon as there is an element to read, all particles are
    // removed. (In EmitterFile.cpp.)
    bool LoadFromFile(const char *path);
    bool LoadFromString(const char *text);
    bool SaveToFile(const char *path) const;
    std::string SaveToString() const;

    // Hot path.
    void Update() override;
    void Render(RenderQueue2D &queue) override;

private:
    ~Emitter2D() override;

    bool Follows() const { return settings_.followMode != 0; }
    void Emit(double time);
    Particle2D MakeParticle(const Particle2D &origin);
    void UpdateParticles(float time);
    void OnFlush() override;
    bool ReadDocument(const utils::XmlDoc &element, const char *path);
    void WriteDocument(const utils::XmlDoc &element) const;

    std::vector<Particle2D> particles_;
    math3d::Rect reach_; // the bounds, in the particles' space
    EmitterSettings settings_;
    render::TexturePtr texture_;
    utils::Random random_;
    utils::PlayClock clock_;
    double lastTime_ = 0;
    double unspentTime_ = 0;
};

} // namespace kivo::world2d
