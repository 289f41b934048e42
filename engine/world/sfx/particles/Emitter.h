#pragma once

#include "engine/world/sfx/draw/GeometrySfxBase.h"
#include "engine/world/sfx/particles/EmissionSchedule.h"
#include "engine/world/sfx/particles/EmissionShape.h"
#include "engine/world/sfx/particles/Particles.h"
#include "engine/world/space/ISceneListener.h"
#include "engine/world/space/Transform.h"

#include <cfloat>

namespace kivo::world {

class ModelSkeletal;
class ParticleForceBase;

// The space that particles move in. In World they stay behind, in Local they follow their emitter, in Group the whole
// effect.
enum class EmitterSpace : uint8_t { World, Local, Group };

// Base class of the four particle emitters: spawns particles, moves them and removes them. The subclass calls Step and
// draws the particles. Its record is an EmitterData.
//
// A subclass that only calls Step in every frame spawns nothing while it is off screen. One that calls UpdateOffScreen,
// and Step when it is drawn, looks as if it had been simulated all the time, but costs next to nothing while it is off
// screen and does not move.
class Emitter : public GeometrySfxBase, public ISceneListener {
public:
    static constexpr uint32_t kMaxParticles = 100'000;

    bool InitFromData(const SfxBaseData &record, int level) override;
    void ReleaseResources() override;
    bool PrepareRender() override { return isSeen_ = mayEmit_ = true; }
    void OnSceneMoved(const math3d::Vector3 &offset) override;
    void OnMoved() override { hasMoved_ = true; }

    void Restart() override;
    void SetCurTime(float time) override;
    int GetParticleMaxCount() const override { return int(capacity_); }
    // Spreads the particles of a frame along this velocity. Only in world space.
    void SetEmitterSpeed(const math3d::Vector3 &speed) override;
    void SetSpritePercent(float share) override { spritePercent_ = share; }
    float GetSpritePercent() const override { return spritePercent_; }
    void SetCollisionPlaneY(float y) override { planeHeight_ = y; }
    utils::XmlDoc WriteDebugInfo(const utils::XmlDoc &parent) const override;

    // The force must be in the same group. Ignored if the particles are in Local space.
    void AddForce(const ParticleForceBase &force);

    // Simulates the time since the last call. Hot path.
    void Step();
    // Cost of the next Step: the number of particles times the number of steps.
    uint32_t EstimateWork() const;
    // Whether Step touches neither other objects nor the scene, so that it can run on any thread.
    bool CanStepOnAnyThread() const;
    // All emitters of a group share one sequence of random numbers.
    const SfxGroup &GetGroup() const { return *root_; }
    const Particles &GetParticles() const { return particles_; }
    // Positions and sizes for drawing, after forces have been applied. By particle index.
    const math3d::Vector3 *GetDrawnPositions() const;
    const math3d::Vector3 *GetDrawnScales() const;
    // Transform from the particles' space to the world.
    const Transform &GetReferencePlacement() const;
    bool IsInWorldSpace() const { return space_ == EmitterSpace::World; }

protected:
    using GeometrySfxBase::GeometrySfxBase;

    void AdvanceTime() override;
    void OnStateChanged(SfxState old) override;
    // Never true in the first frame, so that a burst is seen even if that frame is long.
    bool IsLifeOver() const override;
    bool CanFinish() const override;

    // Call from the subclass's AdvanceTime. Returns true if a camera has seen the emitter since the last call: then the
    // subclass has to call Step. Otherwise it is simulated here. If it has not moved for as long as a particle lives,
    // it is not simulated at all, and catches up when it is drawn again.
    bool UpdateOffScreen();
    // Gives the node bounds that contain all particles, grown by `margin`. Later they also follow particles that are
    // left behind. Every subclass calls this in InitFromData.
    void EstimateBounds(float margin);
    // Transform of the node in the particles' space.
    Transform GetPlacement() const;
    const EmissionShape &GetEmissionShape() const { return shape_; }

    // Called for each new particle, when its position, velocity, scale and life are set.
    virtual void InitParticle(uint32_t /*index*/) {}
    // Called before a dead particle is removed. Not called when all are cleared at once.
    virtual void OnParticleDead(uint32_t /*index*/) {}
    virtual void ClearParticles();
    // Moves the particles in world space, with the whole scene or after a teleport.
    virtual void MoveParticles(const math3d::Vector3 &offset);
    // Called after each simulation step. Hot path.
    virtual void OnStepped(float /*step*/) {}

    Particles particles_;
    uint32_t maxParticles_ = kMaxParticles; // subclasses may lower it before InitFromData
    bool keepsPrevious_ = false;            // fill Particles::previous

private:
    static constexpr float kCountedTime = 1000; // seconds; in longer times a float loses single frames

    // A spawn point that is used again as long as its first particle lives.
    struct Anchor {
        SpawnPoint point;
        uint32_t slot;
    };

    float ChooseCapacity();
    float GetLongestLife() const;
    AABB GetEmissionBounds() const;
    void UpdateTrail();
    void ExtendBoundsToTrail();
    // A simulation step, and how many frames it covers. Normally that is one, but steps that catch up are longer or
    // shorter.
    struct Stride {
        float step;
        int frames = 1;
    };
    Stride CatchUp();
    float GetUsualStep() const;
    bool NeedsPrewarm() const;
    void Prewarm(float step, float frame);
    bool HasMissedTime() const;
    float GetMissedTime() const;
    uint32_t CountMissedSteps() const;
    Stride SimulateMissedTime();
    void ClearMissedTime();
    bool IsEmitting() const;
    void Emit(float step);
    void Spawn(uint32_t count, float step);
    math3d::Vector3 GetInheritedVelocity(const Transform &placement) const;
    SpawnPoint SampleOrReuse(float radius, const math3d::Vector3 &inherited, uint32_t slot);
    ModelSkeletal *FindBones() const;
    math3d::Vector3 SampleBonePosition(ModelSkeletal &model);
    void DropAnchor(uint32_t slot);
    void Simulate(Stride stride);
    void Jitter(float step);
    void Unbend();
    void ApplyForces(int frames);

    EmissionSchedule schedule_;
    EmissionShape shape_;
    std::vector<const ParticleForceBase *> forces_;
    std::vector<Anchor> anchors_;
    std::vector<uint32_t> anchorOfSlot_; // only valid if that anchor has the same slot
    math3d::Vector3 emitterSpeed_;
    uint32_t capacity_ = 0;
    uint32_t pending_ = 0;       // due, but not spawned yet
    float unspentTime_ = 0;      // seconds that Step has not simulated yet
    uint32_t unspentFrames_ = 0; // frames in the first kCountedTime of that
    AABB trail_ = {.valid = 0};  // world bounds of the particles after the last step
    float margin_ = -1;          // of the node's bounds; negative if it has none
    float preEmittedTime_ = 0;
    float spritePercent_ = 1;
    double stopTime_ = -1;     // when it began to die out, or negative
    float restTime_ = FLT_MAX; // seconds since it last moved
    float planeHeight_ = 0;
    EmitterSpace space_ = EmitterSpace::World;
    bool mayEmit_ : 1 = false;
    bool isBent_ : 1 = false;      // a force changes how the particles are drawn
    bool isStretched_ : 1 = false; // the node's bounds include the trail
    bool hasMoved_ = false;        // since its last update
    bool isSeen_ = true;           // by a camera, since the last update
};

} // namespace kivo::world
