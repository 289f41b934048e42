/*
 * Creates lights around the renderer's own light objects, and runs through a scene's lights to
 * refresh their shadows or count them.
 */
#include "engine/world/objects/LightMgr.h"

#include "engine/render/IRenderer.h"
#include "engine/world/objects/Light.h"

namespace kivo::world {

LightFactory &LightFactory::Instance() {
    // Allocated and never deleted, so that lights destroyed during program exit can still call
    // RemoveLive.
    static auto &factory = *new LightFactory;
    return factory;
}

Light *LightFactory::CreateLight(LightType type) {
    std::unique_ptr<render::ILightBase> renderLight = common::g_interfaces.renderer->CreateLight(type);
    if (!renderLight) return nullptr;
    auto *light = new Light(std::move(renderLight));
    // Gives the light its name and its slot, which the destructor hands back through RemoveLive.
    Adopt(*light);
    return light;
}

void LightMgr::RefreshShadowStates() {
    ObjectQuery refresh([](ISpaceObject &light, int) { Light::Of(light).UpdateShadowState(); });
    QueryObjects(refresh);
}

void LightMgr::LogInfo() {
    int points = 0, directionals = 0;
    ObjectQuery count([&](ISpaceObject &light, int) {
        // Spot lights are in neither count.
        points += Light::Of(light).GetType() == LightType::Point;
        directionals += Light::Of(light).GetType() == LightType::Directional;
    });
    QueryObjects(count);
    common::LogPrint(common::LogLevel::Info, "lightmgr info, pointlight:%d dir_light:%d", points, directionals);
}

} // namespace kivo::world
