#pragma once

#include "engine/physics2d/box/Shapes.h"
#include "engine/script/ScriptLink.h"

#include <box2d/b2_body.h>
#include <box2d/b2_fixture.h>
#include <optional>
#include <vector>

namespace kivo::physics2d {

class PhyScene2D;
class PhySys2D;

class PhyObject2D final : public IPhyObject2D, public std::enable_shared_from_this<PhyObject2D> {
public:
    PhyObject2D(PhySys2D &system, uint32_t id, ShapePtr shape);

    static PhyObject2D &Of(b2Fixture &fixture) {
        return *reinterpret_cast<PhyObject2D *>(fixture.GetUserData().pointer);
    }

    static PhyObject2D &Of(b2Body &body) { return *reinterpret_cast<PhyObject2D *>(body.GetUserData().pointer); }

    // Called by the scene.
    void AddToWorld(PhyScene2D &scene);
    void RemoveFromWorld();
    // Does what had to wait for the end of a step: applies settings to the simulated body, or deletes the object.
    void ApplyPendingChanges();
    // Returns how far the object moves in `seconds`, or 0 if that is less than its thickness.
    float GetTunnelingDistance(float seconds) const;
    // Whether a script moves the object, by its velocity or by its position, so that nothing can stop it.
    bool IsDriven() const {
        return body_->GetType() == b2_kinematicBody || (body_->GetType() == b2_staticBody && isPlaced_);
    }
    // Called before and after each part of a step, if the scene has joints. EndStep returns false if the joints have
    // thrown the object out of the world, or around for too long.
    void BeginStep();
    bool EndStep();
    // Whether the joints have not thrown the object around lately.
    bool IsStable() const { return trail_.stableSteps == kStableSteps; }
    // Moves the object to where it was last stable, and stops it. Call ReportEndedContacts afterwards.
    void RestoreStablePose();
    PhyScene2D *GetScene() const { return scene_; }
    b2Body *GetBody() const { return body_; }
    const b2Shape &GetShape() const { return *shape_; }
    bool IsReleased() const { return isReleased_; }

    void Release() override;
    uint32_t GetId() const override { return id_; }
    ShapeType GetShapeType() const override { return ShapeType(shape_->GetType()); }
    bool IsInScene() const override { return scene_; }
    python::ScriptLink &GetScriptLink() override { return link_; }

    void SetBodyType(BodyType type) override;
    BodyType GetBodyType() const override { return BodyType(bodyDef_.type); }
    bool SetPosition(const Vector2 &position) override;
    bool SetRotation(float angle) override;
    Vector2 GetPosition() const override;
    float GetRotation() const override { return body_ ? body_->GetTransform().q.GetAngle() : bodyDef_.angle; }
    void SetSleepingAllowed(bool allowed) override;
    bool IsSleepingAllowed() const override { return bodyDef_.allowSleep; }
    void SetFixedRotation(bool fixed) override;
    bool IsFixedRotation() const override { return bodyDef_.fixedRotation; }
    bool SetLinearDamping(float damping) override;
    float GetLinearDamping() const override { return bodyDef_.linearDamping; }
    bool SetAngularDamping(float damping) override;
    float GetAngularDamping() const override { return bodyDef_.angularDamping; }

    void SetCategory(uint16_t bits) override;
    uint16_t GetCategory() const override { return fixtureDef_.filter.categoryBits; }
    void SetCollideMask(uint16_t bits) override;
    uint16_t GetCollideMask() const override { return fixtureDef_.filter.maskBits; }
    bool SetDensity(float density) override;
    float GetDensity() const override { return density_; }
    bool SetRestitution(float restitution) override;
    float GetRestitution() const override { return fixtureDef_.restitution; }
    bool SetFriction(float friction) override;
    float GetFriction() const override { return fixtureDef_.friction; }
    void SetSensor(bool sensor) override;
    bool IsSensor() const override { return fixtureDef_.isSensor; }

    void SetActive(bool active) override;
    bool IsActive() const override { return body_ && isActive_; }
    void SetSleeping(bool sleeping) override;
    bool IsSleeping() const override { return body_ && !body_->IsAwake(); }
    float GetMass() const override { return body_ ? body_->GetMass() : 0; }
    bool SetLinearVelocity(const Vector2 &velocity) override;
    Vector2 GetLinearVelocity() const override;
    bool SetAngularVelocity(float velocity) override;
    float GetAngularVelocity() const override { return body_ ? body_->GetAngularVelocity() : 0; }
    bool ApplyLinearImpulse(const Vector2 &impulse, const Vector2 &point) override;
    bool ApplyForce(const Vector2 &force, const Vector2 &point) override;
    bool ApplyAngularImpulse(float impulse) override;
    bool ApplyTorque(float torque) override;

    bool AddCircleFixture(float radius, float density, const Vector2 &offset) override;
    bool AddBoxFixture(const Vector2 &halfSize, float density, const Vector2 &offset) override;
    bool AddPolygonFixture(std::span<const Vector2> points, float density) override;
    int GetFixtureCount() const override { return int(fixtures_.size()); }
    bool DestroyFixture(uint16_t index) override;

private:
    // Box2D gets no density, because its inertia of a small shape far from the origin could become negative due to
    // rounding, which ends the process. UpdateMass sets the mass instead.
    struct Fixture {
        b2Fixture *live;
        float density;
    };

    struct Pose {
        b2Vec2 position;
        float angle;
    };
    // The recent movement, while there are joints that might throw the object around.
    static constexpr int kStableSteps = 30; // parts of steps
    struct Trail {
        Pose before, home;                                 // at the start of the step, and when it was last stable
        b2Vec2 center;                                     // center of mass at the start of the step
        int stableSteps = kStableSteps, unstableSteps = 0; // in a row
    };

    // Changes that wait for the end of a step, unless a comparison of the simulated body with the settings shows them.
    struct PendingChanges {
        bool place = false, filter = false;
        // These two are set again after a change of type or position. Otherwise contacts may have changed them since.
        std::optional<Vector2> velocity;
        std::optional<float> spin;
    };

    bool IsStepping() const; // its scene is in the midst of a step
    bool CanRebuild() const; // it has a body, and the scene is not stepping
    void Place();
    // Wakes the object, and everything near it or joined to it: what rested on it may fall, and what is in its way has
    // to move.
    void WakeAround();
    void UpdateMass();
    void RecreateJoints();
    void UpdateFilter();
    void UpdateSurface();
    bool AddFixture(const b2Shape *shape, float density);
    // Whether the push changes the velocity, or its rate of change, by no more than `bound`.
    bool IsPushWithinLimit(const Vector2 &push, const Vector2 &point, float bound) const;
    bool IsPushWithinLimit(float turn, float bound) const;

    PhySys2D &system_;
    const uint32_t id_;
    const ShapePtr shape_;
    b2BodyDef bodyDef_;
    b2FixtureDef fixtureDef_;
    float density_ = 0;
    bool isReleased_ = false;
    bool isGone_ = false; // the release has been carried out
    python::ScriptLink link_;

    PhyScene2D *scene_ = nullptr;
    b2Body *body_ = nullptr;
    bool isActive_ = false; // as last set; the body follows after the step
    bool isPlaced_ = false; // others were near when its position was last set
    PendingChanges pendingChanges_;
    std::vector<Fixture> fixtures_;
    float joinedMass_ = 0; // mass for which the joints were created
    float inertia_ = 0;    // about the center of mass; 0 if it does not rotate
    float thickness_ = 0;  // of the thinnest fixture, from its center
    float reach_ = 0;      // farthest distance from the origin
    Trail trail_;
};

} // namespace kivo::physics2d
