/*
 * Describes the looks of the ready-made particle systems as constants and turns each into a node
 * class. The macro at the end pairs every name in the header's list with the constant of that name
 * behind a k, and generates a constructor that passes it to apply(). There the configuration is
 * copied first and the count set last, because the emission rate can depend on the configured
 * duration. createWithTotalParticles() goes through the same constructor and then replaces the
 * count.
 */
#include "uikit/particle/ParticlePresets.h"

#include "uikit/base/Director.h"

namespace cocos2d {

namespace {

struct Preset {
    int count;
    ParticleConfig config;
    float height = 0.5f;      // vertical position, as a fraction of the window's height
    bool spansWindow = false; // emits along the whole width of the window
};

// makeParticle() compares the end size with exactly this value and then uses a size rate of 0, so
// a particle keeps its own random start size for life.
constexpr float kSameSize = ParticleConfig::START_SIZE_EQUAL_TO_END_SIZE;
constexpr BlendFunc kGlow = BlendFunc::ADDITIVE;

// clang-format off
constexpr Preset kFire{260, {
    .life = 1.3f, .lifeVar = 0.3f, .posVar = {22, 6}, .angle = 90, .angleVar = 12, .speed = 55, .speedVar = 20,
    .gravity = {0, 70}, .startSize = 58, .startSizeVar = 12, .endSize = 14,
    .startColor = {0.9f, 0.36f, 0.1f, 0.5f}, .startColorVar = {0.1f, 0.06f, 0, 0}, .endColor = {0.7f, 0.05f, 0, 0},
    .blendFunc = kGlow}, 0.125f};
// Launched upwards at 190 against a gravity of -130, an average spark climbs for 190 / 130, or
// about 1.5 seconds, and falls for the rest of its 2.6.
constexpr Preset kFireworks{900, {
    .life = 2.6f, .lifeVar = 0.6f, .angle = 90, .angleVar = 22, .speed = 190, .speedVar = 45, .gravity = {0, -130},
    .startSize = 11, .startSizeVar = 3, .endSize = 5,
    .startColor = {0.7f, 0.6f, 0.6f, 1}, .startColorVar = {0.4f, 0.4f, 0.4f, 0},
    .endColor = {0.5f, 0.3f, 0.3f, 0.1f}, .endColorVar = {0.4f, 0.3f, 0.3f, 0}, .blendFunc = kGlow}};
// A variance of 180 degrees to either side covers the full circle, so no angle needs to be given.
constexpr Preset kSun{240, {
    .life = 1.2f, .lifeVar = 0.4f, .angleVar = 180, .speed = 32, .speedVar = 8,
    .startSize = 64, .startSizeVar = 12, .endSize = 44,
    .startColor = {1, 0.5f, 0.14f, 0.3f}, .endColor = {0.9f, 0.2f, 0.02f, 0}, .blendFunc = kGlow}};
constexpr Preset kGalaxy{320, {
    .life = 3.6f, .lifeVar = 0.8f, .angleVar = 180, .speed = 55, .speedVar = 12,
    .radialAccel = -75, .tangentialAccel = 45, .startSize = 40, .startSizeVar = 14, .endSize = 12,
    .startColor = {0.22f, 0.32f, 0.9f, 0.5f}, .startColorVar = {0.12f, 0.08f, 0, 0}, .endColor = {0.6f, 0.2f, 0.7f, 0.1f},
    .blendFunc = kGlow}};
constexpr Preset kFlower{260, {
    .life = 3.2f, .lifeVar = 0.6f, .angleVar = 180, .speed = 95, .speedVar = 8,
    .radialAccel = -65, .tangentialAccel = 14, .startSize = 14, .startSizeVar = 4, .endSize = 38,
    .startColor = {1, 0.75f, 0.3f, 0.8f}, .startColorVar = {0, 0.15f, 0.15f, 0},
    .endColor = {0.9f, 0.1f, 0.7f, 0}, .endColorVar = {0.1f, 0.1f, 0.3f, 0}, .blendFunc = kGlow}};
// Particles leave slowly in all directions, and gravity bends them into a tail towards the upper
// left: in 1.2 seconds it moves them by about 170 * 1.2 * 1.2 / 2 = 122 on each axis.
constexpr Preset kMeteor{180, {
    .life = 1.2f, .lifeVar = 0.4f, .angleVar = 180, .speed = 14, .speedVar = 6, .gravity = {-170, 170},
    .startSize = 56, .startSizeVar = 8, .endSize = 12,
    .startColor = {0.25f, 0.5f, 0.9f, 0.5f}, .endColor = {0.15f, 0.15f, 0.8f, 0}, .blendFunc = kGlow}};
// Born 8 to the right of the emitter and moving up at 46, a particle would need a pull of 46 * 46
// / 8 = 264 to stay on a circle. The radial -260 nearly provides it, and the tangential
// acceleration raises the speed, so the circle widens into a spiral.
constexpr Preset kSpiral{500, {
    .life = 8, .sourcePosition = {8, 0}, .angle = 90, .speed = 46, .radialAccel = -260, .tangentialAccel = 45,
    .startSize = 16, .endSize = kSameSize,
    .startColor = {0.3f, 0.9f, 0.7f, 1}, .startColorVar = {0.2f, 0.1f, 0.2f, 0}, .endColor = {0.8f, 0.3f, 1, 0.2f}}};
// The short duration makes setCount() use a rate of 600 / 0.1 = 6000 per second. The default of
// 600 / 1.6 = 375 would emit only about 37 particles before the end.
constexpr Preset kExplosion{600, {
    .duration = 0.1f, .life = 1.6f, .lifeVar = 0.8f, .angleVar = 180, .speed = 110, .speedVar = 90, .gravity = {0, -30},
    .startSize = 22, .startSizeVar = 12, .endSize = 6,
    .startColor = {1, 0.6f, 0.2f, 1}, .startColorVar = {0, 0.25f, 0.15f, 0}, .endColor = {0.7f, 0.1f, 0, 0},
    .blendFunc = kGlow}};
constexpr Preset kSmoke{140, {
    .life = 4, .lifeVar = 1, .posVar = {12, 0}, .angle = 90, .angleVar = 10, .speed = 42, .speedVar = 12,
    .gravity = {5, 0}, .startSize = 36, .startSizeVar = 10, .endSize = 120, .endSizeVar = 20,
    .startColor = {0.62f, 0.62f, 0.65f, 0.3f}, .startColorVar = {0.02f, 0.02f, 0.02f, 0.05f},
    .endColor = {0.4f, 0.4f, 0.42f, 0}}, 0.05f};
// Flakes start slightly above the top edge: 12 in a window 600 high, which hides even the largest,
// as half its size is 8.
constexpr Preset kSnow{600, {
    .life = 16, .lifeVar = 3, .angle = -90, .angleVar = 18, .speed = 45, .speedVar = 18, .gravity = {0, -1},
    .startSize = 11, .startSizeVar = 5, .endSize = kSameSize,
    .startColor = {1, 1, 1, 1}, .endColor = {1, 1, 1, 0.3f}}, 1.02f, true};
constexpr Preset kRain{900, {
    .life = 2.4f, .angle = -96, .angleVar = 2, .speed = 380, .speedVar = 70, .gravity = {0, -60},
    .startSize = 6, .startSizeVar = 2, .endSize = kSameSize,
    .startColor = {0.7f, 0.8f, 1, 0.9f}, .endColor = {0.7f, 0.8f, 1, 0.5f}}, 1.02f, true};
// clang-format on

// If the emission has an end, sets the rate so that all particles are emitted before it.
bool setCount(ParticleSystem &system, int count) {
    // Has to precede setEmissionRate(), because it discards a rate that was set explicitly. A
    // refused count leaves the system as it was.
    if (!system.setTotalParticles(count)) return false;
    // An endless system has a negative duration and keeps the default rate, the count divided by
    // the life.
    if (const float duration = system.getConfig().duration; duration > 0)
        system.setEmissionRate(float(count) / duration);
    return true;
}

void apply(const Preset &look, ParticleSystem &system) {
    const Size window = Director::getInstance()->getWinSize();
    system.getConfig() = look.config;
    // The variance applies to both sides of the center, hence half the width: 400 - 400 to 400 +
    // 400 in a window 800 wide. The window is measured once, so a later change of its size is not
    // followed.
    if (look.spansWindow) system.getConfig().posVar.x = window.width / 2;
    system.setPosition(window.width / 2, window.height * look.height);
    setCount(system, look.count);
}

} // namespace

template <class Self>
Self *ParticlePreset<Self>::createWithTotalParticles(int count) {
    Self *system = create();
    return setCount(*system, count) ? system : nullptr;
}

// A new look needs a constant here and an entry in the header's list. The explicit instantiation
// is required because createWithTotalParticles() is defined in this file, where other files cannot
// instantiate it.
#define KIVO_DEFINE(name)                                                                                              \
    Particle##name::Particle##name() { apply(k##name, *this); }                                                        \
    template class ParticlePreset<Particle##name>;
KIVO_PARTICLE_PRESETS(KIVO_DEFINE)
#undef KIVO_DEFINE

} // namespace cocos2d
