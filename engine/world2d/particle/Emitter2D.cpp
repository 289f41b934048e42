/*
 * Spawns particles, ages and moves them, and draws them as quads. Update emits first and then
 * moves everything by the same time step, so new particles already age and move in the update that
 * creates them. UpdateParticles also collects the area they cover, which OnFlush turns into the
 * bounds that Render tests for visibility. New particles are appended and dead ones removed
 * without changing the order, which keeps the list sorted by age.
 */
#include "engine/world2d/particle/Emitter2D.h"

#include "engine/device/VertexColor.h"
#include "engine/math3d/Affine.h"
#include "engine/math3d/ColorChannels.h"
#include "engine/math3d/Components.h"
#include "engine/utils/profiling/IMemMonitor.h"
#include "engine/world2d/anim/Periods.h"
#include "engine/world2d/draw/RenderQueue2D.h"

#include <algorithm>

namespace kivo::world2d {

using math3d::Vector2;

namespace {

// Settings are per second, and particles are per millisecond. A speed of 200 becomes 0.2, and an
// acceleration of 500 becomes 0.0005.
constexpr float kPerSecond = 1000, kPerSecondSquared = 1000000;
constexpr float kCornerReach = 1.415f; // for a square with a half edge of 1, at any rotation

void Spin(Particle2D &particle, float angle) {
    const float sine = std::sin(angle), cosine = std::cos(angle);
    // Both old axes are needed for each new one, so they are copied first. A quarter turn takes
    // the axes (1, 0) and (0, 1) to (0, 1) and (-1, 0).
    const Vector2 x = particle.xAxis, y = particle.yAxis;
    particle.xAxis = x * cosine + y * sine;
    particle.yAxis = y * cosine - x * sine;
}

// The origin must be in the same space as the particle. The velocity is changed before the
// position, so an acceleration already has an effect in the same step.
void Move(Particle2D &particle, float time, Vector2 origin, Vector2 gravityDir) {
    particle.scale = particle.scale + Vector2{1, 1} * (particle.sizeRate * time);
    if (particle.spinRate != 0) Spin(particle, particle.spinRate * time);
    if (particle.radialAccel != 0 || particle.tangentialAccel != 0) {
        const Vector2 away = particle.position - origin;
        // At the origin itself there is no direction away from it, and the division would fail.
        // Elsewhere, dividing by the distance makes the direction a unit vector: (3, 4) becomes
        // (0.6, 0.8), and the tangent becomes (-0.8, 0.6).
        if (const float distance = away.Length(); distance > 0)
            particle.velocity =
                particle.velocity +
                (away * particle.radialAccel + Vector2{-away.y, away.x} * particle.tangentialAccel) * (time / distance);
    }
    particle.velocity = particle.velocity + gravityDir * (particle.gravity * time);
    particle.position = particle.position + particle.velocity * time;
}

void WriteVertices(const Particle2D &particle, uint32_t endColor, Vertex2D *out) {
    // A particle with a life of 0 can only be here with an age of 0, and the test avoids 0 / 0.
    // Because older particles than their life are removed, the share does not exceed 1.
    const float share = particle.age > 0 ? particle.age / particle.life : 0;
    const uint32_t color = math3d::MixColors(particle.birthColor, endColor, share);
    const Vector2 across = particle.xAxis * particle.scale.x, down = particle.yAxis * particle.scale.y;
    const Vector2 left = particle.position - across, right = particle.position + across;
    const auto make = [color](Vector2 at, float u, float v) { return Vertex2D{{at.x, at.y, 0}, color, u, v}; };
    out[0] = make(left - down, 0, 0);
    out[1] = make(left + down, 0, 1);
    out[2] = make(right + down, 1, 1);
    out[3] = make(right - down, 1, 0);
}

} // namespace

Emitter2D::Emitter2D(const char *name) : SpaceObject2D(name, ObjectKind::Emitter) {
    clock_.ResetUnbounded();
    Reset();
}

Emitter2D::~Emitter2D() {
    const utils::ScopedMemMonitor monitor("Clear World2d Emitter \"%s\"", GetNameOrBlank());
    texture_.reset();
    // Assigning an empty vector gives the memory back while the monitor is active. Calling clear
    // would keep the capacity.
    particles_ = std::vector<Particle2D>();
}

void Emitter2D::SetSettings(const EmitterSettings &settings) {
    // Positions made for one follow mode may mean another place in the next. The comparison needs
    // the old settings, so it comes before the assignment. A new seed has no effect until Reset is
    // called.
    if (settings.followMode != settings_.followMode) ClearParticles();
    settings_ = settings;
}

void Emitter2D::Reset() {
    // The clock and lastTime_ must go back together, or the next update would get a negative time
    // step.
    lastTime_ = 0;
    clock_.SetPosition(0);
    random_.Seed(settings_.randSeed);
}

void Emitter2D::ClearParticles() {
    particles_.clear();
    InvalidateBounds();
}

// --- Every logic frame

void Emitter2D::Update() {
    clock_.Update();
    // When a loop starts again, both times are 0, so the particles stand still for that update.
    // Without a loop, the remaining ones live on until their time is over.
    if (clock_.GetPosition() < settings_.emitTime)
        Emit(clock_.GetPosition() - lastTime_);
    else if (settings_.cycleType == EmitterSettings::kCycleLoop)
        Reset();
    UpdateParticles(float(clock_.GetPosition() - lastTime_));
    lastTime_ = clock_.GetPosition();
}

void Emitter2D::Emit(double time) {
    unspentTime_ += time;
    if (settings_.particlePerSec == 0) return;
    // 50 particles per second are one every 20 ms. After 50 ms two are due, and 10 ms remain for
    // the next update.
    const double due = TakePeriods(unspentTime_, 1000.0f / float(settings_.particlePerSec));
    if (due == 0) return;

    // Particles that follow start at the identity, because Render applies the world matrix to
    // them. Applying the node's transform here as well would count it twice.
    const Transform2D transform = Follows() ? Transform2D() : GetNode()->GetLocalTransform();
    math3d::Matrix3 axes;
    math3d::QuaternionToMatrix3(transform.rotation, axes);
    const Particle2D origin = {.position = {transform.position.x, transform.position.y},
                               .xAxis = {axes.m[0][0], axes.m[0][1]},
                               .yAxis = {axes.m[1][0], axes.m[1][1]},
                               .scale = {transform.scale.x, transform.scale.y}};
    // The subtraction cannot wrap around, because particles are only added here, and never beyond
    // the limit. The minimum is taken as a double, so a huge number is cut down before the cast.
    for (auto count = size_t(std::min(due, double(kMaxParticles - particles_.size()))); count > 0; --count)
        particles_.push_back(MakeParticle(origin));
}

// Always draws nine random numbers in this order, whatever the ranges, because the look of existing effects depends on
// it.
Particle2D Emitter2D::MakeParticle(const Particle2D &origin) {
    const EmitterSettings &s = settings_;
    const auto draw = [this](float least, float most, float unit = 1) {
        return random_.NextFloat(least / unit, most / unit);
    };
    Particle2D particle = origin;
    particle.life = draw(s.lifeTimeMin, s.lifeTimeMax);
    const float speed = draw(s.speedMin, s.speedMax, kPerSecond);
    const float angle = draw(s.emitDirection - s.spreadRange, s.emitDirection + s.spreadRange);
    particle.radialAccel = draw(s.radialAccelMin, s.radialAccelMax, kPerSecondSquared);
    particle.tangentialAccel = draw(s.tangentialAccelMin, s.tangentialAccelMax, kPerSecondSquared);
    particle.gravity = draw(s.gravityMin, s.gravityMax, kPerSecondSquared);
    // With a start of 10, an end of 30 and a variation of 0.5, the size is between 10 and 20. Spin
    // and color are mixed in the same way.
    const float size = draw(0, s.sizeVar) * (s.endSize - s.startSize) + s.startSize;
    const float spin = draw(0, s.spinVar) * (s.endSpin - s.startSpin) + s.startSpin;
    math3d::Color32 color;
    color.Lerp(s.startColor, s.endColor, draw(0, s.colorVar));

    // The direction comes from the settings alone. The rotation of the origin turns the square,
    // but not its path.
    particle.velocity = Vector2{std::cos(angle), std::sin(angle)} * speed;
    particle.scale = particle.scale * size;
    Spin(particle, spin);
    // With a life of 0 the rates stay 0 instead of being divided by it. Growing from 10 to 30 in
    // 2000 ms gives a rate of 0.01.
    if (particle.life > 0) {
        particle.sizeRate = (s.endSize - size) / particle.life;
        particle.spinRate = (s.endSpin - spin) / particle.life;
    }
    particle.birthColor = device::ToVertexColor(color);
    return particle;
}

void Emitter2D::UpdateParticles(float time) {
    if (particles_.empty()) return;
    const math3d::Vector3 position = Follows() ? math3d::Vector3() : GetPosition();
    const Vector2 gravityDir = settings_.gravityDir;
    // The area needs some point to start from. If no particle is left after the loop, it is not
    // used.
    Vector2 least = particles_.back().position, most = least;
    float largest = 0;
    auto kept = particles_.begin();
    for (Particle2D particle : particles_) {
        particle.age += time;
        // Written as a negation so that a NaN also removes the particle. The survivors are copied
        // forward over the removed ones, in their order.
        if (!(particle.age <= particle.life)) continue;
        Move(particle, time, {position.x, position.y}, gravityDir);
        least = Min(least, particle.position), most = Max(most, particle.position);
        largest = std::max(largest, std::max(std::abs(particle.scale.x), std::abs(particle.scale.y)));
        *kept++ = particle;
    }
    particles_.erase(kept, particles_.end());
    // The largest particle sets the margin for all. With a half edge of 8 it is 11.32, which
    // covers the corners at any rotation.
    const float margin = largest * kCornerReach;
    reach_ = {least.x - margin, least.y - margin, most.x + margin, most.y + margin};
    InvalidateBounds();
}

// --- Drawing

void Emitter2D::OnFlush() {
    if (particles_.empty()) return SetBounds({});
    SetBounds(Follows() ? math3d::TransformBounds(reach_, GetNode()->GetWorldMatrix()) : reach_);
}

// Draws the youngest particles first, so that the older ones cover them.
void Emitter2D::Render(RenderQueue2D &queue) {
    Flush();
    if (particles_.empty() || !queue.Sees(GetBounds())) return;
    // A number above that of None is cut down to it, and the cast makes a negative one large
    // enough for that too.
    const DrawState state = {.texture = texture_.get(),
                             .blending = Blending(std::min(uint32_t(settings_.blendMode), uint32_t(Blending::None)))};
    const uint32_t endColor = device::ToVertexColor(settings_.endColor);
    // The queue may return room for fewer quads than requested, so the loop asks again for the
    // rest. If it returns nothing, the oldest particles are missing from this frame.
    for (size_t left = particles_.size(); left > 0;) {
        const auto vertices = queue.DrawQuads(left, state, Follows() ? GetNode()->GetWorldMatrix() : math3d::kIdentity);
        if (vertices.empty()) break;
        for (size_t first = 0; first < vertices.size(); first += 4)
            WriteVertices(particles_[--left], endColor, &vertices[first]);
    }
    if (DrawsBounds()) queue.DrawOutline(GetBounds());
}

} // namespace kivo::world2d
