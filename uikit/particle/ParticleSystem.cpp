/*
 * Simulates particles on the CPU. In each step, update() moves the living ones, drops the expired
 * ones and lets emit() add those that are due, which makeParticle() builds from the configuration
 * with random variations. Changes over a lifetime are turned into rates per second at birth, so
 * that advance() has only additions to make. How far the emission has come is kept in _elapsed,
 * _due and _emitting, which resetSystem() sets back together.
 */
#include "uikit/particle/ParticleSystem.h"

#include "uikit/base/Director.h"
#include "uikit/base/Log.h"
#include "uikit/file/FileUtils.h"
#include "uikit/texture/TextureCache.h"

#include <numbers>

namespace cocos2d {

namespace {

constexpr double kCountSlack = 1e-4; // tolerance for rounding errors in the sum of frame times

} // namespace

// The seed makes a game look the same each time it is played, but neighboring systems different.
ParticleSystem::ParticleSystem() : _random(getObjectId() * 2654435761u) {}

bool ParticleSystem::initWithFile(const std::string &file) {
    return initWithDictionary(FileUtils::getInstance()->getValueMapFromFile(file), file);
}

bool ParticleSystem::initWithDictionary(const ValueMap &list, const std::string &file) {
    const std::optional<ParticleFile> parsed = ParticleFile::parse(list, file);
    // Nothing has been changed up to here, so a refused file leaves the settings and the particles
    // alone.
    if (!parsed) {
        logWithLevel(kLogError,
                     "cocos2d: Particle system: %s is not a particle file, or has an invalid number of particles",
                     file.c_str());
        return false;
    }
    _config = parsed->config;
    setTotalParticles(parsed->maxParticles);
    resetSystem();
    const std::string &picture = parsed->textureFileName;
    TextureCache &cache = *Director::getInstance()->getTextureCache();
    // Null makes setTexture() choose the soft dot.
    setTexture(picture.empty() ? nullptr : cache.addImage(FileUtils::fullPathFromRelativeFile(picture, file)));
    return true;
}

// Copies settings but neither particles nor progress, so a copy starts its own emission. The
// source must be a ParticleSystem, since the cast does not check it. An unset rate is copied as
// unset and remains tied to the count and life.
void ParticleSystem::copyProperties(const Node &source) {
    Node::copyProperties(source);
    const auto &system = static_cast<const ParticleSystem &>(source);
    _config = system._config;
    _totalParticles = system._totalParticles;
    _emissionRate = system._emissionRate;
    _autoRemoveOnFinish = system._autoRemoveOnFinish;
    _positionType = system._positionType;
}

// --- Settings

bool ParticleSystem::setTotalParticles(int count) {
    if (count < 0 || count > ParticleFile::kMaxParticles) {
        logWithLevel(kLogDetail, "Particle system: out of memory");
        return false;
    }
    _totalParticles = count;
    _emissionRate.reset();
    // Cuts off the end of the array. These need not be the youngest particles, because update()
    // fills gaps with the last one.
    if (getParticleCount() > count) _particles.resize(size_t(count));
    return true;
}

float ParticleSystem::getEmissionRate() const {
    // Computed on demand, so a change of the life changes the default rate, too: 260 particles
    // with a life of 1.3 give 200 per second. Without a positive life it is 0, and nothing is
    // emitted.
    return _emissionRate.value_or(_config.life > 0 ? float(_totalParticles) / _config.life : 0);
}

void ParticleSystem::setBlendAdditive(bool additive) {
    // The choice depends on the current texture, so set that first. A later change of the texture
    // does not repeat it.
    setBlendFunc(additive ? BlendFunc::ADDITIVE : BlendFunc::forAlpha(getTexture()->hasPremultipliedAlpha()));
}

void ParticleSystem::setPositionType(PositionType type) {
    if (std::exchange(_positionType, type) == type) return;
    const Mat4 anchorage = getParticleTransform();
    // The stored positions belong to the old space, so they are replaced by the emitter's present
    // position in the new one. Particles that a moving emitter had left behind lose that distance
    // and jump to it.
    for (Particle &particle : _particles) particle.emitterPosition = {anchorage.m[12], anchorage.m[13]};
}

Mat4 ParticleSystem::getParticleTransform() const {
    if (_positionType == PositionType::FREE) return getNodeToWorldTransform();
    // With the identity, the emitter's position is 0 both at birth and later, so no offset arises
    // and the particles move along.
    return _positionType == PositionType::RELATIVE ? getNodeToParentTransform() : Mat4::IDENTITY;
}

// The random generator is not seeded again, so a restart shows other particles than the first run.
void ParticleSystem::resetSystem() {
    _particles.clear();
    _elapsed = _due = 0;
    _emitting = true;
}

// --- Time

void ParticleSystem::onEnter() {
    scheduleUpdate();
    Node::onEnter();
}

inline void ParticleSystem::advance(Particle &particle, const Vec2 &gravity, float seconds) {
    Vec2 acceleration = gravity;
    if (particle.radialAccel != 0 || particle.tangentialAccel != 0) {
        // The position counts from where the emitter was at birth, so the pull is towards that
        // point even after the emitter has moved on.
        const Vec2 outwards = particle.position.getNormalized();
        acceleration += outwards * particle.radialAccel + outwards.getPerp() * particle.tangentialAccel;
    }
    particle.velocity += acceleration * seconds;
    particle.position += particle.velocity * seconds;
    particle.color += particle.colorRate * seconds;
    particle.size += particle.sizeRate * seconds;
    particle.spin += particle.spinRate * seconds;
    particle.timeToLive -= seconds;
}

void ParticleSystem::update(float seconds) {
    // Written as a negation so that NaN is turned away along with zero and negative times.
    if (!(seconds > 0)) return;
    const Vec2 gravity = _config.gravity;
    for (size_t i = 0; i < _particles.size();) {
        if (_particles[i].timeToLive > seconds) {
            advance(_particles[i++], gravity, seconds);
        } else {
            // Filling the gap with the last particle avoids moving all others. The index stays,
            // because the particle that has just arrived must be checked as well.
            _particles[i] = _particles.back();
            _particles.pop_back();
        }
    }
    // Comes after the loop because emit() already advances newborn particles by their age; the
    // loop would move them a second time.
    if (_emitting) emit(seconds);
    // Must remain the last statement, as the parent may hold the last reference to this node.
    if (_autoRemoveOnFinish && !_emitting && _particles.empty()) removeFromParent();
}

// Each particle is advanced by the time since its own moment of birth, so that a long frame does not create a clump.
void ParticleSystem::emit(float seconds) {
    const double left = _config.duration < 0 ? HUGE_VAL : std::max(_config.duration - _elapsed, 0.0);
    const double emitting = std::min<double>(seconds, left), rate = getEmissionRate();
    _elapsed += seconds;
    _emitting = left > seconds;
    if (!(rate > 0)) return;

    // At 200 per second, a frame of 1/60 second has 3.33 particles due: 3 are born and 0.33 is
    // carried over. The slack counts 599.99999 as 600, or the last particle of a finite emission
    // would be lost. The cap keeps _due finite if the rate is infinite.
    const double due = std::min(1e9, _due + emitting * rate), whole = std::floor(due + kCountSlack);
    _due = due - whole;
    // Particles that do not fit under the maximum are dropped, not made up for later, since _due
    // keeps just the fraction.
    const int births = int(std::min<double>(whole, _totalParticles - getParticleCount()));
    if (births <= 0) return;
    const Mat4 anchorage = getParticleTransform();
    for (int younger = births - 1; younger >= 0; --younger) {
        Particle particle = makeParticle({anchorage.m[12], anchorage.m[13]});
        // The age is the time since the emission ended within this frame, plus the distance to the
        // next births. In the example of 3.33 due, the ages are 0.33, 1.33 and 2.33 divided by
        // 200. The slack can make _due slightly negative, hence the lower limit.
        advance(particle, _config.gravity, float(seconds - emitting + std::max(younger + _due, 0.0) / rate));
        if (particle.timeToLive > 0) _particles.push_back(particle);
    }
}

ParticleSystem::Particle ParticleSystem::makeParticle(const Vec2 &emitterPosition) {
    auto vary = [this](float value, float variance) {
        // Spreads evenly to both sides: 1.3 with a variance of 0.3 gives 1 to 1.6. A variance of 0
        // draws no random number, so setting one shifts the sequence for all later values.
        return variance == 0 ? value : value + variance * (float(_random()) * (2.f / float(_random.max())) - 1);
    };
    auto varyColor = [&vary](const Color4F &color, const Color4F &variance) {
        // Start and end are both clamped before the rate is derived from them, so a color stays
        // within 0 to 255 on its way.
        auto channel = [&vary](float value, float spread) { return 255 * std::clamp(vary(value, spread), 0.f, 1.f); };
        return Channels{channel(color.r, variance.r), channel(color.g, variance.g), channel(color.b, variance.b),
                        channel(color.a, variance.a)};
    };
    const ParticleConfig &c = _config;
    // The variance can push the life to 0 or below. The rates are then 0 instead of infinite, and
    // emit() discards the particle.
    const float life = vary(c.life, c.lifeVar), perSecond = life > 0 ? 1 / life : 0;
    const float angle = vary(c.angle, c.angleVar) * (std::numbers::pi_v<float> / 180);
    const Channels color = varyColor(c.startColor, c.startColorVar);
    const float size = std::max(vary(c.startSize, c.startSizeVar), 0.f), spin = vary(c.startSpin, c.startSpinVar);
    const bool keepsSize = c.endSize == ParticleConfig::START_SIZE_EQUAL_TO_END_SIZE;
    return {.color = color,
            .colorRate = (varyColor(c.endColor, c.endColorVar) - color) * perSecond,
            .position = {vary(c.sourcePosition.x, c.posVar.x), vary(c.sourcePosition.y, c.posVar.y)},
            .velocity = Vec2{std::cos(angle), std::sin(angle)} * vary(c.speed, c.speedVar),
            .emitterPosition = emitterPosition,
            .radialAccel = vary(c.radialAccel, c.radialAccelVar),
            .tangentialAccel = vary(c.tangentialAccel, c.tangentialAccelVar),
            .size = size,
            .sizeRate = keepsSize ? 0 : (std::max(vary(c.endSize, c.endSizeVar), 0.f) - size) * perSecond,
            .spin = spin,
            .spinRate = (vary(c.endSpin, c.endSpinVar) - spin) * perSecond,
            .timeToLive = life};
}

} // namespace cocos2d
