// world.scene: its handles for moving, rotating and scaling an object with the pointer. An index that is not valid is
// ignored.

#include "engine/script/Extend.h"
#include "engine/scriptmodules/MathValues.h"
#include "engine/world/script/PyScene.h"
#include "engine/world/shapes/Gizmos.h"

namespace kivo::world {

using namespace python;
using math3d::Vector2;

namespace {

// GetGizmo gives null for an index without a handle. The functions here test that before they use
// the pointer, so scripts can pass such an index without an error.
void SetVisible(IScene &self, int index, bool visible) {
    if (HandleBase *gizmo = self.GetGizmo(index)) gizmo->SetVisible(visible);
}
void Update(IScene &self, int index, float viewportHeight) {
    if (HandleBase *gizmo = self.GetGizmo(index)) gizmo->Update(viewportHeight);
}
// Sets position and rotation together. A script that moves a rotated handle has to pass the
// rotation again, because leaving it out turns the handle back to the world's axes.
void SetPosition(IScene &self, int index, float x, float y, float z, Opt<const math3d::Matrix *> rotation) {
    const HandleBase *gizmo = self.GetGizmo(index);
    if (!gizmo) return;
    gizmo->GetNode()->SetWorldPosition({x, y, z});
    // Takes just the axes of the matrix. Its translation is ignored, so the full transformation of
    // an object can be passed, and the position still comes from x, y and z.
    gizmo->GetNode()->SetWorldRotation((rotation ? *rotation : math3d::kIdentity).GetAxes());
}

// Makes one script method from each yes-or-no member of HandleBase. An index without a handle
// answers false, which a script cannot tell from a hidden or idle one.
template <auto question>
bool Is(IScene &self, int index) {
    const HandleBase *gizmo = self.GetGizmo(index);
    return gizmo && (gizmo->*question)();
}

// Also changes the handle: it highlights the axis that StartDragging then takes. The order for a
// script is gizmo_snap_test, gizmo_start_dragging, gizmo_do_dragging for each movement, and
// gizmo_end_dragging.
bool SnapTest(IScene &self, int index, float x, float y) {
    HandleBase *gizmo = self.GetGizmo(index);
    return gizmo && gizmo->SnapTest({x, y});
}
void StartDragging(IScene &self, int index, float x, float y) {
    if (HandleBase *gizmo = self.GetGizmo(index)) gizmo->StartDragging({x, y});
}
math3d::Matrix DoDragging(IScene &self, int index, float x, float y) {
    // Starts as the identity, so an index without a handle returns a change that leaves the object
    // in place.
    math3d::Matrix change = math3d::kIdentity;
    // The change counts from the start of the drag, not from the last call. If the pointer has
    // moved the object by 2 and then by 5 in total, the second matrix says 5. Adding it to the
    // first would give 7.
    if (HandleBase *gizmo = self.GetGizmo(index)) gizmo->DoDragging({x, y}, change);
    return change;
}
void EndDragging(IScene &self, int index) {
    if (HandleBase *gizmo = self.GetGizmo(index)) gizmo->EndDragging();
}

// The size is a static value of Gizmos, so setting it through one scene changes the handles of the
// other scenes too.
constexpr Methods<PyScene> kMethods = {
    Method<SetVisible>("gizmo_set_visible",
                       "gizmo_set_visible(i, visible)\n"
                       "Shows or hides a handle for placing objects with the mouse: 0 moves, 1 rotates, 2 scales."),
    Method<Is<&HandleBase::IsVisible>>("gizmo_is_visible", "gizmo_is_visible(i) -> bool\n"
                                                           "Returns whether a handle is shown."),
    Method<SetPosition>(
        "gizmo_set_position",
        "gizmo_set_position(i, x, y, z, rotation = None)\n"
        "Places a handle in the world. With an object's world_rotation_matrix, it acts along the object's own axes."),
    Method<[](const IScene &, float scale) { Gizmos::s_scale = scale; }>(
        "gizmo_set_scale", "gizmo_set_scale(scale)\n"
                           "Sets the size of all handles. At first it is 3.4."),
    Method<Update>("gizmo_update", "gizmo_update(i, viewport_height)\n"
                                   "Keeps the size of a handle on the screen. Call it in every frame."),
    Method<SnapTest>("gizmo_snap_test", "gizmo_snap_test(i, x, y) -> bool\n"
                                        "Highlights the axis at a pixel, and returns whether there is one."),
    Method<StartDragging>("gizmo_start_dragging", "gizmo_start_dragging(i, x, y)\n"
                                                  "Starts to drag the highlighted axis."),
    Method<DoDragging>("gizmo_do_dragging", "gizmo_do_dragging(i, x, y) -> matrix\n"
                                            "Returns the change since the start. Multiply the world_transformation "
                                            "that the object had at the start by it."),
    Method<EndDragging>("gizmo_end_dragging", "gizmo_end_dragging(i)\n"
                                              "Ends dragging."),
    Method<Is<&HandleBase::IsDragging>>("gizmo_is_dragging", "gizmo_is_dragging(i) -> bool\n"
                                                             "Returns whether a handle is being dragged."),
};

} // namespace

// The handles have methods but no attributes, so there is just one table to add.
bool AddSceneGizmos(PyObject *) { return AddMethods<PyScene>(kMethods); }

} // namespace kivo::world
