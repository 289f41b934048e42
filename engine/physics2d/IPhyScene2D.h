#pragma once

#include "engine/physics2d/IPhyObject2D.h"

#include <memory>
#include <variant>
#include <vector>

namespace kivo::physics2d {

// The result of a scene's last query. The next one overwrites it.
struct ColResult2D {
    bool IsHit() const { return hit; }
    const Vector2 &GetHitPoint() const { return hitPoint; }
    const Vector2 &GetNormal() const { return normal; }
    float GetFraction() const { return fraction; }
    int GetObjectCount() const { return int(objects.size()); }
    IPhyObject2D *GetObject(size_t index) const { return index < objects.size() ? objects[index] : nullptr; }

    bool hit = false;
    float fraction = 1; // of the way from start to end
    Vector2 hitPoint{};
    Vector2 normal{};
    std::vector<IPhyObject2D *> objects; // one for each fixture, the nearest last
};
using IColResult2D = const ColResult2D;

struct JointLimit {
    bool isOn = false;
    float lower = 0;
    float upper = 0;
};
struct JointMotor {
    bool isOn = false;
    float speed = 0;
    float strength = 0; // the largest torque or force
};
struct DistanceJoint {
    float length = 1;
    float frequency = 0; // hertz; 0 is a rigid rod
    float dampingRatio = 0;
};
struct RevoluteJoint {
    float referenceAngle = 0;
    JointLimit limit;
    JointMotor motor;
};
struct FrictionJoint {
    float maxForce = 0;
    float maxTorque = 0;
};
struct PrismaticJoint {
    Vector2 axis{1, 0}; // in the first body's space
    float referenceAngle = 0;
    JointLimit limit;
    JointMotor motor;
};
struct JointDef {
    IPhyObject2D *a;
    IPhyObject2D *b;
    bool collide = false; // whether the two objects collide with each other
    Vector2 anchorA{};    // both relative to the origin of their body
    Vector2 anchorB{};
    std::variant<DistanceJoint, RevoluteJoint, FrictionJoint, PrismaticJoint> kind;
};

// A joint between two objects. It works until this is deleted, or one of the objects leaves the scene. If joints
// contradict each other, the scene may also end one of them after a step, and log a warning.
class IPhyJoint2D {
public:
    virtual ~IPhyJoint2D() = default;
    // Returns false if the joint does not exist anymore. During a step, it works until the end of the step.
    virtual bool Destroy() = 0;
};

// A world of bodies. Its owner must call Step. Main thread only.
class IPhyScene2D {
public:
    // The callbacks may do anything, even release the objects and the scene.
    class IColCallback {
    public:
        // Replaces the test of categories and masks.
        virtual bool ShouldCollide(IPhyObject2D &a, IPhyObject2D &b) = 0;
        virtual void OnBeginContact(IPhyObject2D &a, IPhyObject2D &b) = 0;
        // Called in each step in which the objects touch and at least one of them is awake. Never called for sensors.
        virtual void OnContact(IPhyObject2D &a, IPhyObject2D &b) = 0;
        // Also called outside a step, after the function that has separated the objects is done.
        virtual void OnEndContact(IPhyObject2D &a, IPhyObject2D &b) = 0;

    protected:
        ~IColCallback() = default;
    };

    // Also releases the objects that are still in the scene. During a step, this waits for the end of the step.
    virtual void Release() = 0;

    virtual bool SetGravity(const Vector2 &gravity) = 0;
    virtual Vector2 GetGravity() const = 0;
    // During a step, both log an error and return false.
    virtual bool AddObject(IPhyObject2D *object) = 0;
    virtual bool RemoveObject(IPhyObject2D *object) = 0;
    virtual bool Contains(const IPhyObject2D &object) const = 0;

    // Returns false if the time is out of range, and during another step.
    virtual bool Step(float seconds) = 0;
    virtual bool IsStepping() const = 0;
    // The caller keeps ownership of the callback. Null removes it.
    virtual void SetContactFilterCallback(IColCallback *callback) = 0;
    virtual void SetContactListenerCallback(IColCallback *callback) = 0;

    // Returns null during a step, if the objects are not two different objects of this scene, and if a number is
    // invalid.
    virtual std::unique_ptr<IPhyJoint2D> CreateJoint(const JointDef &def) = 0;

    // Queries find fixtures whose category has a bit in common with `filter`. They return null if a point is out of
    // range. They only allocate memory if the result needs room for more objects than before.
    //
    // Finds everything that the ray crosses. The nearest is the hit.
    virtual IColResult2D *HitByRay(const Vector2 &from, const Vector2 &to, uint16_t filter) = 0;
    // Only fills in the objects, and may leave out some that are behind the nearest.
    virtual IColResult2D *RayIntersect(const Vector2 &from, const Vector2 &to, uint16_t filter) = 0;
    // Moves the object's own shape without rotation, against fixtures whose mask has a bit in common with `group`. The
    // normal is a unit vector that points towards the shape.
    virtual IColResult2D *SweepTest(IPhyObject2D &object, const Vector2 &from, const Vector2 &to, uint16_t filter,
                                    uint16_t group) = 0;

    // Draws the outlines of shapes and joints at z = 0, into the render step that was queued last. If the frame has
    // none yet, they are drawn over its first scene, which may be a canvas.
    virtual void DrawDebug() = 0;

protected:
    ~IPhyScene2D() = default;
};

} // namespace kivo::physics2d
