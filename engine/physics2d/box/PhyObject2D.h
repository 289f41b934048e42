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

    // For its scene.
    void AddToWorld(PhyScene2D &scene);
    void RemoveFromWorld();
    // Does what had to wait for the end of a step: its settings reach the live body, or it ends.
    void Settle();
    // How far it would move in so many seconds; 0 when that is less than its thickness.
    float GetLeap(float seconds) const;
    // Whether it moves as the script tells it, by its velocity or by its position, and nobody holds it up.
    bool IsDriven() const {
        return body_->GetType() == b2_kinematicBody || (body_->GetType() == b2_staticBody && isPlaced_);
    }
    // These two in each part of a step, while the scene has joints. False when they have thrown it out of the world, or
    // about for long.
    void BeginStep();
    bool EndStep();
    // They have not thrown it about of late.
    bool IsCalm() const { return trail_.calmSteps == kCalm; }
    // To where it last was calm, at rest. The ends of its contacts are yet to be delivered.
    void BringBack();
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
    // The library is told no density: its sum of a small shape far from the origin cancels to an inertia below 0, and
    // it ends the process for that.
    struct Fixture {
        b2Fixture *live;
        float density;
    };

    struct Stand {
        b2Vec2 position;
        float angle;
    };
    // Of its way, while there are joints that might tear it about.
    static constexpr int kCalm = 30; // parts of steps
    struct Trail {
        Stand before, home;                   // when the step began, and when it last was calm
        b2Vec2 centre;                        // of mass, when the step began
        int calmSteps = kCalm, wildSteps = 0; // in a row
    };

    // What a step keeps waiting, where the live body does not tell by itself that it lags behind.
    struct Waiting {
        bool place = false, filter = false;
        std::optional<Vector2> velocity; // these two again with a new type or place, where nothing has hit it
        std::optional<float> spin;
    };

    bool IsStepping() const; // its scene is in the midst of a step
    bool CanRebuild() const; // it has a body, and the scene is not stepping
    void Place();
    // It and all that lies by it or is joined to it: whoever rested on it may fall, and whoever is in its way has to
    // give way.
    void WakeAround();
    void UpdateMass();
    void RenewJoints();
    void UpdateFilter();
    void UpdateSurface();
    bool AddFixture(const b2Shape *shape, float density);
    // Whether the change of motion, or of its rate, stays within the bound.
    bool Bears(const Vector2 &push, const Vector2 &point, float bound) const;
    bool Bears(float turn, float bound) const;

    PhySys2D &system_;
    const uint32_t id_;
    const ShapePtr shape_;
    b2BodyDef bodyDef_;
    b2FixtureDef fixtureDef_;
    float density_ = 0;
    bool isReleased_ = false;
    bool isGone_ = false; // released, and that is done
    python::ScriptLink link_;

    PhyScene2D *scene_ = nullptr;
    b2Body *body_ = nullptr;
    bool isActive_ = false; // as it was told; the body follows after the step
    bool isPlaced_ = false; // somebody was near when it was last moved by its position
    Waiting waiting_;
    std::vector<Fixture> fixtures_;
    float joinedMass_ = 0; // for which its joints were made
    float inertia_ = 0;    // round the centre of mass; 0: it does not turn
    float thickness_ = 0;  // of its thinnest fixture, from the middle
    float reach_ = 0;      // from its origin
    Trail trail_;
};

} // namespace kivo::physics2d
