#pragma once

#include "uikit/node/Node.h"
#include "uikit/particle/ParticleConfig.h"
#include "uikit/texture/Texture2D.h"

#include <random>
#include <span>

namespace cocos2d {

// Emits particles from its origin, and moves them while it is in the running scene. ParticleSystemQuad draws them.
class ParticleSystem : public Node {
public:
    // What existing particles do when the emitter moves. Scripts use these numbers.
    enum class PositionType {
        FREE,     // they stay where they are in the world
        RELATIVE, // they stay where they are in the parent
        GROUPED,  // they move with the emitter
    };

    // Reads a ParticleFile. Logs an error and returns false if it is missing or refused. If its picture is missing, the
    // particles are soft dots.
    bool initWithFile(const std::string &file);
    // The picture's name is relative to the folder of `file`.
    bool initWithDictionary(const ValueMap &list, const std::string &file = {});

    // Changes affect only new particles, except for changes of the gravity, which affect all.
    ParticleConfig &getConfig() { return _config; }

    // Maximum number of particles at a time. Returns false and logs this if the count is negative, or above the limit
    // for particle files.
    bool setTotalParticles(int count);
    int getTotalParticles() const { return _totalParticles; }
    int getParticleCount() const { return int(_particles.size()); }
    // Particles per second. By default, and again after setTotalParticles(), the total number is emitted per life span.
    void setEmissionRate(float rate) { _emissionRate = rate; }
    float getEmissionRate() const;

    // Stops emitting. Existing particles continue.
    void stopSystem() { _emitting = false; }
    // Starts from the beginning, without particles.
    void resetSystem();
    bool isEmitting() const { return _emitting; }
    // If true, the node removes itself from its parent when the emission is over and the last particle is gone.
    void setAutoRemoveOnFinish(bool remove) { _autoRemoveOnFinish = remove; }
    bool isAutoRemoveOnFinish() const { return _autoRemoveOnFinish; }
    void setPositionType(PositionType type);
    PositionType getPositionType() const { return _positionType; }

    // Null stands for a soft dot.
    virtual void setTexture(Texture2D *texture) = 0;
    virtual Texture2D *getTexture() const = 0;
    void setBlendFunc(const BlendFunc &blend) { _config.blendFunc = blend; }
    const BlendFunc &getBlendFunc() const { return _config.blendFunc; }
    void setBlendAdditive(bool additive);
    bool isBlendAdditive() const { return _config.blendFunc == BlendFunc::ADDITIVE; }

    void onEnter() override;
    // Hot path.
    void update(float seconds) override;

protected:
    using Channels = Mat4::Column; // red, green, blue and alpha, from 0 to 255
    struct Particle {
        Channels color, colorRate; // rates are changes per second
        Vec2 position;             // relative to the emitter's position when the particle was created
        Vec2 velocity;
        Vec2 emitterPosition; // emitter's position at that time, see getParticleTransform()
        float radialAccel, tangentialAccel;
        float size, sizeRate;
        float spin, spinRate;
        float timeToLive;
    };

    ParticleSystem();
    // In no particular order.
    std::span<const Particle> getParticles() const { return _particles; }
    // Transform from this node's space to the space in which its particles stay. The translation is the emitter's
    // position there.
    Mat4 getParticleTransform() const;
    void copyProperties(const Node &source) override;

private:
    static void advance(Particle &particle, const Vec2 &gravity, float seconds);
    void emit(float seconds);
    Particle makeParticle(const Vec2 &emitterPosition);

    ParticleConfig _config;
    std::vector<Particle> _particles;
    int _totalParticles = 0;
    std::optional<float> _emissionRate;
    double _elapsed = 0;
    double _due = 0; // fraction of a particle that is carried over to the next frame
    bool _emitting = true;
    bool _autoRemoveOnFinish = false;
    PositionType _positionType = PositionType::FREE;
    std::minstd_rand _random;
};

} // namespace cocos2d
