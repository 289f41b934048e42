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

// The managers that index a scene's objects, one to a kind. A new scene has one for each kind that the world knows.
class ObjectMgrs {
public:
    explicit ObjectMgrs(Scene &scene);

    // These stay the scene's when they are unregistered.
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
