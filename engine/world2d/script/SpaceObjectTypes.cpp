// world2d.spaceobject, and the two types without a texture: world2d.spacelines and world2d.rectangle.
#include "engine/scriptmodules/MathValues.h"
#include "engine/world2d/objects/Rectangle2D.h"
#include "engine/world2d/objects/SpaceLines2D.h"
#include "engine/world2d/script/PySpaceObject2D.h"

namespace kivo::world2d {

using namespace python;
using math3d::Matrix;
using math3d::Vector2;

namespace {

using Object = SpaceObject2D;

// For functions that need the object's node. Raises an error if it is not in a canvas.
Object &InCanvas(Object &object, const char *error) {
    // The text goes through "%s", so a percent sign in it is not read as a format. As Raise does
    // not return, callers can chain their call directly onto the result.
    if (!object.GetNode()) Raise(PyExc_RuntimeError, "%s", error);
    return object;
}

// Makes a guarded getter out of a member function and its error text. Both are template arguments,
// so the result is an ordinary function that ReadOnly and Property can take as a template argument
// themselves.
template <auto get, Literal error>
auto Get(Object &self) {
    // The const matters for the comparison below: decltype gives `const Vector3`, and a test
    // against plain Vector3 would never match. `auto` also copies the value if the getter returns
    // a reference.
    const auto value = (InCanvas(self, error.text).*get)();
    // Scripts work in two dimensions, so z is dropped: (3, 4, 0) reads as (3, 4). Other types,
    // such as the matrix or a bool, pass through unchanged.
    if constexpr (std::is_same_v<decltype(value), const math3d::Vector3>)
        return Vector2{value.x, value.y};
    else
        return value;
}

// Each of these functions passes a text of its own, so that the script error tells which call came
// too early.
void Rotate(Object &self, float angle) { InCanvas(self, "call rotate before add to canvas").Rotate(angle); }
void RotateTo(Object &self, float angle) { InCanvas(self, "call rotate_to before add to canvas").RotateTo(angle); }
void Flush(Object &self) { InCanvas(self, "call flush before add to canvas").Flush(); }

// Scripts give no depth, so z is set to 0: (3, 4) becomes (3, 4, 0).
void SetPosition(Object &self, const Vector2 &position) {
    InCanvas(self, "set pos before add to canvas").SetPosition({position.x, position.y, 0});
}
// The third factor is 1 and not 0, because a factor of 0 would flatten the z axis and leave a
// transform that cannot be inverted. A scale of (2, 3) becomes (2, 3, 1).
void SetScale(Object &self, const Vector2 &scale) {
    InCanvas(self, "set scale before add to canvas").SetScale({scale.x, scale.y, 1});
}
void SetRotation(Object &self, const Matrix &rotation) {
    InCanvas(self, "set rot before add to canvas").SetRotation(rotation);
}

// The flags live in the node and not in the object, so outside a canvas there is nothing to read
// or set. InCanvas also guarantees that GetNode() is not null here.
int32_t GetInheritFlags(Object &self) {
    return InCanvas(self, "inheirit type is get, when obj not in canvas!").GetNode()->GetInheritFlags();
}
void SetInheritFlags(Object &self, int32_t flags) {
    InCanvas(self, "inheirit type  is set, when obj not in canvas!").GetNode()->SetInheritFlags(flags);
}

// Checks the canvas before the type of the value.
void SetVisible(Self<PySpaceObject2D> self, PyObject *value) {
    // The parameter is the raw value, so that its conversion can wait until after this check.
    // Assigning a string to `visible` outside a canvas reports the missing canvas, not the wrong
    // type.
    Object &object = InCanvas(*self, "set visible before add to canvas");
    object.SetVisible(ReadValue<bool>(value, "bool is needed!"));
}

// Opaque white, 0xFFFFFFFF, reads as -1, and 0x80FF0000 reads as -2130771968. A script that
// compares the result with an unsigned literal has to mask it with 0xFFFFFFFF first.
int32_t GetColor(Object &self) { return ToSigned(self.GetColor().value); }
int32_t GetPickMask(Object &self) { return ToSigned(self.GetPickMask()); }

// The first three go through InCanvas. enable_bounding_draw is bound straight to the object, so no
// canvas is checked for it here.
constexpr Methods<PySpaceObject2D> kMethods = {
    Method<Rotate>("rotate", "rotate(radian)\n"
                             "Turns the object further, clockwise on the screen."),
    Method<RotateTo>("rotate_to", "rotate_to(radian)\n"
                                  "Turns the object to an angle, clockwise on the screen."),
    Method<Flush>("flush", "flush()\n"
                           "Updates the bounds at once. Picking and drawing do this by themselves."),
    Method<&Object::EnableBoundsDraw>("enable_bounding_draw", "enable_bounding_draw(enable)\n"
                                                              "Shows or hides the bounds of the object."),
};

constexpr char kWantsVector[] = "a math3d.vector2 is required!";

// The entries built on Get, and inherit_type, raise an error outside a canvas. color, name,
// render_level, pick_flag and key_point have no such check here, so they can be used right after
// creation. `visible` has no error text in the table, because SetVisible converts the value and
// supplies its own.
constexpr Attributes<PySpaceObject2D> kAttributes = {
    ReadOnly<Get<&Object::GetWorldScale, "get world_scale before add to canvas">>(
        "world_scale", "vector2, read-only: The factors for width and height in the canvas."),
    ReadOnly<Get<&Object::GetWorldPosition, "get world_position before add to canvas">>(
        "world_position", "vector2, read-only: The position in the canvas."),
    ReadOnly<Get<&Object::GetWorldRotation, "get world_rot_mat before add to canvas">>(
        "world_rot_mat", "matrix, read-only: The rotation in the canvas."),
    Property<Get<&Object::GetScale, "get scale before add to canvas">, SetScale>(
        "scale", kWantsVector, "vector2: The factors for width and height, relative to the parent."),
    Property<Get<&Object::GetPosition, "get pos before add to canvas">, SetPosition>(
        "position", kWantsVector,
        "vector2: The position, relative to the parent. x grows to the right, y downwards. The object must be in a "
        "canvas."),
    Property<Get<&Object::GetRotation, "get rot before add to canvas">, SetRotation>(
        "rot_mat", "a math3d.matrix is required!", "matrix: The rotation, relative to the parent."),
    Property<GetColor, &Object::SetColor, uint32_t>("color", "color is needed!",
                                                    "int: The color as 0xAARRGGBB, by which the picture is multiplied. "
                                                    "It reads as a signed number. Particles do not use it."),
    ReadOnly<&Object::GetName>("name", "str, read-only: The name, which is unique in the canvas, or None."),
    Property<GetInheritFlags, SetInheritFlags>(
        "inherit_type", "int is needed!",
        "int: What the object takes over from its parent: OBJ_INHERIT_ constants added up. At first it is "
        "OBJ_INHERIT_PRS_ALL. Visibility and color follow only later changes of the parent."),
    Property<&Object::GetRenderLevel, &Object::SetRenderLevel>(
        "render_level", "int is needed!", "int: Objects with a higher level cover others with the same parent."),
    Property<Get<&Object::IsVisible, "get visible before add to canvas">, SetVisible>(
        "visible", nullptr, "bool: Whether the object is shown."),
    Property<GetPickMask, &Object::SetPickMask>(
        "pick_flag", "Dword is needed!", "int: Bits. A pick with a flag finds only objects that share a bit with it."),
    Property<&Object::GetKeyPoint, &Object::SetKeyPoint>(
        "key_point", "a math3d.vector2 value is required!",
        "vector2: The point of the picture that is at its position, counted from the middle."),
};

// Serves as __init__ for types whose native class is made from a name alone. BeginInit has to come
// first: if it raises, no object has been allocated yet that would need to be released.
template <class Wrapper, class Made>
void Create(Wrapper &self, Opt<const char *> name) {
    self.BeginInit();
    Adopt(self, new Made(name));
}

// --- Lines

using PyLines = PyObject2D<SpaceLines2D>;

// The color can be set only after Create, since Get() has an object to return only once Adopt has
// attached one. Without a color argument the lines are opaque white.
void CreateLines(PyLines &self, Opt<const char *> name, Opt<uint32_t, 0xffffffff> color) {
    Create<PyLines, SpaceLines2D>(self, name);
    self.Get()->SetColor(color.value);
}

// The index is not checked here: -1 reaches SpaceLines2D as 4294967295. Its result goes back to
// the script as a bool, without an error being raised here.
bool SetVertex(SpaceLines2D &self, int32_t index, float x, float y) { return self.SetVertex(uint32_t(index), {x, y}); }

// BadArguments gives each method its own text for wrong arguments. init_circle has to spell out
// its argument types, because the default of 72 is not part of a C++ function's type and cannot be
// deduced from the pointer.
constexpr Methods<PyLines> kLinesMethods = {
    Method<&SpaceLines2D::InitRectangle, BadArguments<"Invalid args in PySpaceLines_InitRectangle !">>(
        "init_rectangle", "init_rectangle(width, height)\n"
                          "Makes the shape of a rectangle."),
    Method<&SpaceLines2D::InitGrid, BadArguments<"Invalid args in PySpaceLines_InitGrid !">>(
        "init_grid", "init_grid(w_unit, h_unit, w_count, h_count)\n"
                     "Makes the shape of a grid, with the size of a cell and the number of cells."),
    Method<&SpaceLines2D::InitCircle, BadArguments<"Invalid args in PySpaceLines_InitCircle !">, float,
           Opt<uint32_t, 72>>("init_circle", "init_circle(radius, frac_num = 72)\n"
                                             "Makes the shape of a circle with this number of lines."),
    Method<SetVertex, BadArguments<"Invalid args in PySpaceLines_SetVertex !">>("set_vertex",
                                                                                "set_vertex(index, x, y) -> bool\n"
                                                                                "Moves a point of the shape."),
};

} // namespace

// The only type here that names no base, since it is the base of the others. Its methods and
// attributes are listed just once, and the derived types get them by inheritance.
bool AddSpaceObjectType(PyObject *module) {
    return AddType<PySpaceObject2D>(module, {.name = "world2d.spaceobject",
                                             .doc = "spaceobject([name])\n"
                                                    "An invisible object that carries others. Add an object to a "
                                                    "canvas before you place, turn, scale, or hide it.",
                                             .methods = kMethods,
                                             .attributes = kAttributes,
                                             .init = Init<Create<PySpaceObject2D, Object>>,
                                             .text = "world2d.spaceobject"});
}

// Adds only the shape methods. Color, position, scale and the rest come from the base type.
bool AddSpaceLinesType(PyObject *module) {
    return AddType<PyLines, PySpaceObject2D>(
        module, {.name = "world2d.spacelines",
                 .doc = "spacelines([name[, color]])\n"
                        "A shape of lines. Its first shape decides how many points it has.",
                 .methods = kLinesMethods,
                 .init = Init<CreateLines>,
                 .text = "world2d.spacelines"});
}

// Needs no methods or attributes of its own, because the inherited scale sets the size: with a
// side of 2, a scale of (50, 20) gives a rectangle of 100 x 40.
bool AddRectangleType(PyObject *module) {
    using PyRectangle = PyObject2D<Rectangle2D>;
    return AddType<PyRectangle, PySpaceObject2D>(module,
                                                 {.name = "world2d.rectangle",
                                                  .doc = "rectangle([name])\n"
                                                         "A filled rectangle. It is 2 wide and 2 high: set its scale.",
                                                  .init = Init<Create<PyRectangle, Rectangle2D>>,
                                                  .text = "world2d.rectangle"});
}

} // namespace kivo::world2d
