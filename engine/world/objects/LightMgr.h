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
    // White and without a node; the caller owns it. Null for a type that there is not.
    Light *CreateLight(render::LightType type);

private:
    LightFactory() : ObjectFactory("Light", "light") {}
};

class LightMgr final : public SimpleMgr {
public:
    explicit LightMgr(Scene &) : SimpleMgr("Light", TypeId::kLight) {}

    // After the renderer's switches have changed.
    void RefreshShadowStates();
    void LogInfo();
};

} // namespace kivo::world
