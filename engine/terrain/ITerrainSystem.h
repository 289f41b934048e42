#pragma once

#include <cstdint>

struct _object; // the interpreter's PyObject

namespace kivo::world {
class IScene;
}

namespace kivo::terrain {

class ITerrain;

// Creates terrains. Main thread only.
class ITerrainSystem {
public:
    static constexpr const char *kName = "Terrain_2.5";

    // Loads the file "<path>.ter". The scene owns the terrain. If the file is invalid, this returns null, but the scene
    // has an empty terrain.
    virtual ITerrain *CreateTerrain(const char *path, world::IScene *scene) = 0;
    // Selects the renderer's extra technique that draws the water of all terrains.
    virtual void SetWaterTechnique(uint32_t kind) = 0;
    // Whether a terrain can be made from the file "<path>.ter". Logs why not.
    virtual bool IsUsable(const char *path) const = 0;

protected:
    ~ITerrainSystem() = default;
};

class IPyTerrainSys {
public:
    static constexpr const char *kName = "TerrainPython_1_0";

    // Returns a new reference, or null with a Python exception. Deleting the wrapper also deletes the terrain.
    virtual _object *WrapTerrain(ITerrain *terrain) = 0;

protected:
    ~IPyTerrainSys() = default;
};

} // namespace kivo::terrain
