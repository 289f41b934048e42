#pragma once

#include "engine/collision/IVehicle.h"
#include "engine/collision/objects/BoneMotionState.h"
#include "engine/collision/objects/ColUserData.h"
#include "engine/collision/scene/ModelPhysicsActor.h"
#include "engine/world/space/Transform.h"

#include <BulletCollision/CollisionShapes/btCompoundShape.h>
#include <BulletDynamics/Dynamics/btRigidBody.h>

#include <deque>
#include <optional>

class btConvexShape;
struct btWheelInfo;

namespace kivo::collision {

class RaycastVehicle;

class BulletVehicle final : public ModelPhysicsActor<IVehicle> {
public:
    // Logs an error and returns null if there is no shape, or if a number cannot be simulated.
    static BulletVehicle *Create(world::IModel &model, const utils::XmlDoc &element);

    // Called by the scene after each step, on the main thread.
    void PostStepUpdate();

    void SyncToModel() override;
    void SetCoordinate(const Vector3 &up) override;
    bool AddWheel(world::ISpaceObject *object, const Vector3 &connectionPoint, const Wheel &wheel) override;
    bool AddWheelAtBone(world::ISpaceObject *object, const char *boneName, const Wheel &wheel) override;
    int GetNumWheels() const override { return int(wheelNodes_.size()); }
    void ApplyEngineForce(float force, int wheel) override;
    void SetBrake(float brake, int wheel) override;
    void SetSteeringValue(float degrees, int wheel) override;
    float GetSteeringValue(int wheel) const override;
    void SetPitchControl(float pitch) override;
    void ResetSuspension() override;
    float GetCurrentSpeedKmHour() const override;
    Vector3 GetForwardVector() const override;
    std::weak_ptr<IVehicle> GetWeakLink() override { return link_; }

private:
    // The node of a wheel's object. Becomes null when the object leaves it.
    class WheelNode final : private world::ISpaceNode::IListener {
    public:
        explicit WheelNode(world::ISpaceNode *node) : node_(node) {
            if (node_) node_->AddListener(this);
        }
        WheelNode(const WheelNode &) = delete;
        ~WheelNode() { Unlink(); }
        world::ISpaceNode *Get() const { return node_; }

    private:
        void OnDetachObject(world::ISpaceNode &, world::ISpaceObject &) override { Unlink(); }
        void OnNodeRelease(world::ISpaceNode &) override { Unlink(); }
        void Unlink() {
            if (node_) std::exchange(node_, nullptr)->RemoveListener(this);
        }

        world::ISpaceNode *node_;
    };

    explicit BulletVehicle(world::IModel &model);
    ~BulletVehicle() override;

    void OnBind() override;
    void OnUnbind() override;
    void Activate() override;
    void Deactivate() override;
    void MoveWithScene(const Vector3 &offset) override;

    bool IsAtShownPose(const world::ISpaceNode &node) const;
    // Both wait for a running step, and return null if there is no scene. WaitForWheel also logs an error and returns
    // null for an invalid index.
    RaycastVehicle *WaitForVehicle() const;
    btWheelInfo *WaitForWheel(int wheel, const char *operation) const;

    std::vector<std::unique_ptr<btConvexShape>> shapes_;
    btCompoundShape shape_;
    BoneMotionState state_;
    btRigidBody chassis_{0, &state_, &shape_};
    ColUserData userData_;
    std::optional<world::Transform> shownAt_; // where it last put the model
    std::unique_ptr<RaycastVehicle> vehicle_; // null without a scene
    std::deque<WheelNode> wheelNodes_;
    std::shared_ptr<IVehicle> link_{this, [](IVehicle *) {}};
};

} // namespace kivo::collision
