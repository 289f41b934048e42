#pragma once

#include <cstdint>
#include <map>

namespace kivo::world {

class CameraMgr;
class IObjectMgr;
class LightMgr;
class MirrorMgr;
class Scene;
class SpeakerMgr;
class VegetationMgr;

// The managers that index a scene's objects, one for each type. A new scene has a manager for each type that the world
// supports.
class ObjectMgrs {
public:
    explicit ObjectMgrs(Scene &scene);

    // The scene owns these even after they have been unregistered.
    CameraMgr *cameras;
    LightMgr *lights;
    SpeakerMgr *speakers;
    MirrorMgr *mirrors;
    VegetationMgr *vegetation;

    bool Register(IObjectMgr *manager);
    bool Unregister(IObjectMgr *manager);
    IObjectMgr *Get(uint32_t typeId) const;

    void Update();
    void PrintStatistics() const;
    void Release();

private:
    std::map<int32_t, IObjectMgr *> managers_; // by type id
};

} // namespace kivo::world
