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
    // What the living particles do when the emitter moves. Scripts know these numbers.
    enum class PositionType {
        FREE,     // they stay where they are in the world
        RELATIVE, // in the parent
        GROUPED,  // they go with it
    };

    // Of a ParticleFile. False, with a line in the log, when it is missing or refused. A picture that is missing
    // leaves the soft dot.
    bool initWithFile(const std::string &file);
    // The picture is looked for beside `file`.
    bool initWithDictionary(const ValueMap &list, const std::string &file = {});

    // Changes hold for the particles that are born from now on; those of gravity for all.
    ParticleConfig &getConfig() { return _config; }

    // How many may live at a time. One that a file could not have is refused, with a line in the log.
    bool setTotalParticles(int count);
    int getTotalParticles() const { return _totalParticles; }
    int getParticleCount() const { return int(_particles.size()); }
    // Particles a second. Until it is set, and again after setTotalParticles, it is the total in each lifespan.
    void setEmissionRate(float rate) { _emissionRate = rate; }
    float getEmissionRate() const;

    // Emits no more; those that live go on.
    void stopSystem() { _emitting = false; }
    // From the beginning, with no particles.
    void resetSystem();
    bool isEmitting() const { return _emitting; }
    // It then leaves its parent when the emission is over and the last particle gone.
    void setAutoRemoveOnFinish(bool remove) { _autoRemoveOnFinish = remove; }
    bool isAutoRemoveOnFinish() const { return _autoRemoveOnFinish; }
    void setPositionType(PositionType type);
    PositionType getPositionType() const { return _positionType; }

    // Null is a soft dot.
    virtual void setTexture(Texture2D *texture) = 0;
    virtual Texture2D *getTexture() const = 0;
    void setBlendFunc(const BlendFunc &blend) { _config.blendFunc = blend; }
    const BlendFunc &getBlendFunc() const { return _config.blendFunc; }
    void setBlendAdditive(bool additive);
    bool isBlendAdditive() const { return _config.blendFunc == BlendFunc::ADDITIVE; }

    void onEnter() override;
    // Hot.
    void update(float seconds) override;

protected:
    using Channels = Mat4::Column; // red, green, blue and alpha, from 0 to 255
    struct Particle {
        Channels color, colorRate; // rates are changes a second
        Vec2 position;             // from the emitter as it stood at the birth
        Vec2 velocity;
        Vec2 birthplace; // getAnchorage of then
        float radialAccel, tangentialAccel;
        float size, sizeRate;
        float spin, spinRate;
        float timeToLive;
    };

    ParticleSystem();
    // In no order.
    std::span<const Particle> getParticles() const { return _particles; }
    // Where the emitter is in the space that its particles stay in, and what leads from this node's space to that.
    Mat4 getAnchorage() const;
    void copyProperties(const Node &source) override;

private:
    static void advance(Particle &particle, const Vec2 &gravity, float seconds);
    void emit(float seconds);
    Particle makeParticle(const Vec2 &birthplace);

    ParticleConfig _config;
    std::vector<Particle> _particles;
    int _totalParticles = 0;
    std::optional<float> _emissionRate;
    double _elapsed = 0;
    double _due = 0; // the fraction of a particle that is left over
    bool _emitting = true;
    bool _autoRemoveOnFinish = false;
    PositionType _positionType = PositionType::FREE;
    std::minstd_rand _random;
};

} // namespace cocos2d
