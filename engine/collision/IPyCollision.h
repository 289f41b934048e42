#pragma once

struct _object; // the interpreter's PyObject

namespace kivo::collision {

class IColObject;
class ISceneCol;

// The script objects of the module `collision`, for other modules' bindings. Published as "ICollision_Python_1_0".
class IPyCollision {
public:
    // A new reference on the scene's one wrapper, which does not own it and lives as long as it. Null, with the
    // interpreter's error set, until scripts have loaded "collision.dll".
    virtual _object *CreatePySceneCol(ISceneCol &scene) = 0;

    virtual bool IsColObject(_object *object) const = 0;
    // Of a collision.col_object; null for a dead one.
    virtual IColObject *GetColObject(_object *object) const = 0;

protected:
    ~IPyCollision() = default;
};

} // namespace kivo::collision
