#pragma once

struct _object; // the interpreter's PyObject

namespace kivo::world2d {

class ICanvas;

// For modules that take canvases from scripts. Published as "IWorld2dPython_1_0".
class IPyWorld2d {
public:
    // Returns the canvas of a world2d.canvas, or null for any other object. The script object keeps ownership.
    virtual ICanvas *GetCanvas(_object *object) const = 0;

protected:
    ~IPyWorld2d() = default;
};

} // namespace kivo::world2d
