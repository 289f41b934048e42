#pragma once

#include "engine/collision/ISceneCol.h"
#include "engine/collision/PhysicsSpace.h"
#include "engine/collision/ragdoll/ImpactSounds.h"
#include "engine/collision/scene/ColResult.h"
#include "engine/collision/scene/Commands.h"
#include "engine/collision/scene/PhysicsWorld.h"
#include "engine/script/ScriptLink.h"

#include <atomic>
#include <memory>

namespace kivo::collision {

class BulletVehicle;
class ColDebugDraw;
class ColObject;

// Its life and its step are in SceneCol.cpp, its queries in SceneQueries.cpp, its files in SceneFiles.cpp.
class SceneCol final : public ISceneCol {
public:
    // A ragdoll or a vehicle that knows this scene, simulated or not.
    class IGuest {
    public:
        // It takes its bodies out and calls RemoveGuest.
        virtual void LeaveSceneCol() = 0;

    protected:
        ~IGuest() = default;
    };

    SceneCol();

    // --- An update's three parts. Only the second may run on the physics thread, and it touches nothing of the world's

    void BeginStep();
    void Step(float seconds);
    // Moves nodes and bones, and plays sounds. Nothing unless a step has run since the last time.
    void FinishStep();

    // --- For its objects and guests, who have joined the step

    PhysicsWorld &GetDynamicsWorld() { return world_; }
    void AddGuest(IGuest &guest) { guests_.push_back(&guest); }
    void RemoveGuest(IGuest &guest) { std::erase(guests_, &guest); }
    // Those that are simulated.
    void AddRagdoll(Ragdoll &ragdoll) { ragdolls_.push_back(&ragdoll); }
    void RemoveRagdoll(Ragdoll &ragdoll) { std::erase(ragdolls_, &ragdoll); }
    void AddVehicle(BulletVehicle &vehicle) { vehicles_.push_back(&vehicle); }
    void RemoveVehicle(BulletVehicle &vehicle) { std::erase(vehicles_, &vehicle); }
    // Also while a step runs.
    void QueueCommand(const Command &command) { queued_.push_back(command); }
    void RemoveCommands(const Ragdoll &ragdoll);

    void DestroyDebugDrawer();

    // --- ISceneCol

    void Release() override;
    python::ScriptLink &GetScriptLink() override { return link_; }
    void VisitScripts(python::Visitor &visit) const override;
    void Update(float seconds) override;
    void SetGravity(const Vector3 &gravity) override;
    Vector3 GetGravity() const override { return ToWorld(world_.getGravity()); }

    bool AddColObject(IColObject *object) override;
    bool RemoveColObject(IColObject *object) override;
    void RemoveAllColObjects() override;
    unsigned GetColObjectCount() const override { return unsigned(objects_.size()); }
    IColObject *GetColObject(unsigned index) const override;
    int GetRigidBodyCount() const override { return world_.getNumCollisionObjects(); }
    bool Load(const char *path, const Vector3 &offset) override;
    bool Save(const char *path, bool append) override;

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
    // False, with that error, inside the step; else the scene is the caller's.
    bool Claim(const char *error) const;
    bool BeginQuery();
    void ProcessCommands(float seconds);
    // Hands the references that it had on them over, for when it is in order again.
    class Departed;
    Departed TakeAllObjects();

    PhysicsWorld world_;
    std::vector<ColObject *> objects_;
    std::vector<IGuest *> guests_;
    std::vector<Ragdoll *> ragdolls_;
    std::vector<BulletVehicle *> vehicles_;

    std::vector<Command> queued_;  // the main thread's
    std::vector<Command> running_; // the step's
    ImpactSounds impacts_;
    double simulatedTime_ = 0; // milliseconds; not the clock's, as a long frame is not simulated whole
    std::atomic<bool> isSimulating_ = false;
    bool hasResults_ = false;

    ColResult result_;
    std::unique_ptr<ColDebugDraw> drawer_;
    bool isDrawing_ = false;
    python::ScriptLink link_;
};

} // namespace kivo::collision
