#pragma once

#include "engine/math3d/Forward.h"

namespace kivo::render {
class IRenderCommand;
}

namespace kivo::world2d {

class ISpaceObject2D;

// A tree of flat objects, and the region of their plane that fills the window. x grows to the right and y downwards; a
// new canvas has one unit to a pixel and its origin at the top left. Main thread.
class ICanvas {
public:
    // Removes all objects and deletes it.
    virtual void Release() = 0;

    // At the top of the tree, with a reference. False, with an error in the log, for an object that is in a canvas or
    // whose name is taken. One without a name is given one.
    virtual bool AddObject(ISpaceObject2D &object) = 0;
    // With all that hangs below it.
    virtual bool RemoveObject(ISpaceObject2D &object) = 0;

    virtual void SetViewRegionSize(const math3d::Vector2 &size) = 0;
    virtual const math3d::Vector2 &GetViewRegionSize() const = 0;
    virtual void SetViewRegionCenter(const math3d::Vector2 &center) = 0;
    virtual const math3d::Vector2 &GetViewRegionCenter() const = 0;

    // One that is not active is neither updated nor drawn; one that is not visible is still updated.
    virtual void SetActive(bool on) = 0;
    virtual bool IsActive() const = 0;
    virtual void SetVisible(bool on) = 0;
    virtual bool IsVisible() const = 0;
    // A GUI canvas is drawn by the UI step: over all others, and behind the post-processing.
    virtual void SetGui(bool on) = 0;
    virtual bool IsGui() const = 0;
    // Borrowed; it runs with each of the canvas's steps.
    virtual void SetRenderCommand(render::IRenderCommand *command) = 0;

    virtual void Draw() = 0;

protected:
    ~ICanvas() = default;
};

} // namespace kivo::world2d
