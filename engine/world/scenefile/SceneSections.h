#pragma once

#include "engine/common/log/LogPrint.h"
#include "engine/world/scenefile/SceneRecords.h"

namespace kivo::world {

class Scene;

// The function that turns one section of scene files into objects. Without one the section is skipped, which is logged
// the first time.
template <class... Arguments>
struct SceneSection {
    const char *name;
    bool (*make)(Arguments...) = nullptr; // false: it has failed, and logged why
    bool hasWarned = false;

    bool operator()(Arguments... arguments) {
        if (make) return make(arguments...);
        if (!std::exchange(hasWarned, true)) common::LogWarning("The section %s of scene files is skipped.", name);
        return true;
    }
};

// Where other features join scene files. Each is called on the main thread, and only if the file has its section.
// The functions are named in SceneSections.cpp.
struct SceneSections {
    // --- For the scene, from its first file. Terrain and navigation also join ISceneFiles, to be streamed

    SceneSection<Scene &, const TerrainRecord &> terrain = {"Terrain"};   // its failure fails a chunked scene
    SceneSection<Scene &, const SceneSettings &> navigation = {"Detour"}; // also for "TerrainDetour"
};

// The functions are set before any file is loaded: the loader thread looks at them.
extern SceneSections g_sceneSections;

} // namespace kivo::world
