#pragma once

#include "engine/math3d/Forward.h"

namespace kivo::render {
class IRenderCommand;
}

namespace kivo::world2d {

class ISpaceObject2D;

// A tree of 2D objects, and the region of their plane that fills the window. x points right and y points down. In a new
// canvas, one unit is one pixel, and the origin is at the top left. Main thread only.
class ICanvas {
public:
    // Removes all objects and deletes the canvas.
    virtual void Release() = 0;

    // Adds an object at the top of the tree, and keeps a reference to it. If the object is in a canvas already, or if
    // its name is in use, logs an error and returns false. An object without a name gets one.
    virtual bool AddObject(ISpaceObject2D &object) = 0;
    // Also removes everything below the object.
    virtual bool RemoveObject(ISpaceObject2D &object) = 0;

    virtual void SetViewRegionSize(const math3d::Vector2 &size) = 0;
    virtual const math3d::Vector2 &GetViewRegionSize() const = 0;
    virtual void SetViewRegionCenter(const math3d::Vector2 &center) = 0;
    virtual const math3d::Vector2 &GetViewRegionCenter() const = 0;

    // An inactive canvas is neither updated nor drawn. An invisible one is still updated.
    virtual void SetActive(bool on) = 0;
    virtual bool IsActive() const = 0;
    virtual void SetVisible(bool on) = 0;
    virtual bool IsVisible() const = 0;
    // A GUI canvas is drawn in the UI step: over all others, and after the post-processing.
    virtual void SetGui(bool on) = 0;
    virtual bool IsGui() const = 0;
    // The caller keeps ownership. The command runs with each render step of the canvas.
    virtual void SetRenderCommand(render::IRenderCommand *command) = 0;

    virtual void Draw() = 0;

protected:
    ~ICanvas() = default;
};

} // namespace kivo::world2d
