#pragma once

struct _object; // the interpreter's PyObject

namespace kivo::collision {

class IColObject;
class ISceneCol;

// The script objects of the module `collision`, for other modules' bindings. Published as "ICollision_Python_1_0".
class IPyCollision {
public:
    // Returns a new reference to the scene's only script wrapper, which does not own the scene and lives as long as it.
    // Returns null and sets a Python exception if scripts have not loaded "collision.dll" yet.
    virtual _object *CreatePySceneCol(ISceneCol &scene) = 0;

    virtual bool IsColObject(_object *object) const = 0;
    // `object` must be a collision.col_object. Returns null if its native object has been destroyed.
    virtual IColObject *GetColObject(_object *object) const = 0;

protected:
    ~IPyCollision() = default;
};

} // namespace kivo::collision
