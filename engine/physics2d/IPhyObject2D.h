#pragma once

#include "engine/math3d/Vector.h"

#include <cstdint>
#include <span>

namespace kivo::python {
class ScriptLink;
}

namespace kivo::physics2d {

using math3d::Vector2;

// Scripts use the same numbers for both.
enum class ShapeType { Circle = 0, Polygon = 2 };
enum class BodyType { Static = 0, Kinematic = 1, Dynamic = 2 };

inline constexpr size_t kMinPoints = 2; // of a polygon; two make a thin box
inline constexpr size_t kMaxPoints = 8;

// A rigid body. The object keeps its settings, and has a simulated body only while it is in a scene. What the
// simulation changes is lost when the object leaves the scene. Main thread only. Angles are in radians; the caller
// chooses all other units.
//
// Functions that return false have rejected a number that the simulation could not handle (see box/Limits.h), and
// changed nothing. During a step of the scene, fixtures cannot be added or removed. A new position, type, or activity
// then takes effect after the step, or after its current part.
class IPhyObject2D {
public:
    // Removes the object from its scene and deletes it. Its id can be used again.
    virtual void Release() = 0;
    virtual uint32_t GetId() const = 0;
    virtual ShapeType GetShapeType() const = 0;
    virtual bool IsInScene() const = 0;
    virtual python::ScriptLink &GetScriptLink() = 0;

    // --- Settings, which are also kept outside a scene

    virtual void SetBodyType(BodyType type) = 0;
    virtual BodyType GetBodyType() const = 0;
    // Each of these two moves the body to the position and rotation that were last set, wherever the simulation has
    // moved it.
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

    // --- Settings that also apply to all fixtures

    // Two objects collide if the category of each has a bit in common with the mask of the other.
    virtual void SetCategory(uint16_t bits) = 0;
    virtual uint16_t GetCategory() const = 0;
    virtual void SetCollideMask(uint16_t bits) = 0;
    virtual uint16_t GetCollideMask() const = 0;
    // With density 0, a dynamic body has mass 1 and does not rotate.
    virtual bool SetDensity(float density) = 0;
    virtual float GetDensity() const = 0;
    virtual bool SetRestitution(float restitution) = 0;
    virtual float GetRestitution() const = 0;
    virtual bool SetFriction(float friction) = 0;
    virtual float GetFriction() const = 0;
    // A sensor reports contacts, but neither pushes nor is pushed.
    virtual void SetSensor(bool sensor) = 0;
    virtual bool IsSensor() const = 0;

    // --- State of the simulated body. Outside a scene, setters do nothing, and getters return 0 or false

    virtual void SetActive(bool active) = 0;
    virtual bool IsActive() const = 0;
    virtual void SetSleeping(bool sleeping) = 0;
    virtual bool IsSleeping() const = 0;
    virtual float GetMass() const = 0;
    virtual bool SetLinearVelocity(const Vector2 &velocity) = 0;
    virtual Vector2 GetLinearVelocity() const = 0;
    virtual bool SetAngularVelocity(float velocity) = 0;
    virtual float GetAngularVelocity() const = 0;
    // These wake a dynamic body. Points are in world space. Forces and torques only act in the next step.
    virtual bool ApplyLinearImpulse(const Vector2 &impulse, const Vector2 &point) = 0;
    virtual bool ApplyForce(const Vector2 &force, const Vector2 &point) = 0;
    virtual bool ApplyAngularImpulse(float impulse) = 0;
    virtual bool ApplyTorque(float torque) = 0;

    virtual bool AddCircleFixture(float radius, float density, const Vector2 &offset) = 0;
    virtual bool AddBoxFixture(const Vector2 &halfSize, float density, const Vector2 &offset) = 0;
    virtual bool AddPolygonFixture(std::span<const Vector2> points, float density) = 0;
    virtual int GetFixtureCount() const = 0;
    // Index 0 is the object's own shape. Returns false if there is no such fixture, and during a step.
    virtual bool DestroyFixture(uint16_t index) = 0;

protected:
    ~IPhyObject2D() = default;
};

} // namespace kivo::physics2d
