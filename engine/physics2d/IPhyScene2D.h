#pragma once

#include "engine/physics2d/IPhyObject2D.h"

#include <memory>
#include <variant>
#include <vector>

namespace kivo::physics2d {

// What a scene's last query found; the next one overwrites it.
struct ColResult2D {
    bool IsHit() const { return hit; }
    const Vector2 &GetHitPoint() const { return hitPoint; }
    const Vector2 &GetNormal() const { return normal; }
    float GetFraction() const { return fraction; }
    int GetObjectCount() const { return int(objects.size()); }
    IPhyObject2D *GetObject(size_t index) const { return index < objects.size() ? objects[index] : nullptr; }

    bool hit = false;
    float fraction = 1; // of the way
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
    Vector2 axis{1, 0}; // in the first body's frame
    float referenceAngle = 0;
    JointLimit limit;
    JointMotor motor;
};
struct JointDef {
    IPhyObject2D *a;
    IPhyObject2D *b;
    bool collide = false; // the two with each other
    Vector2 anchorA{};    // each from its body's origin
    Vector2 anchorB{};
    std::variant<DistanceJoint, RevoluteJoint, FrictionJoint, PrismaticJoint> kind;
};

// A joint holds while this lives and both objects stay in their scene, unless others contradict it: then it may end
// after a step, with a warning in the log.
class IPhyJoint2D {
public:
    virtual ~IPhyJoint2D() = default;
    // False when it was gone before. During a step it holds until the step's end.
    virtual bool Destroy() = 0;
};

// One world of bodies, which its owner steps. Main thread only.
class IPhyScene2D {
public:
    // May do anything, also release the objects and the scene.
    class IColCallback {
    public:
        // In place of the test of categories and masks.
        virtual bool ShouldCollide(IPhyObject2D &a, IPhyObject2D &b) = 0;
        virtual void OnBeginContact(IPhyObject2D &a, IPhyObject2D &b) = 0;
        // In each step in which they touch and one is awake; never for a sensor.
        virtual void OnContact(IPhyObject2D &a, IPhyObject2D &b) = 0;
        // Also outside a step, once whatever parted them is done.
        virtual void OnEndContact(IPhyObject2D &a, IPhyObject2D &b) = 0;

    protected:
        ~IColCallback() = default;
    };

    // The objects that are still in it end too. During a step, when that is over.
    virtual void Release() = 0;

    virtual bool SetGravity(const Vector2 &gravity) = 0;
    virtual Vector2 GetGravity() const = 0;
    // Both are refused, with a line in the log, during a step.
    virtual bool AddObject(IPhyObject2D *object) = 0;
    virtual bool RemoveObject(IPhyObject2D *object) = 0;
    virtual bool Contains(const IPhyObject2D &object) const = 0;

    // False for a time that the simulation could not bear, and during a step.
    virtual bool Step(float seconds) = 0;
    virtual bool IsStepping() const = 0;
    // Borrowed; null for none.
    virtual void SetContactFilterCallback(IColCallback *callback) = 0;
    virtual void SetContactListenerCallback(IColCallback *callback) = 0;

    // Null during a step, unless the objects are two of this scene's, and for numbers that cannot hold.
    virtual std::unique_ptr<IPhyJoint2D> CreateJoint(const JointDef &def) = 0;

    // Queries see the fixtures whose category has a bit of `filter`. Null for a point beyond the limits. None
    // allocates, once the result has had room for its objects.
    //
    // All that the ray crosses; the nearest is the hit.
    virtual IColResult2D *HitByRay(const Vector2 &from, const Vector2 &to, uint16_t filter) = 0;
    // Fills only the objects, and not all that lie behind the nearest.
    virtual IColResult2D *RayIntersect(const Vector2 &from, const Vector2 &to, uint16_t filter) = 0;
    // Moves the object's own shape, unturned, against fixtures whose mask has a bit of `group`. The normal has length 1
    // and points at the shape.
    virtual IColResult2D *SweepTest(IPhyObject2D &object, const Vector2 &from, const Vector2 &to, uint16_t filter,
                                    uint16_t group) = 0;

    // Outlines of shapes and joints at z = 0, into the render step that was queued last; in a frame that has none yet,
    // over the first scene that it draws, which may be a canvas.
    virtual void DrawDebug() = 0;

protected:
    ~IPhyScene2D() = default;
};

} // namespace kivo::physics2d
