#pragma once

#include "engine/math3d/Vector.h"

#include <cstdint>
#include <span>

namespace kivo::python {
class ScriptLink;
}

namespace kivo::physics2d {

using math3d::Vector2;

// Scripts know the numbers of both.
enum class ShapeType { Circle = 0, Polygon = 2 };
enum class BodyType { Static = 0, Kinematic = 1, Dynamic = 2 };

inline constexpr size_t kFewestPoints = 2; // of a polygon; two make a thin box
inline constexpr size_t kMostPoints = 8;

// One rigid body. It keeps its settings, and has a live body only while it is in a scene; what the simulation changes
// there is not kept when it leaves. Main thread only. Angles are radians, and all other units are the caller's own.
//
// An operation that answers false has refused a number that the simulation could not bear (box/Limits.h), and changed
// nothing. While its scene steps, its fixtures stay as they are; a new place, type or activity takes effect after the
// step, or its part.
class IPhyObject2D {
public:
    // It leaves its scene and ends; its id is free again.
    virtual void Release() = 0;
    virtual uint32_t GetId() const = 0;
    virtual ShapeType GetShapeType() const = 0;
    virtual bool IsInScene() const = 0;
    virtual python::ScriptLink &GetScriptLink() = 0;

    // --- Kept outside a scene too

    virtual void SetBodyType(BodyType type) = 0;
    virtual BodyType GetBodyType() const = 0;
    // Each of the two puts the body where both were set last.
    virtual bool SetPosition(const Vector2 &position) = 0;
    virtual bool SetRotation(float angle) = 0;
    virtual Vector2 GetPosition() const = 0;
    virtual float GetRotation() const = 0;
    virtual void SetSleepingAllowed(bool allowed) = 0;
    virtual bool IsSleepingAllowed() const = 0;
    virtual void SetFixedRotation(bool fixed) = 0;
    virtual bool IsFixedRotation() const = 0;
    virtual bool SetLinearDamping(float damping) = 0;
    virtual float GetLinearDamping() const = 0;
    virtual bool SetAngularDamping(float damping) = 0;
    virtual float GetAngularDamping() const = 0;

    // --- The same, and for all its fixtures

    // Two objects collide when each one's category has a bit of the other's mask.
    virtual void SetCategory(uint16_t bits) = 0;
    virtual uint16_t GetCategory() const = 0;
    virtual void SetCollideMask(uint16_t bits) = 0;
    virtual uint16_t GetCollideMask() const = 0;
    // A dynamic body without any has mass 1 and does not turn.
    virtual bool SetDensity(float density) = 0;
    virtual float GetDensity() const = 0;
    virtual bool SetRestitution(float restitution) = 0;
    virtual float GetRestitution() const = 0;
    virtual bool SetFriction(float friction) = 0;
    virtual float GetFriction() const = 0;
    // A sensor is told of contacts, and neither pushes nor is pushed.
    virtual void SetSensor(bool sensor) = 0;
    virtual bool IsSensor() const = 0;

    // --- Of the live body: outside a scene these do nothing, and answer 0 or false

    virtual void SetActive(bool active) = 0;
    virtual bool IsActive() const = 0;
    virtual void SetSleeping(bool sleeping) = 0;
    virtual bool IsSleeping() const = 0;
    virtual float GetMass() const = 0;
    virtual bool SetLinearVelocity(const Vector2 &velocity) = 0;
    virtual Vector2 GetLinearVelocity() const = 0;
    virtual bool SetAngularVelocity(float velocity) = 0;
    virtual float GetAngularVelocity() const = 0;
    // These wake a dynamic body. Points are the world's; forces and torques last for the next step.
    virtual bool ApplyLinearImpulse(const Vector2 &impulse, const Vector2 &point) = 0;
    virtual bool ApplyForce(const Vector2 &force, const Vector2 &point) = 0;
    virtual bool ApplyAngularImpulse(float impulse) = 0;
    virtual bool ApplyTorque(float torque) = 0;

    virtual bool AddCircleFixture(float radius, float density, const Vector2 &offset) = 0;
    virtual bool AddBoxFixture(const Vector2 &halfSize, float density, const Vector2 &offset) = 0;
    virtual bool AddPolygonFixture(std::span<const Vector2> points, float density) = 0;
    virtual int GetFixtureCount() const = 0;
    // The first is the object's own shape. False when there is none, and in the midst of a step.
    virtual bool DestroyFixture(uint16_t index) = 0;

protected:
    ~IPhyObject2D() = default;
};

} // namespace kivo::physics2d
