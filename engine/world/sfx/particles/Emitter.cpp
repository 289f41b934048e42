#include "engine/world/sfx/particles/Emitter.h"

#include "engine/math3d/BoxMaking.h"
#include "engine/math3d/ViewFrustum.h"
#include "engine/utils/xml/XmlDoc.h"
#include "engine/world/WorldController.h"
#include "engine/world/WorldState.h"
#include "engine/world/objects/ICamera.h"
#include "engine/world/sfx/Float4.h"
#include "engine/world/sfx/SfxFactory.h"
#include "engine/world/sfx/SfxFrame.h"
#include "engine/world/sfx/SfxGroup.h"
#include "engine/world/sfx/data/EmitterData.h"
#include "engine/world/sfx/particles/ParticleForces.h"
#include "engine/world/space/SpaceNode.h"

#include <atomic>
#include <bit>

// Spawning is in EmitterSpawn.cpp, and the simulation of missed time in EmitterCatchUp.cpp.

namespace kivo::world {

using math3d::kTolerance;
using math3d::Vector3;

namespace {

constexpr uint32_t kGroundPlane = 1;   // the only collision plane
constexpr float kTeleportDistance = 3; // meters per frame above normal speed

// Includes the spare entry after the last particle, see Particles.
void Copy(const std::vector<Vector3> &from, uint32_t count, std::vector<Vector3> &to) {
    to.assign(from.begin(), from.begin() + std::min(ptrdiff_t(count) + 1, std::ssize(from)));
}

AABB BoxAround(const Vector3 *places, uint32_t count) {
    Vector3 low = places[0], high = low;
    uint32_t i = 0;
    // Four positions fill three vectors of four floats.
    const auto load = [&](int part) { return Load4(&places[i].x + 4 * part); };
    if (count >= 4) {
        Float4 lows[] = {load(0), load(1), load(2)}, highs[] = {lows[0], lows[1], lows[2]};
        for (i = 4; i + 4 <= count; i += 4) {
            const Float4 first = load(0), second = load(1), third = load(2);
            lows[0] = Min(lows[0], first), highs[0] = Max(highs[0], first);
            lows[1] = Min(lows[1], second), highs[1] = Max(highs[1], second);
            lows[2] = Min(lows[2], third), highs[2] = Max(highs[2], third);
        }
        for (const Vector3 &position : std::bit_cast<std::array<Vector3, 4>>(lows)) low = Min(low, position);
        for (const Vector3 &position : std::bit_cast<std::array<Vector3, 4>>(highs)) high = Max(high, position);
    }
    for (; i < count; ++i) low = Min(low, places[i]), high = Max(high, places[i]);
    return BoxBetween(low, high);
}

bool Contains(const AABB &outer, const AABB &inner) {
    return Min(outer.min, inner.min) == outer.min && Max(outer.max, inner.max) == outer.max;
}

} // namespace

// --- Creation and release

bool Emitter::InitFromData(const SfxBaseData &base, int level) {
    if (!GeometrySfxBase::InitFromData(base, level)) return false;
    const auto &record = GetRecord<EmitterData>();
    using enum EmitterSpace;
    space_ = record.trackActionType == 0 ? World : record.trackActionType == 1 ? Local : Group;
    planeHeight_ = record.collisionPlaneOffset;
    schedule_.Init(record, record.particlesPerSecond * ChooseCapacity(), root_->GetSkippingRandom());
    return shape_.Init(record);
}

// Returns the factor for the emission rate, which is below 1 if emitterParticleCap applies.
float Emitter::ChooseCapacity() {
    const auto &record = GetRecord<EmitterData>();
    const bool neverEnds = root_->IsLoop() || isEndless_;
    const double wanted = EmissionSchedule::EstimateCapacity(record, neverEnds ? FLT_MAX : lifeSpan_);
    const int cap = SfxFactory::Instance().emitterParticleCap;
    if (record.renderLevel == 0 && WorldController::Instance().GetSfxLevel() == 0 && cap > 0 && cap < wanted) {
        capacity_ = std::min(uint32_t(cap), maxParticles_);
        return float(cap / wanted);
    }
    capacity_ = uint32_t(std::min(wanted, double(maxParticles_)));
    if (wanted > maxParticles_)
        common::LogWarning("An emitter is cut to %u particles, sfx:%s : %s", capacity_, root_->GetFileName().c_str(),
                           record.name.c_str());
    return 1;
}

void Emitter::EstimateBounds(float margin) {
    const auto &record = GetRecord<EmitterData>();
    if (record.disableBB) return;
    // Recorded games expect that the estimate has used up its random numbers before the first particle.
    root_->GetSkippingRandom().Skip(record.reach.randomNumberCount);
    margin_ = std::abs(margin);
    SetBounds(GetEmissionBounds());
}

// Bounds of the particles that start at the node's current position, in its local space.
AABB Emitter::GetEmissionBounds() const {
    return Grown(GetRecord<EmitterData>().reach.box, Vector3{1, 1, 1} * margin_);
}

void Emitter::AddForce(const ParticleForceBase &force) {
    if (space_ == EmitterSpace::Local) return;
    forces_.push_back(&force);
    if (!force.IsPositionForce()) return;
    isBent_ = true;
    Unbend();
}

void Emitter::ReleaseResources() {
    forces_.clear();
    particles_ = {};
    GeometrySfxBase::ReleaseResources();
}

// --- Life cycle

void Emitter::Restart() {
    GeometrySfxBase::Restart();
    ClearParticles();
    schedule_.Reset(root_->GetSkippingRandom());
    pending_ = 0;
    preEmittedTime_ = 0;
    ClearMissedTime();
}

void Emitter::ClearParticles() {
    particles_.count = 0;
    anchors_.clear();
    trail_.valid = 0;
}

void Emitter::SetCurTime(float time) {
    if (time <= kTolerance) schedule_.Rearm();
    GeometrySfxBase::SetCurTime(time);
}

void Emitter::AdvanceTime() {
    GeometrySfxBase::AdvanceTime();
    const float step = root_->GetTimeStep();
    // Moving it before it begins does not count as motion.
    restTime_ = std::exchange(hasMoved_, false) && curTime_ > step ? 0 : restTime_ + step;
    if (state_ != SfxState::Shutdown && curTime_ > 0 && step > 0) {
        if (unspentTime_ < kCountedTime) ++unspentFrames_;
        unspentTime_ += step;
    }
    if (trail_.valid || isStretched_) ExtendBoundsToTrail();
}

void Emitter::OnStateChanged(SfxState) {
    stopTime_ = state_ == SfxState::ShuttingDown ? curTime_ : -1;
    if (state_ != SfxState::Shutdown) return;
    ClearParticles();
    ClearMissedTime();
}

float Emitter::GetLongestLife() const {
    const auto &record = GetRecord<EmitterData>();
    return std::max(record.minSpriteLifespan, record.maxSpriteLifespan);
}

bool Emitter::IsLifeOver() const {
    return GeometrySfxBase::IsLifeOver() && (lifeSpan_ <= 0 || curTime_ > root_->GetTimeStep());
}

// An emitter that sleeps off screen does not simulate its particles, so it also has to check the time.
bool Emitter::CanFinish() const {
    if (particles_.count == 0 && (unspentTime_ == 0 || capacity_ == 0)) return true;
    const double end = stopTime_ >= 0 ? stopTime_ : curTime_;
    return curTime_ - schedule_.GetLastBirth(isEndless_ ? end : std::min(end, double(lifeSpan_))) > GetLongestLife();
}

void Emitter::SetEmitterSpeed(const Vector3 &speed) {
    if (space_ == EmitterSpace::World) emitterSpeed_ = speed;
}

utils::XmlDoc Emitter::WriteDebugInfo(const utils::XmlDoc &parent) const {
    utils::XmlDoc element = GeometrySfxBase::WriteDebugInfo(parent);
    element->SetAttributeInt({}, "particle_count", int32_t(particles_.count));
    return element;
}

void Emitter::OnSceneMoved(const Vector3 &offset) {
    hasMoved_ = false;
    if (space_ == EmitterSpace::World) planeHeight_ += offset.y;
    MoveParticles(offset);
}

void Emitter::MoveParticles(const Vector3 &offset) {
    if (space_ != EmitterSpace::World) return;
    trail_ = Moved(trail_, offset);
    for (std::vector<Vector3> *places : {&particles_.position, &particles_.previous, &particles_.drawnPosition})
        for (Vector3 &position : *places) position += offset;
}

// --- Positions and bounds

const Vector3 *Emitter::GetDrawnPositions() const {
    return (isBent_ ? particles_.drawnPosition : particles_.position).data();
}

const Vector3 *Emitter::GetDrawnScales() const { return (isBent_ ? particles_.drawnScale : particles_.scale).data(); }

const Transform &Emitter::GetReferencePlacement() const {
    static constexpr Transform kWorld;
    const ISpaceNode *node = space_ == EmitterSpace::Local ? GetSpaceNode() : root_->GetSpaceNode();
    return node && space_ != EmitterSpace::World ? node->GetWorldTransform() : kWorld;
}

void Emitter::UpdateTrail() {
    if (space_ != EmitterSpace::World || margin_ < 0) return;
    if (particles_.count > 0)
        trail_ = BoxAround(GetDrawnPositions(), particles_.count);
    else
        trail_.valid = 0;
}

// Extends the node's bounds to particles that were left behind or blown away, so that they are not culled.
void Emitter::ExtendBoundsToTrail() {
    if (unspentTime_ > GetLongestLife()) trail_.valid = 0;
    SpaceNode &node = *SpaceNode::Of(GetSpaceNode());
    if (!isStretched_ && Contains(node.GetBounding(BoundsSpace::World), trail_)) return;
    const AABB reach = GetEmissionBounds();
    AABB box = reach;
    if (trail_.valid) {
        AABB trail = trail_;
        trail.Transform(node.GetInverseWorldMatrix());
        box = Joined(box, Grown(trail, Vector3{1, 1, 1} * margin_));
    }
    isStretched_ = !Contains(reach, box);
    SetBounds(box);
}

// --- Simulation

void Emitter::Step() {
    if (!(unspentTime_ > 0)) return;
    const Stride stride = CatchUp();
    Emit(stride.step);
    std::atomic_ref(g_worldCounters.totalParticles) += int(particles_.count); // other threads may do the same
    Simulate(stride);
    ClearMissedTime();
    UpdateTrail();
}

bool Emitter::UpdateOffScreen() {
    // After a teleport, take the particles along, unless the camera can see them where they are.
    const Vector3 teleport = (root_->GetVelocity() - root_->GetTravelVelocity()) * SfxFrame::GetTime();
    if (teleport.Length() > kTeleportDistance && trail_.valid && !is2D_) {
        const ICamera *camera = GetSceneCamera();
        if (camera && camera->GetFrustum().CullBox(trail_.GetCenter(), trail_.half, false)) MoveParticles(teleport);
    }
    if (std::exchange(isSeen_, false)) return true;
    if (restTime_ > GetLongestLife()) return false;
    mayEmit_ = true;
    Step();
    return false;
}

bool Emitter::CanStepOnAnyThread() const {
    const auto &record = GetRecord<EmitterData>();
    return record.emissionType != EmissionShape::Bones && !record.emitAtGround;
}

bool Emitter::IsEmitting() const { return !IsLifeOver() && (state_ == SfxState::Active || curTime_ < stopTime_); }

void Emitter::Emit(float step) {
    if (!IsEmitting() || !shape_.Exists()) return;
    const float earlierTime = GetRecord<EmitterData>().earlierTime;
    if (earlierTime == 0 || curTime_ < lifeSpan_ - earlierTime) {
        const float share = WorldController::Instance().GetSpritesPercent() * spritePercent_;
        const uint32_t due = schedule_.Count(step, share, root_->GetSkippingRandom());
        pending_ = std::min(pending_ + std::min(due, capacity_ - particles_.count), capacity_);
    }
    if (!mayEmit_ || pending_ == 0) return;
    mayEmit_ = false;
    Spawn(std::min(std::exchange(pending_, 0), capacity_ - particles_.count), step);
}

void Emitter::Simulate(Stride stride) {
    const auto &record = GetRecord<EmitterData>();
    const auto [step, frames] = stride;
    // The record changes their direction in each frame. One long step would carry them too far.
    if (frames > 1 && !record.randomSum.IsZero()) {
        constexpr int kMaxParts = 60; // in slow motion a step may take thousands of frames
        const int parts = std::min(frames, kMaxParts);
        for (int part = 0; part < parts; ++part) Simulate({step / float(parts)});
        return;
    }
    for (uint32_t i = 0; (i = particles_.FindDying(i, step)) < particles_.count;) {
        DropAnchor(particles_.slot[i]);
        OnParticleDead(i);
        particles_.Remove(i);
    }
    particles_.Age(step);
    if (frames > 0 && !record.randomSum.IsZero()) Jitter(step);
    if (keepsPrevious_) Copy(particles_.position, particles_.count, particles_.previous);
    particles_.Move(step, std::max(0.f, 1 - record.friction * step), record.accelForward * (record.gravity * step));
    if (record.collisionPlane == kGroundPlane) particles_.Bounce(planeHeight_, record.reboundAttenuation);
    if (!forces_.empty()) ApplyForces(frames);
    OnStepped(step);
}

// Changes their directions, and not their speeds.
void Emitter::Jitter(float step) {
    const auto &record = GetRecord<EmitterData>();
    const auto draw = [&](float reach) { return root_->GetRandom().NextFloat(-std::abs(reach), std::abs(reach)); };
    const int period = record.randomSumInterval + 1;
    for (uint32_t i = 0; i < particles_.count; ++i) {
        if (period > 1 && int(std::clamp(particles_.age[i] / step, 0.f, 1e9f)) % period != 1) continue;
        Vector3 &velocity = particles_.velocity[i];
        const float x = draw(record.randomSum.x);
        const float y = draw(record.randomSum.y);
        const float z = draw(record.randomSum.z);
        const Vector3 turned = velocity + Vector3{x, y, z};
        velocity = turned.IsZero() ? turned : turned * (velocity.Length() / turned.Length());
    }
}

void Emitter::Unbend() {
    Copy(particles_.position, particles_.count, particles_.drawnPosition);
    Copy(particles_.scale, particles_.count, particles_.drawnScale);
}

void Emitter::ApplyForces(int frames) {
    if (isBent_) Unbend();
    for (const ParticleForceBase *force : forces_) force->Apply(particles_, GetReferencePlacement(), frames);
}

} // namespace kivo::world
