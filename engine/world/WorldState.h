#pragma once

#include <algorithm>
#include <cstdint>
#include <string>
#include <vector>

// Settings and counters that the whole world module reads. Written on the main thread.

namespace kivo::world {

class ISpaceNode;

enum class TransparentSort : int32_t { ByDistance = 0, ByDepth = 1 }; // any other value sorts by distance

// Whether kivo.xml or a script has switched shadow maps on or off (Made). If neither has, but a script wants a light to
// cast shadows (NoneButRequested), the engine warns about it.
enum class ShadowMapChoice : uint8_t { None, NoneButRequested, Made };

// From the section "world" of kivo.xml, and from scripts.
struct WorldSettings {
    bool updateNormals = true;
    bool shadowMapShader = true; // terrain receives shadows if the renderer has shadow maps
    bool ignoreStaticLight = true;
    bool pixelDecal = true;
    bool mergeStaticModel = true;
    bool subMeshBatching = true;
    bool hardwareInstancing = false;
    bool gpuSkin = false;
    bool autoAnim = true;
    bool sceneDetail = true;
    bool modelClone = true;        // models of one file share its data
    bool inheritSpeedRate = false; // a model's speed rate also applies to its children
    bool gpuParticles = true;      // for the effects that are created from now on
    bool gpuPolyTubes = false;     // only stored
    bool spritesUseRealWorldBias = false;
    bool asyncAnimationLoading = true;
    bool asyncSocketLoading = false;
    float explodeLowerLimit = 1000; // an impulse above it breaks models open
    float shadowLightDistance = 150, shadowNearClip = 100, shadowFarClip = 400; // see ShadowDepths
    ShadowMapChoice shadowMapChoice = ShadowMapChoice::None;
    TransparentSort perspectCameraSort = TransparentSort::ByDistance;
    TransparentSort orthoCameraSort = TransparentSort::ByDepth;
    void (*nodeMoveCallback)(ISpaceNode &node) = nullptr;
    // Animations whose names begin with one of these are loaded first, and never unloaded.
    std::vector<std::string> highPriorityAnimNames;

    bool IsHighPriorityAnim(std::string_view name) const {
        return std::ranges::any_of(highPriorityAnimNames, [&](const auto &start) { return name.starts_with(start); });
    }
};

// Counted by the effects. The world reports and resets them in every frame.
struct WorldCounters {
    int totalParticles = 0;
    int renderParticles = 0;
    int renderPolyTubes = 0;
};

inline WorldSettings g_worldSettings;
inline WorldCounters g_worldCounters;

// Call after each step of ISpaceNode::MoveTo.
inline void NotifyNodeMoved(ISpaceNode &node) {
    if (g_worldSettings.nodeMoveCallback) g_worldSettings.nodeMoveCallback(node);
}

} // namespace kivo::world
