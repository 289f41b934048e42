#pragma once

#include "engine/physics2d/IColSys2D.h"
#include "engine/script/Module.h"
#include "engine/script/WeakWrapper.h"
#include "engine/scriptmodules/MathValues.h"

#include <map>

// Shared by the files that define the three script types.
namespace kivo::physics2d {

// Owns its native object, which is only deleted earlier if its scene is.
struct PyPhyObject2D : python::Owner<IPhyObject2D> {
    [[noreturn]] void RaiseDestroyed(python::Use = python::Use::Method) const;

    std::optional<uint32_t> id; // set once it has had an object
};

// Owns its native scene, keeps references to the objects in it, and calls the four functions that scripts can set.
struct PyPhyScene2D final : python::WeakWrapper<IPhyScene2D>, IPhyScene2D::IColCallback {
    ~PyPhyScene2D() override { End(); }
    void End() override;
    void VisitScripts(python::Visitor &visit) override {
        visit(members), visit(collided), visit(filter), visit(first), visit(last);
    }
    // Raises an error if __init__ has not run.
    IPhyScene2D &GetScene() const;

    bool ShouldCollide(IPhyObject2D &a, IPhyObject2D &b) override;
    void OnBeginContact(IPhyObject2D &a, IPhyObject2D &b) override;
    void OnContact(IPhyObject2D &a, IPhyObject2D &b) override;
    void OnEndContact(IPhyObject2D &a, IPhyObject2D &b) override;

    std::map<uint32_t, python::Ref> members; // by id
    python::Ref collided, filter, first, last;
};
// The four methods that create joints.
std::span<const python::MethodOf<PyPhyScene2D>> JointMethods();

// Raises a ValueError if the engine has rejected a value.
void Require(bool isAccepted);

bool AddObjectType(PyObject *module);
bool AddJointType(PyObject *module);
bool AddSceneType(PyObject *module);

} // namespace kivo::physics2d

template <>
struct kivo::python::Value<kivo::physics2d::PyPhyObject2D> : InstanceValue<physics2d::PyPhyObject2D> {};
