#pragma once

#include "engine/render/resource/ITexture.h"
#include "engine/utils/Random.h"
#include "engine/utils/curves/PlayClock.h"
#include "engine/world2d/particle/EmitterSettings.h"
#include "engine/world2d/tree/SpaceObject2D.h"

namespace kivo::world2d {

// Rates are for a millisecond.
struct Particle2D {
    math3d::Vector2 position, velocity;
    math3d::Vector2 xAxis, yAxis; // of length 1
    math3d::Vector2 scale;        // half its edges
    float age = 0, life = 0;
    float radialAccel = 0, tangentialAccel = 0, gravity = 0;
    float sizeRate = 0, spinRate = 0;
    uint32_t birthColor = 0; // from device::ToVertexColor
};

// Gives birth to square particles at a fixed rate, and moves and draws them. One seed and the same frame times give the
// same particles. Those that follow it lie in its own space; the others begin at its local transform and lie in the
// canvas, so they know nothing of its parents.
class Emitter2D final : public SpaceObject2D {
public:
    static constexpr size_t kMostParticles = 16384; // births beyond that are dropped

    explicit Emitter2D(const char *name);

    // Another follow mode ends all particles.
    void SetSettings(const EmitterSettings &settings);
    const EmitterSettings &GetSettings() const { return settings_; }
    void SetTexture(render::ITexture &texture) { texture_ = render::Hold(&texture); }
    // Null at first: the particles are plain squares then.
    render::ITexture *GetTexture() const { return texture_.get(); }

    // Its time and its random numbers begin anew. The particles stay, and so does time that it has not spent on births.
    void Reset();
    void ClearParticles();
    // The oldest first.
    std::span<const Particle2D> GetParticles() const { return particles_; }

    // (EmitterFile.cpp.) What fails is logged and leaves the settings. Once there is an element to read, all particles
    // end.
    bool LoadFromFile(const char *path);
    bool LoadFromString(const char *text);
    bool SaveToFile(const char *path) const;
    std::string SaveToString() const;

    // Both are hot.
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
