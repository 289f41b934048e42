#pragma once

#include "engine/math3d/Color.h"
#include "engine/math3d/Matrix.h"

#include <array>

namespace kivo::world {

class IScene;
class ISpaceLines;
class ISpaceNode;
class ISpaceObject;

// The base of the handles by which a pointer moves, turns and scales objects (Gizmos.h): it has their lines and the
// state of a drag. Places of the pointer are pixels.
class HandleBase {
public:
    virtual ~HandleBase() = default;

    // Before all else. The scene owns the lines, and has to outlive the handle's use.
    virtual void Init(IScene &scene);
    virtual void Update(float viewportHeight) = 0;
    // Whether the pointer is on one of its parts, which becomes the hovered one.
    virtual bool SnapTest(const math3d::Vector2 &pointer) = 0;
    virtual void SetVisible(bool visible);
    // Nothing unless a part is hovered.
    virtual void StartDragging(const math3d::Vector2 &pointer);
    virtual void DoDragging(const math3d::Vector2 &pointer, math3d::Matrix &change) = 0;
    virtual void EndDragging() { dragging_ = false; }

    bool IsVisible() const;
    bool IsDragging() const { return dragging_; }
    ISpaceNode *GetNode() const;
    int32_t GetHoverAxis() const { return hoverAxis_; }
    void SetDragAxis(int32_t axis) { dragAxis_ = axis; }
    // Moves an object that has a node below the handle's.
    bool Attach(ISpaceObject *object);

protected:
    IScene *scene_ = nullptr;
    ISpaceLines *lines_ = nullptr;
    std::array<math3d::Color32, 4> axisColors_ = {0xFFC80000, 0xFF00B000, 0xFF0000E0, 0xFFFFFF00}; // the last: hovered
    int32_t hoverAxis_ = 0, dragAxis_ = 0;                                                         // 0: no part
    bool dragging_ = false;
    math3d::Vector2 dragStart_;
    math3d::Matrix startMatrix_; // of its node in the world
};

} // namespace kivo::world
