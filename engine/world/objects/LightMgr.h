#pragma once

#include "engine/world/objects/ObjectFactory.h"
#include "engine/world/objects/SimpleMgr.h"

#include <memory>

namespace kivo::render {
enum class LightType : int32_t;
}

namespace kivo::world {

class Light;
class Scene;
class ShadowMapDependency;

class LightFactory final : public ObjectFactory {
public:
    using DependencyMaker = std::unique_ptr<ShadowMapDependency> (*)(Light &light);

    static LightFactory &Instance();
    // White and without a node; the caller owns it. Null for a type that there is not.
    Light *CreateLight(render::LightType type);

    // Who fills the shadow maps of point and directional lights. Without one they stay empty.
    void SetDependencyMaker(DependencyMaker maker) { makeDependency_ = maker; }
    std::unique_ptr<ShadowMapDependency> CreateDependency(Light &light) const;

private:
    LightFactory() : ObjectFactory("Light", "light") {}

    DependencyMaker makeDependency_ = nullptr;
};

class LightMgr final : public SimpleMgr {
public:
    explicit LightMgr(Scene &) : SimpleMgr("Light", TypeId::kLight) {}

    // After the renderer's switches have changed.
    void RefreshShadowStates();
    void LogInfo();
};

} // namespace kivo::world
