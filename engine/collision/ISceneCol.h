#pragma once

#include "engine/collision/IColResult.h"

namespace kivo::python {
class ScriptLink;
class Visitor;
} // namespace kivo::python

namespace kivo::collision {

// The collision objects and the physics of one 3D scene. Main thread only. While the physics thread is simulating,
// adding objects, removing objects, and queries fail with an error, pushes are queued as usual, and other calls wait
// for the step.
class ISceneCol {
public:
    // How the bits of a value are compared with those of a filter. Include: at least one in common. Exclude: none in
    // common. Equal and Inequal compare all bits. Scripts use the same numbers.
    enum class FilterType : int { Include = 0, Exclude = 1, Inequal = 2, Equal = 3 };

    // A query finds an object if its mask and its group both pass the filter. In meshes, the color of the triangle must
    // pass as well.
    struct Filter {
        uint16_t mask = 0, group = 0;
        uint32_t color = 0;
        FilterType type = FilterType::Exclude;
    };

    virtual void Release() = 0;
    virtual python::ScriptLink &GetScriptLink() = 0;
    // Shows the script wrappers of the scene's objects to the garbage collector. For the owner of the scene.
    virtual void VisitScripts(python::Visitor &visit) const = 0;
    // Simulates at most 8 substeps of 1/60 s. Between two substeps, moving objects are shown extrapolated. If there is
    // a physics thread, it does this in its next step.
    virtual void Update(float seconds) = 0;
    // From now on, the physics thread steps this scene only after a call of Update, so that the scene can be paused.
    virtual void WaitForUpdates() = 0;
    virtual void SetGravity(const math3d::Vector3 &gravity) = 0;
    virtual math3d::Vector3 GetGravity() const = 0;

    // --- Objects. The scene keeps a reference to each. Removing an object may run script code

    // Returns false if the object has no shape, or is already in a scene.
    virtual bool AddColObject(IColObject *object) = 0;
    // Returns false if the object is not in this scene.
    virtual bool RemoveColObject(IColObject *object) = 0;
    // Moves all objects together with the scene. Sleeping bodies stay asleep, and moving ones keep their velocity.
    virtual void MoveWithScene(const math3d::Vector3 &offset) = 0;
    virtual void RemoveAllColObjects() = 0;
    virtual unsigned GetColObjectCount() const = 0;
    virtual IColObject *GetColObject(unsigned index) const = 0;
    // Includes the bodies of ragdolls and vehicles.
    virtual int GetRigidBodyCount() const = 0;

    // Adds the meshes of a resource file. Returns false if the file is damaged, but keeps the meshes before the damage.
    // If a file is loaded again, its meshes share their triangles.
    virtual bool Load(const char *path, const math3d::Vector3 &offset) = 0;
    // Writes the scene's meshes to a file on disk, which is not a resource path. Without objects, the file is not
    // touched.
    virtual bool Save(const char *path, bool append) = 0;

    // --- Queries. `object` need not be in the scene, and never finds itself

    virtual IColResult *HitByRay(const math3d::Vector3 &start, const math3d::Vector3 &end, const Filter &filter) = 0;
    // The object moves without rotation. Both sweeps return null if it is a mesh.
    virtual IColResult *SweepTest(const IColObject &object, const math3d::Vector3 &start, const math3d::Vector3 &end,
                                  const Filter &filter) = 0;
    // Returns one entry per hit, the nearest first. Triangles are filtered by the color filter of the last HitByRay or
    // SweepTest, not by `filter`.
    virtual IColResult *SweepIntersect(const IColObject &object, const math3d::Vector3 &start,
                                       const math3d::Vector3 &end, const Filter &filter) = 0;
    // Finds what the object touches at its current position, or misses by less than the margin. Colors are ignored.
    virtual IColResult *StaticTest(const IColObject &object, const Filter &filter) = 0;

    // --- Pushes, applied at the start of the next step. Every body in range gets the full impulse

    virtual void ApplyImpulse(const math3d::Vector3 &center, const math3d::Vector3 &half,
                              const math3d::Vector3 &impulse) = 0;
    // Pushes bodies away from the center, but never downwards.
    virtual void Explode(const math3d::Vector3 &center, float radius, float impulse) = 0;

    // --- Debug drawing: outlines of the shapes within a sphere, which can only be set while drawing is on

    virtual void SetDrawing(bool isDrawing) = 0;
    virtual bool IsDrawing() const = 0;
    virtual void SetDrawingCenter(const math3d::Vector3 &center) = 0;
    virtual void SetDrawingRadius(float radius) = 0;
    virtual void GetDrawingRange(math3d::Vector3 &center, float &radius) const = 0;
    // Draws into the current render step.
    virtual void DrawDebug() = 0;

protected:
    ~ISceneCol() = default;
};

} // namespace kivo::collision
