#pragma once

#include "engine/collision/IColResult.h"

namespace kivo::python {
class ScriptLink;
class Visitor;
} // namespace kivo::python

namespace kivo::collision {

// The collision objects and the physics of one 3D scene. Main thread only. While the physics thread is in its step,
// adding, removing and queries are refused with an error, pushes are queued as ever, and all else waits for the step.
class ISceneCol {
public:
    // When a value takes part, by its bits. Scripts know the numbers.
    enum class FilterType : int { Include = 0, Exclude = 1, Inequal = 2, Equal = 3 };

    // An object takes part when its mask and its group both pass, a mesh's triangle when its colour does too.
    struct Filter {
        uint16_t mask = 0, group = 0;
        uint32_t color = 0;
        FilterType type = FilterType::Exclude;
    };

    virtual void Release() = 0;
    virtual python::ScriptLink &GetScriptLink() = 0;
    // The wrappers of its objects, for whoever owns it.
    virtual void VisitScripts(python::Visitor &visit) const = 0;
    // At most 8 substeps of 1/60 s; in between, what moves is shown a little further on. The physics thread does it
    // with its next step.
    virtual void Update(float seconds) = 0;
    // From now on the physics thread leaves it alone until it is updated, as a scene that may rest.
    virtual void WaitForUpdates() = 0;
    virtual void SetGravity(const math3d::Vector3 &gravity) = 0;
    virtual math3d::Vector3 GetGravity() const = 0;

    // --- Objects; the scene holds a reference on each. Removing one may run script code

    // False for one without a shape, and for one that is in a scene already.
    virtual bool AddColObject(IColObject *object) = 0;
    // False for one that is not in this scene.
    virtual bool RemoveColObject(IColObject *object) = 0;
    // With the scene, all at once: what rests goes on resting, and what falls goes on falling.
    virtual void MoveWithScene(const math3d::Vector3 &offset) = 0;
    virtual void RemoveAllColObjects() = 0;
    virtual unsigned GetColObjectCount() const = 0;
    virtual IColObject *GetColObject(unsigned index) const = 0;
    // With the bodies of ragdolls and vehicles.
    virtual int GetRigidBodyCount() const = 0;

    // Adds the meshes of a resource file; those before a fault stay. Loads of one path share their triangles.
    virtual bool Load(const char *path, const math3d::Vector3 &offset) = 0;
    // Writes its meshes to a file of the machine. A scene without objects touches no file.
    virtual bool Save(const char *path, bool append) = 0;

    // --- Queries. The object need not be in the scene, and never finds itself

    virtual IColResult *HitByRay(const math3d::Vector3 &start, const math3d::Vector3 &end, const Filter &filter) = 0;
    // The object moves unturned. Both give null for a mesh.
    virtual IColResult *SweepTest(const IColObject &object, const math3d::Vector3 &start, const math3d::Vector3 &end,
                                  const Filter &filter) = 0;
    // An entry for each hit, the nearest first. Triangles pass by the filter of the last ray or sweep test.
    virtual IColResult *SweepIntersect(const IColObject &object, const math3d::Vector3 &start,
                                       const math3d::Vector3 &end, const Filter &filter) = 0;
    // What it touches where it stands, or misses by less than the margins. Colours do not count.
    virtual IColResult *StaticTest(const IColObject &object, const Filter &filter) = 0;

    // --- Pushes, at the start of the next step. Every body within reach gets the whole impulse

    virtual void ApplyImpulse(const math3d::Vector3 &center, const math3d::Vector3 &half,
                              const math3d::Vector3 &impulse) = 0;
    // Away from the centre, and never down.
    virtual void Explode(const math3d::Vector3 &center, float radius, float impulse) = 0;

    // --- Outlines of the shapes within a sphere, which is only there while drawing is on

    virtual void SetDrawing(bool isDrawing) = 0;
    virtual bool IsDrawing() const = 0;
    virtual void SetDrawingCenter(const math3d::Vector3 &center) = 0;
    virtual void SetDrawingRadius(float radius) = 0;
    virtual void GetDrawingRange(math3d::Vector3 &center, float &radius) const = 0;
    // Into the current render step.
    virtual void DrawDebug() = 0;

protected:
    ~ISceneCol() = default;
};

} // namespace kivo::collision
