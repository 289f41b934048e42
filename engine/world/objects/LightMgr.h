#pragma once

#include "engine/world/objects/ObjectFactory.h"
#include "engine/world/objects/SimpleMgr.h"

namespace kivo::render {
enum class LightType : int32_t;
}

namespace kivo::world {

class Light;
class Scene;

class LightFactory final : public ObjectFactory {
public:
    static LightFactory &Instance();
    // Creates a white light without a node. The caller owns it. Null if `type` is not valid.
    Light *CreateLight(render::LightType type);

private:
    LightFactory() : ObjectFactory("Light", "light") {}
};

class LightMgr final : public SimpleMgr {
public:
    explicit LightMgr(Scene &) : SimpleMgr("Light", TypeId::kLight) {}

    // Call after the renderer's switches have changed.
    void RefreshShadowStates();
    void LogInfo();
};

} // namespace kivo::world
