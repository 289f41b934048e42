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

// So that its reciprocal stays a sound number. 0 stays 0.
inline float LimitMass(float mass) { return mass > 0 ? std::max(mass, 1e-6f) : 0; }

class ColObject : public IColObject, public btRigidBody {
public:
    // Null for the bodies of ragdolls and vehicles.
    static ColObject *Of(const btCollisionObject &body) {
        const ColUserData *data = ColUserData::Of(body);
        if (!data || !data->IsObject()) return nullptr;
        return static_cast<ColObject *>(const_cast<btCollisionObject *>(&body));
    }
    static int GetLiveCount();

    explicit ColObject(std::unique_ptr<btConvexShape> shape);

    const ColUserData &GetUserData() const { return userData_; }
    // Null for a mesh.
    const btConvexShape *GetConvexShape() const { return convexShape_.get(); }
    // What only bodies of triangles have.
    virtual uint32_t GetTriangleColor(int) const { return 0; }
    virtual std::shared_ptr<ColMeshData> GetMeshData() const { return nullptr; }

    // Where it is shown, between two substeps.
    const btTransform &GetShownPose() const { return state_.pose; }
    bool IsCarriedBy(const world::ISpaceObject &model) const { return std::ranges::count(carriers_, &model); }

    void OnAddToScene(SceneCol &scene);
    // The scene's reference on the wrapper, for it to drop when it is in order again.
    [[nodiscard]] _object *OnRemoveFromScene();
    // If it is kinematic: its speed follows from how far it has been moved in so many seconds. It sets out anew from
    // where it was, for the others come along only step by step; one that has been put somewhere is there at once.
    void Travel(float seconds);
    void TravelOn(float share); // of that way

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

    // Outside a scene it is nobody's but its caller's, who may be the loader thread.
    void JoinStep() const;
    void Reshape(btCollisionShape &shape);

private:
    // Tells a way, on which a script moves it step by step, from a place where it has been put.
    class Journey {
    public:
        // With its velocity since the last substeps. False when it has been put here.
        bool GoesOn(const btVector3 &velocity, float seconds);

    private:
        btVector3 velocity_ = {0, 0, 0};
        float pause_ = 0;
    };

    bool MovesByItself() const { return mass_ > 0 && !isStaticOrKinematicObject(); }
    void Place(const btTransform &pose);
    void MeetAnew(auto change);
    void SetKind(float mass, int flags);
    void SetVelocities(const btVector3 &linear, const btVector3 &angular);
    void WakeAround();

    ColUserData userData_;
    BoneMotionState state_; // where scripts find it
    std::unique_ptr<btConvexShape> convexShape_;
    SceneCol *scene_ = nullptr;
    python::ScriptLink link_;
    std::atomic<int> references_ = 1;
    float mass_ = 0;                                // which Bullet knows only while it moves by itself
    bool hasOwnMask_ = false, hasOwnGroup_ = false; // for collisions: given while in the scene
    Journey way_, turn_;
    btTransform start_;
    float travelTime_ = 0;
    Matrix boneMatrix_ = math3d::kIdentity;
    std::vector<const world::ISpaceObject *> carriers_; // only compared: they may have gone since
};

} // namespace kivo::collision
