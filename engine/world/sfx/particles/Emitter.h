#pragma once

#include "engine/world/sfx/draw/GeometrySfxBase.h"
#include "engine/world/sfx/particles/EmissionSchedule.h"
#include "engine/world/sfx/particles/EmissionShape.h"
#include "engine/world/sfx/particles/Particles.h"
#include "engine/world/space/ISceneFollower.h"
#include "engine/world/space/Transform.h"

#include <cfloat>

namespace kivo::world {

class ModelSkeletal;
class ParticleForceBase;

// What a particle's place is measured in: it stays behind, follows its emitter, or follows the whole effect.
enum class EmitterSpace : uint8_t { World, Local, Group };

// The base of the four kinds of particles: it bears them, moves them and lets them die. The kind calls Step and shows
// them. Its record is an EmitterData.
//
// A kind that just calls Step in each frame bears nothing while no camera sees it. One that calls LiveUnseen, and Step
// when it is drawn, looks as if it had always been watched, and costs next to nothing meanwhile if it stands still.
class Emitter : public GeometrySfxBase, public ISceneFollower {
public:
    static constexpr uint32_t kMostParticles = 100'000;

    bool InitFromData(const SfxBaseData &record, int level) override;
    void ReleaseResources() override;
    bool PrepareRender() override { return isSeen_ = mayEmit_ = true; }
    void OnSceneMoved(const math3d::Vector3 &offset) override;
    void OnMoved() override { hasMoved_ = true; }

    void Restart() override;
    void SetCurTime(float time) override;
    int GetParticleMaxCount() const override { return int(capacity_); }
    // Spreads the births of a frame along it. Only in the world's space.
    void SetEmitterSpeed(const math3d::Vector3 &speed) override;
    void SetSpritePercent(float share) override { spritePercent_ = share; }
    float GetSpritePercent() const override { return spritePercent_; }
    void SetCollisionPlaneY(float y) override { planeHeight_ = y; }
    utils::XmlDoc WriteDebugInfo(const utils::XmlDoc &parent) const override;

    // Of the same group. One in its own space takes none.
    void AddForce(const ParticleForceBase &force);

    // Works off the time that has passed since the last call. Hot.
    void Step();
    // Of the next call: how many particles it moves, each as often as it does so.
    uint32_t EstimateWork() const;
    // A step reads nothing that belongs to other objects or to the scene, so it can be done on any thread.
    bool StepsAlone() const;
    // Whose emitters share one sequence of random numbers.
    const SfxGroup &GetGroup() const { return *root_; }
    const Particles &GetParticles() const { return particles_; }
    // As the forces have bent them, by the particles' indices.
    const math3d::Vector3 *GetDrawnPositions() const;
    const math3d::Vector3 *GetDrawnScales() const;
    // From the particles' space into the world.
    const Transform &GetReferencePlacement() const;
    bool IsInWorldSpace() const { return space_ == EmitterSpace::World; }

protected:
    using GeometrySfxBase::GeometrySfxBase;

    void AdvanceTime() override;
    void OnStateChanged(SfxState old) override;
    // Not in the frame in which it begins: a burst is there however long that takes.
    bool IsLifeOver() const override;
    bool CanFinish() const override;

    // After the kind's AdvanceTime: steps what no camera has seen since the last one. What has stood still for as long
    // as its particles live sleeps, and makes up for it when it is drawn. Answers whether a camera has seen it, so that
    // it is still to be stepped.
    bool LiveUnseen();
    // Gives the node a box that reaches so far beyond the particles' places, also beyond those that stay behind when
    // it moves on. Every kind calls it in InitFromData.
    void EstimateBounds(float margin);
    // Of its node, in the particles' space.
    Transform GetPlacement() const;
    const EmissionShape &GetEmissionShape() const { return shape_; }

    // The particle has its place, its velocity, its scale and its life.
    virtual void InitParticle(uint32_t /*index*/) {}
    // Before it gives up its index. Not when all are cleared at once.
    virtual void OnParticleDead(uint32_t /*index*/) {}
    virtual void ClearParticles();
    // In the world's space, with the scene or with who is put elsewhere.
    virtual void MoveParticles(const math3d::Vector3 &offset);
    // All have moved for so long. Hot.
    virtual void OnStepped(float /*step*/) {}

    Particles particles_;
    uint32_t mostParticles_ = kMostParticles; // a kind may lower it before InitFromData
    bool keepsPrevious_ = false;              // Particles::previous

private:
    static constexpr float kCountedTime = 1000; // seconds; after days a frame is lost in a float

    // A spawn point that serves again for as long as its first particle lives.
    struct Anchor {
        SpawnPoint point;
        uint32_t slot;
    };

    float ChooseCapacity();
    float GetLongestLife() const;
    AABB GetReach() const;
    void NoteTrail();
    void FollowTrail();
    // What it does at a time. A frame is one step; what is made up for has longer ones, or shorter ones.
    struct Stride {
        float step;
        int frames = 1;
    };
    Stride CatchUp();
    float GetUsualStep() const;
    bool IsToPlayAhead() const;
    void PlayAhead(float step, float frame);
    bool HasMissedTime() const;
    float GetMissedTime() const;
    uint32_t CountMissedSteps() const;
    Stride LiveThroughMissedTime();
    void ForgetMissedTime();
    bool IsEmitting() const;
    void Emit(float step);
    void Spawn(uint32_t count, float step);
    math3d::Vector3 GetInheritedVelocity(const Transform &placement) const;
    SpawnPoint DrawOrReuse(float radius, const math3d::Vector3 &inherited, uint32_t slot);
    ModelSkeletal *FindBones() const;
    math3d::Vector3 DrawOnBones(ModelSkeletal &model);
    void DropAnchor(uint32_t slot);
    void Simulate(Stride stride);
    void Jitter(float step);
    void Unbend();
    void ApplyForces(int frames);

    EmissionSchedule schedule_;
    EmissionShape shape_;
    std::vector<const ParticleForceBase *> forces_;
    std::vector<Anchor> anchors_;
    std::vector<uint32_t> anchorOfSlot_; // good where that anchor names the slot
    math3d::Vector3 emitterSpeed_;
    uint32_t capacity_ = 0;
    uint32_t pending_ = 0;       // counted, but not born yet
    float unspentTime_ = 0;      // by Step
    uint32_t unspentFrames_ = 0; // of its first kCountedTime
    AABB trail_ = {.valid = 0};  // around the living after the last step, in the world's space
    float margin_ = -1;          // of its node's box; below 0 it has none
    float preEmittedTime_ = 0;
    float spritePercent_ = 1;
    double stopTime_ = -1;     // while it dies out: since when
    float restTime_ = FLT_MAX; // since it has moved
    float planeHeight_ = 0;
    EmitterSpace space_ = EmitterSpace::World;
    bool mayEmit_ : 1 = false;
    bool isBent_ : 1 = false;      // by a force that changes what is drawn
    bool isStretched_ : 1 = false; // its node's box, by the trail
    bool hasMoved_ = false;        // since its last update
    bool isSeen_ = true;           // by a camera, since then
};

} // namespace kivo::world
