#pragma once

#include "engine/physics2d/IPhyScene2D.h"
#include "engine/physics2d/box/KivoDebugDrawer.h"
#include "engine/physics2d/box/Queries.h"

#include <box2d/b2_world.h>
#include <box2d/b2_world_callbacks.h>
#include <deque>
#include <map>
#include <set>

namespace kivo::physics2d {

class PhyJoint2D;
class PhyObject2D;
class PhySys2D;

// No script may run while Box2D removes something, so contacts that end then are reported afterwards.
class PhyScene2D final : public IPhyScene2D,
                         public std::enable_shared_from_this<PhyScene2D>,
                         private b2ContactFilter,
                         private b2ContactListener,
                         private b2DestructionListener {
public:
    explicit PhyScene2D(PhySys2D &system);

    // Called by the objects and joints of the scene.
    b2World &GetWorld() { return world_; }
    void ApplyChangesAfterStep(PhyObject2D &object);
    void DestroyJoint(b2Joint &joint);
    // Reports ended contacts. The callbacks may delete the caller.
    void ReportEndedContacts();

    void Release() override;
    bool SetGravity(const Vector2 &gravity) override;
    Vector2 GetGravity() const override;
    bool AddObject(IPhyObject2D *object) override;
    bool RemoveObject(IPhyObject2D *object) override;
    bool Contains(const IPhyObject2D &object) const override;
    bool Step(float seconds) override;
    bool IsStepping() const override { return isStepping_; }
    void SetContactFilterCallback(IColCallback *callback) override { filter_ = callback; }
    void SetContactListenerCallback(IColCallback *callback) override { listener_ = callback; }
    std::unique_ptr<IPhyJoint2D> CreateJoint(const JointDef &def) override;
    IColResult2D *HitByRay(const Vector2 &from, const Vector2 &to, uint16_t filter) override {
        return queries_.HitByRay(from, to, filter);
    }
    IColResult2D *RayIntersect(const Vector2 &from, const Vector2 &to, uint16_t filter) override {
        return queries_.RayIntersect(from, to, filter);
    }
    IColResult2D *SweepTest(IPhyObject2D &object, const Vector2 &from, const Vector2 &to, uint16_t filter,
                            uint16_t group) override;
    void DrawDebug() override;

private:
    using ObjectPtr = std::shared_ptr<PhyObject2D>;
    using FastBody = std::pair<float, b2Body *>;
    bool RefusesChanges() const;
    void StepPart(float seconds);
    void MarkBullets(float seconds);
    void RestoreDivergedObjects();
    static PhyJoint2D *FindConflictingJoint(std::span<PhyObject2D *const> torn);
    void End();

    bool ShouldCollide(b2Fixture *a, b2Fixture *b) override;
    void BeginContact(b2Contact *contact) override;
    void PreSolve(b2Contact *contact, const b2Manifold *) override;
    void EndContact(b2Contact *contact) override;
    void SayGoodbye(b2Joint *joint) override;
    void SayGoodbye(b2Fixture *) override {}

    PhySys2D &system_;
    b2World world_{b2Vec2_zero};
    Queries queries_{world_};
    std::unique_ptr<KivoDebugDrawer> drawer_;   // null without a renderer
    std::map<uint32_t, PhyObject2D *> objects_; // by id, so that each run has the same order
    IColCallback *filter_ = nullptr;
    IColCallback *listener_ = nullptr;
    bool isStepping_ = false;
    bool isReleased_ = false;

    std::deque<std::pair<ObjectPtr, ObjectPtr>> endedContacts_; // not reported yet
    std::vector<ObjectPtr> changedObjects_;                     // these two wait for the end of the step
    std::vector<b2Joint *> endedJoints_;
    std::vector<FastBody> fastBodies_;                // with their movement in a part of this step
    std::set<std::pair<uint32_t, uint32_t>> touched_; // pairs of ids that this step has reported
};

} // namespace kivo::physics2d
