#pragma once

#include "engine/math3d/Color.h"
#include "engine/math3d/Matrix.h"

#include <array>

namespace kivo::world {

class IScene;
class ISpaceLines;
class ISpaceNode;
class ISpaceObject;

// Base class of the handles for moving, rotating and scaling objects with the pointer (Gizmos.h). Has the lines and the
// state of a drag. Positions of the pointer are in pixels.
class HandleBase {
public:
    virtual ~HandleBase() = default;

    // Call first. The scene owns the lines, so it must exist as long as the handle is used.
    virtual void Init(IScene &scene);
    virtual void Update(float viewportHeight) = 0;
    // Returns whether the pointer is on a part of the handle. That part becomes the hovered one.
    virtual bool SnapTest(const math3d::Vector2 &pointer) = 0;
    virtual void SetVisible(bool visible);
    // Does nothing unless a part is hovered.
    virtual void StartDragging(const math3d::Vector2 &pointer);
    virtual void DoDragging(const math3d::Vector2 &pointer, math3d::Matrix &change) = 0;
    virtual void EndDragging() { dragging_ = false; }

    bool IsVisible() const;
    bool IsDragging() const { return dragging_; }
    ISpaceNode *GetNode() const;
    int32_t GetHoverAxis() const { return hoverAxis_; }
    void SetDragAxis(int32_t axis) { dragAxis_ = axis; }
    // Makes the object's node a child of the handle's node. False if the object has none.
    bool Attach(ISpaceObject *object);

protected:
    IScene *scene_ = nullptr;
    ISpaceLines *lines_ = nullptr;
    std::array<math3d::Color32, 4> axisColors_ = {0xFFC80000, 0xFF00B000, 0xFF0000E0, 0xFFFFFF00}; // the last: hovered
    int32_t hoverAxis_ = 0, dragAxis_ = 0;                                                         // 0: no part
    bool dragging_ = false;
    math3d::Vector2 dragStart_;
    math3d::Matrix startMatrix_; // world matrix of the node when the drag started
};

} // namespace kivo::world
