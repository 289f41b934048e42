#pragma once

#include "engine/collision/IColObject.h"
#include "engine/collision/PhysicsSpace.h"
#include "engine/collision/objects/BoneMotionState.h"
#include "engine/collision/objects/ColUserData.h"
#include "engine/script/ScriptLink.h"

#include <BulletDynamics/Dynamics/btRigidBody.h>

#include <algorithm>
#include <atomic>
#include <memory>
#include <vector>

class btConvexShape;

namespace kivo::collision {

class ColMeshData;
class SceneCol;

// Keeps the mass large enough for a finite reciprocal. 0 stays 0.
inline float LimitMass(float mass) { return mass > 0 ? std::max(mass, 1e-6f) : 0; }

// The bodies of scripts and models. Ragdolls and vehicles have others, see ColUserData.
class ColObject : public IColObject, public btRigidBody {
public:
    // Returns null for the bodies of ragdolls and vehicles.
    static ColObject *Of(const btCollisionObject &body) {
        const ColUserData *data = ColUserData::Of(body);
        if (!data || !data->IsObject()) return nullptr;
        return static_cast<ColObject *>(const_cast<btCollisionObject *>(&body));
    }
    static int GetLiveCount(); // number of objects that exist

    explicit ColObject(std::unique_ptr<btConvexShape> shape);

    const ColUserData &GetUserData() const { return userData_; }
    // Null for a mesh.
    const btConvexShape *GetConvexShape() const { return convexShape_.get(); }
    // Only for bodies made of triangles.
    virtual uint32_t GetTriangleColor(int) const { return 0; }
    virtual std::shared_ptr<ColMeshData> GetMeshData() const { return nullptr; }

    // The pose in which it is shown, which may be between two substeps.
    const btTransform &GetShownPose() const { return state_.pose; }
    // Whether SetCarriers was called with this model.
    bool IsCarriedBy(const world::ISpaceObject &model) const { return std::ranges::count(carriers_, &model); }

    void OnAddToScene(SceneCol &scene);
    // Returns the scene's reference to the script wrapper. The scene drops it when its own state is consistent again,
    // because that may run script code.
    [[nodiscard]] _object *OnRemoveFromScene();
    // For kinematic bodies, before the substeps. Computes the velocity from how far the body has been moved in
    // `seconds`. The body then starts again at its old position, and InterpolateMotion moves it step by step, so that
    // others come along. A body that was teleported is at its new position immediately.
    void BeginMotion(float seconds);
    void InterpolateMotion(float share); // share of that movement, from 0 to 1

    // --- IColObject

    int AddRef() final { return ++references_; }
    void Release() override;
    void SetPosition(const Vector3 &position) final;
    Vector3 GetPosition() const final;
    void SetRotation(const Matrix3 &rotation) final;
    Matrix3 GetRotation() const final;
    void ForceUpdate() final;
    void SetMask(uint16_t mask) final;
    uint16_t GetMask() const final { return userData_.mask; }
    void SetGroup(uint16_t group) final;
    uint16_t GetGroup() const final { return userData_.group; }
    void SetMass(float mass) final;
    float GetMass() const final { return mass_; }
    void SetFlags(int flags) final;
    int GetFlags() const final { return getCollisionFlags(); }
    void SetLinearVelocity(const Vector3 &velocity) final;
    Vector3 GetLinearVelocity() const final;
    void SetAngularVelocity(const Vector3 &velocity) final;
    Vector3 GetAngularVelocity() const final;
    void SetBoneMatrix(const Matrix &matrix) final;
    const Matrix &GetBoneMatrix() const final { return boneMatrix_; }
    void SetCarriers(std::span<const world::ISpaceObject *const> models) final;
    ISceneCol *GetSceneCol() const final;
    python::ScriptLink &GetScriptLink() final { return link_; }

protected:
    ColObject(ColKind kind, float friction);
    ~ColObject() override;

    // Waits for the physics step if the object is in a scene. Otherwise the object belongs to the calling thread, which
    // may be the loader thread.
    void WaitForStep() const;
    void Reshape(btCollisionShape &shape);

private:
    // Distinguishes between a body that a script moves step by step, and one that it teleports.
    class MotionTracker {
    public:
        // `velocity` is the average since the last substeps. Returns false if the body has been teleported.
        bool IsContinuous(const btVector3 &velocity, float seconds);

    private:
        btVector3 velocity_ = {0, 0, 0};
        float pause_ = 0;
    };

    bool MovesByItself() const { return mass_ > 0 && !isStaticOrKinematicObject(); }
    void Place(const btTransform &pose);
    void ChangeCollision(auto change);
    void SetMassAndFlags(float mass, int flags);
    void SetVelocities(const btVector3 &linear, const btVector3 &angular);
    void WakeAround();

    ColUserData userData_;
    BoneMotionState state_; // the pose that scripts get
    std::unique_ptr<btConvexShape> convexShape_;
    SceneCol *scene_ = nullptr;
    python::ScriptLink link_;
    std::atomic<int> references_ = 1;
    float mass_ = 0; // Bullet gets 0 while the body is static or kinematic
    // Whether the mask and the group were set while the object was in its scene. Only then they affect collisions.
    bool hasOwnMask_ = false, hasOwnGroup_ = false;
    MotionTracker linearTracker_, angularTracker_;
    btTransform start_;    // pose at the start of the movement, see BeginMotion
    float motionTime_ = 0; // its duration, in seconds
    Matrix boneMatrix_ = math3d::kIdentity;
    std::vector<const world::ISpaceObject *> carriers_; // only compared: may have been deleted
};

} // namespace kivo::collision
