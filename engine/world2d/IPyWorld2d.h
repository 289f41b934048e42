#pragma once

struct _object; // the interpreter's PyObject

namespace kivo::world2d {

class ICanvas;

// For modules that take canvases from scripts. Published as "IWorld2dPython_1_0".
class IPyWorld2d {
public:
    // Borrowed from a world2d.canvas; null for any other object.
    virtual ICanvas *GetCanvas(_object *object) const = 0;

protected:
    ~IPyWorld2d() = default;
};

} // namespace kivo::world2d
