// collision.col_object

#include "engine/collision/ColSystem.h"
#include "engine/collision/IColMesh.h"
#include "engine/collision/script/ScriptTypes.h"
#include "engine/common/log/LogPrint.h"
#include "engine/common/memory/Held.h"
#include "engine/world/script/PyModel.h"

namespace kivo::collision {

using namespace python;
using math3d::Matrix;
using math3d::Vector3;

namespace {

// Scripts pass one of these as obj_type, by the names in kShapeKinds. Any other value matches no
// case in CreateShape and ends at its last Raise.
enum class ShapeKind : int { Sphere, Box, Capsule, Cylinder, Mesh };

constexpr Constant kShapeKinds[] = {{"SPHERE", ShapeKind::Sphere},
                                    {"BOX", ShapeKind::Box},
                                    {"CAPSULE", ShapeKind::Capsule},
                                    {"CYLINDER", ShapeKind::Cylinder},
                                    {"MESH", ShapeKind::Mesh}};

// --- Creation

IColObject *CreateShape(ShapeKind kind, const Vector3 &size) {
    // Checks all three components, even those that the shape ignores. A sphere of size (2, 0, 0)
    // gets the radius 2, but a y or z beyond the limits is still refused.
    RequireWithinLimits(size);
    IColSystem &system = GetColSystem();
    switch (kind) {
    case ShapeKind::Sphere:
        return system.CreateSphere(size.x);
    case ShapeKind::Box:
        return system.CreateBox(size);
    case ShapeKind::Capsule:
        // Capsule and cylinder take their arguments in opposite order. A size of (1, 3, 0) becomes
        // CreateCapsule(1, 3), with the radius first, but CreateCylinder(3, 1), with half the
        // height first.
        return system.CreateCapsule(size.x, size.y);
    case ShapeKind::Cylinder:
        return system.CreateCylinder(size.y, size.x);
    case ShapeKind::Mesh:
        // Reached when a script asks for MESH but passes a vector, because Create looks for a
        // vector before it looks for a model.
        Raise(PyExc_TypeError, "If you want to create collision mesh, use world.model for second parameter!");
    }
    Raise(PyExc_TypeError, "Invalid object type is used!");
}

// Applies the scale of the model's node, but not its position and rotation.
IColObject *CreateMesh(const world::IModel &model) {
    // Both failures here log the name of the resource and return null. Construct turns that null
    // into the script error, which cannot name the model.
    if (!model.GetCollisionMesh()) {
        common::LogError("model doesn't has collider buffer %s", model.GetResName().c_str());
        return nullptr;
    }
    // The holder releases the mesh if the model turns out to have no vertices.
    common::Held<IColMesh> mesh(GetColSystem().CreateColMesh());
    mesh->AddModel(model);
    if (mesh->GetVertexCount() == 0) {
        common::LogError("invalid collider buffer %s", model.GetResName().c_str());
        return nullptr;
    }
    mesh->Finalize();
    // Gives up the holder's reference without releasing it, so that the mesh outlives this
    // function. Construct passes that reference on to the wrapper.
    return mesh.release()->GetColObject();
}

// A vector is tried first, whatever the kind. A model counts only together with MESH, so SPHERE
// with a model raises the same error as a source of the wrong type.
IColObject *Create(ShapeKind kind, PyObject *source) {
    if (const Vector3 *size = As<Vector3>(source)) return CreateShape(kind, *size);
    const world::PyModel *model = kind == ShapeKind::Mesh ? As<world::PyModel>(source) : nullptr;
    if (!model) Raise(PyExc_TypeError, "math3d.vector or render.model is needed for second parameter!");
    // A model wrapper can exist without a model behind it, and this must be known before the
    // reference is formed below.
    if (!model->Get()) Raise(PyExc_TypeError, "Invalid model is used!");
    return CreateMesh(*model->Get());
}

// RequireFresh comes first, so that a second __init__ fails before it creates anything. Between
// Create and Own no holder has the new object, so a step that can raise must not be put between
// them, or the object would leak. A mask or group that the script leaves out is 0.
void Construct(PyColObject &self, ShapeKind kind, PyObject *source, Opt<uint16_t> mask, Opt<uint16_t> group) {
    self.RequireFresh();
    IColObject *object = Create(kind, source);
    if (!object)
        Raise(PyExc_RuntimeError,
              "Unable to create collision object from render.model, please check model collision data!");
    object->SetMask(mask);
    object->SetGroup(group);
    self.Own(*object);
}

// --- Attributes

void SetPosition(IColObject &self, const Vector3 &position) {
    RequireWithinLimits(position);
    self.SetPosition(position);
}

// Only the axes of the result are filled from the object. Its position is not part of this matrix,
// and has its own attribute.
Matrix GetRotation(const IColObject &self) {
    Matrix matrix;
    matrix.SetAxes(self.GetRotation());
    return matrix;
}

// Takes only the axes of the matrix. Its translation is neither checked nor used, so a script may
// pass a complete placement here without moving the object.
void SetRotation(IColObject &self, const Matrix &matrix) {
    RequireWithinLimits(matrix.GetAxes());
    self.SetRotation(matrix.GetAxes());
}

// Here the translation matters too, so the check covers the whole matrix and not just the axes.
void SetBoneMatrix(IColObject &self, const Matrix &matrix) {
    RequireWithinLimits(matrix);
    self.SetBoneMatrix(matrix);
}

// One body for both velocities. The setter is a template argument, so that each property gets a
// function of its own with the same check in front.
template <auto set>
void SetVelocity(IColObject &self, const Vector3 &velocity) {
    RequireWithinLimits(velocity);
    (self.*set)(velocity);
}

// Reads the raw Python object, so the type check and its error message are its own. Only the
// lowest 16 bits are kept: 0x12345 is stored as 0x2345, and -1 as 0xFFFF, which sets every bit.
template <auto set>
void SetBits(Self<PyColObject> self, PyObject *value) {
    if (!PyInt_Check(value)) Raise(PyExc_TypeError, "an int is required!");
    ((*self).*set)(uint16_t(PyInt_AS_LONG(value)));
}

// The limits alone let negative numbers through, so the sign is checked separately. Zero is valid,
// and makes an object that does not move by itself.
void SetMass(IColObject &self, Loose<float> mass) {
    RequireWithinLimits(mass.value);
    if (mass.value < 0) Raise(PyExc_TypeError, "invalid mass value!");
    self.SetMass(mass.value);
}

constexpr Methods<PyColObject> kMethods = {
    Method<&IColObject::ForceUpdate>("force_update",
                                     "force_update()\n"
                                     "Has no effect. Rays and tests find the object wherever you put it."),
};

constexpr char kNoVector[] = "math3d.vector required!", kNoMatrix[] = "math3d.matrix required!";

constexpr Attributes<PyColObject> kAttributes = {
    Property<&IColObject::GetPosition, SetPosition>("position", kNoVector, "math3d.vector: The position in the world."),
    Property<GetRotation, SetRotation>("rotation_matrix", kNoMatrix, "math3d.matrix: The rotation in the world."),
    Property<&IColObject::GetBoneMatrix, SetBoneMatrix>(
        "bone_matrix", kNoMatrix, "math3d.matrix: The placement on the bone that model.bind_col_obj has bound it to."),
    Property<&IColObject::GetMask, SetBits<&IColObject::SetMask>>(
        "mask", nullptr,
        "int: 16 bits for the kind of object, by which rays and tests choose. Set after add_object, mask and group "
        "also decide what it collides with."),
    Property<&IColObject::GetGroup, SetBits<&IColObject::SetGroup>>(
        "group", nullptr, "int: 16 bits for the group of objects, by which rays and tests choose."),
    Property<&IColObject::GetMass, SetMass>("mass", nullptr,
                                            "float: The mass. An object with a mass of 0 does not move by itself."),
    Property<&IColObject::GetFlags, &IColObject::SetFlags, Loose<int>>(
        "flag", nullptr,
        "int: STATIC_OBJECT for one that never moves, KINEMATIC_OBJECT for one that only your script moves, or 0 for "
        "one that the physics moves."),
    Property<&IColObject::GetLinearVelocity, SetVelocity<&IColObject::SetLinearVelocity>>(
        "linear_velocity", kNoVector,
        "math3d.vector: The speed in units per second. Objects that never move have none."),
    Property<&IColObject::GetAngularVelocity, SetVelocity<&IColObject::SetAngularVelocity>>(
        "angular_velocity", kNoVector,
        "math3d.vector: The axis of rotation, whose length is the speed in radians per second."),
};

} // namespace

// Stops at the first failure and returns false, which CreateScriptModule logs. The shape constants
// go into the module itself, so scripts write collision.SPHERE and not col_object.SPHERE.
bool AddColObjectType(PyObject *module) {
    return AddConstants(module, kShapeKinds) &&
           AddType<PyColObject>(
               module,
               {.name = "collision.col_object",
                .doc = "collision.col_object: a collidable object\n"
                       "__init__(obj_type, size/world.model, mask = 0, group = 0)\n"
                       "SPHERE: size.x is the radius. BOX: size is half the size. CAPSULE: size.x is the radius, and "
                       "size.y the distance between the centers of the ends. CYLINDER: size.x is the radius, and "
                       "size.y half the height. MESH: the collision shape of a model, with its scale but without its "
                       "position and rotation. mask is the kind of the object, and group its group, with 16 bits each.",
                .methods = kMethods,
                .attributes = kAttributes,
                .init = Init<Construct>,
                .text = "col_object",
                .hasWeakReferences = true});
}

} // namespace kivo::collision
