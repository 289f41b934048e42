#pragma once

#include "engine/collision/PhysicsSpace.h"
#include "engine/collision/scene/CollisionFile.h"
#include "engine/collision/scene/Commands.h"
#include "engine/collision/scene/Guests.h"
#include "engine/collision/scene/PhysicsWorld.h"
#include "engine/collision/scene/Queries.h"
#include "engine/script/ScriptLink.h"

#include <atomic>
#include <memory>

namespace kivo::collision {

class ColDebugDraw;
class ColObject;

// Keeps the objects of a scene, and steps its world with all that takes part in that.
class SceneCol final : public ISceneCol {
public:
    SceneCol();

    // The game's time, for the next step.
    void PassTime(float seconds) {
        if (!waitsForUpdates_ && seconds > 0) AddTime(seconds);
    }

    // --- An update's three parts. Only the second may run on the physics thread, and it touches nothing of the world's

    // False, and the other two do nothing, unless time has been added since the last step, be it none.
    bool BeginStep();
    void Step();
    void FinishStep();

    // --- For its objects and guests, who have joined the step

    PhysicsWorld &GetDynamicsWorld() { return world_; }
    Guests &GetGuests() { return guests_; }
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
    // False, with that error, inside the step; else the scene is the caller's.
    bool Claim(const char *error) const;
    bool ClaimForQuery();
    // Hands the references that it had on them over, for when it is in order again.
    class Departed;
    Departed TakeAllObjects();

    PhysicsWorld world_;
    std::vector<ColObject *> objects_;
    Guests guests_;
    CommandQueue commands_;
    Queries queries_{world_};
    std::atomic<bool> isSimulating_ = false;
    bool waitsForUpdates_ = false;
    bool isDue_ = false, hasBegun_ = false, hasResults_ = false;
    float addedTime_ = 0; // seconds, for the next step
    float stepTime_ = 0;  // of the step that has begun

    std::unique_ptr<ColDebugDraw> drawer_;
    bool isDrawing_ = false;
    python::ScriptLink link_;
};

} // namespace kivo::collision
