#pragma once

#include "engine/collision/PhysicsSpace.h"
#include "engine/collision/scene/CollisionFile.h"
#include "engine/collision/scene/Commands.h"
#include "engine/collision/scene/PhysicsActors.h"
#include "engine/collision/scene/PhysicsWorld.h"
#include "engine/collision/scene/Queries.h"
#include "engine/script/ScriptLink.h"

#include <atomic>
#include <memory>

namespace kivo::collision {

class ColDebugDraw;
class ColObject;

// Keeps the objects of a scene, and steps its physics world with its ragdolls and vehicles.
class SceneCol final : public ISceneCol {
public:
    SceneCol();

    // Adds game time to the next step.
    void AdvanceTime(float seconds) {
        if (!waitsForUpdates_ && seconds > 0) AddTime(seconds);
    }

    // --- The three parts of an update. Only Step may run on the physics thread, and it does not touch nodes and bones

    // Returns false if no time has been added since the last step; Update(0) counts as well. The other two then do
    // nothing.
    bool BeginStep();
    void Step();
    void FinishStep();

    // --- For the scene's objects and actors, after they have called WaitForStep

    PhysicsWorld &GetDynamicsWorld() { return world_; }
    PhysicsActors &GetActors() { return actors_; }
    CommandQueue &GetCommands() { return commands_; }

    void DestroyDebugDrawer();

    // --- ISceneCol

    void Release() override;
    python::ScriptLink &GetScriptLink() override { return link_; }
    void VisitScripts(python::Visitor &visit) const override;
    void Update(float seconds) override;
    void WaitForUpdates() override { waitsForUpdates_ = true; }
    void SetGravity(const Vector3 &gravity) override;
    Vector3 GetGravity() const override { return ToWorld(world_.getGravity()); }

    bool AddColObject(IColObject *object) override;
    bool RemoveColObject(IColObject *object) override;
    void MoveWithScene(const Vector3 &offset) override;
    void RemoveAllColObjects() override;
    unsigned GetColObjectCount() const override { return unsigned(objects_.size()); }
    IColObject *GetColObject(unsigned index) const override;
    int GetRigidBodyCount() const override { return world_.getNumCollisionObjects(); }
    bool Load(const char *path, const Vector3 &offset) override { return LoadCollisionFile(*this, path, offset); }
    bool Save(const char *path, bool append) override { return SaveCollisionFile(objects_, path, append); }

    IColResult *HitByRay(const Vector3 &start, const Vector3 &end, const Filter &filter) override;
    IColResult *SweepTest(const IColObject &object, const Vector3 &start, const Vector3 &end,
                          const Filter &filter) override;
    IColResult *SweepIntersect(const IColObject &object, const Vector3 &start, const Vector3 &end,
                               const Filter &filter) override;
    IColResult *StaticTest(const IColObject &object, const Filter &filter) override;

    void ApplyImpulse(const Vector3 &center, const Vector3 &half, const Vector3 &impulse) override;
    void Explode(const Vector3 &center, float radius, float impulse) override;

    void SetDrawing(bool isDrawing) override;
    bool IsDrawing() const override { return isDrawing_; }
    void SetDrawingCenter(const Vector3 &center) override;
    void SetDrawingRadius(float radius) override;
    void GetDrawingRange(Vector3 &center, float &radius) const override;
    void DrawDebug() override;

private:
    ~SceneCol();
    void AddTime(float seconds) { addedTime_ += seconds, isDue_ = true; }
    // Logs the error and returns false during the simulation. Otherwise waits for the step, so that the caller can use
    // the scene.
    bool Claim(const char *error) const;
    bool BeginQuery();
    // Hands over the scene's references to the objects. Release them when the scene's state is consistent again,
    // because that may run script code.
    class Departed;
    Departed TakeAllObjects();

    PhysicsWorld world_;
    std::vector<ColObject *> objects_;
    PhysicsActors actors_;
    CommandQueue commands_;
    Queries queries_{world_};
    std::atomic<bool> isSimulating_ = false;
    bool waitsForUpdates_ = false;
    bool isDue_ = false, hasBegun_ = false, hasResults_ = false;
    float addedTime_ = 0; // seconds, for the next step
    float stepTime_ = 0;  // seconds, for the step that has begun

    std::unique_ptr<ColDebugDraw> drawer_;
    bool isDrawing_ = false;
    python::ScriptLink link_;
};

} // namespace kivo::collision
