/*
 * Decides which kind of decal to build, from a global setting and the abilities of the renderer.
 * Start applies the setting, and EnablePixelDecal can change it later. CreateDecal reads it at
 * each call, so existing decals keep their kind.
 */
#include "engine/world/decal/DecalObjFactory.h"

#include "engine/render/IRenderer.h"
#include "engine/world/WorldState.h"
#include "engine/world/decal/PixelDecalObject.h"
#include "engine/world/decal/VertexDecalObject.h"

namespace kivo::world {

DecalObjFactory &DecalObjFactory::Instance() {
    // Never deleted, so that objects which are destroyed late during shutdown can still reach the
    // factory.
    static auto &factory = *new DecalObjFactory;
    return factory;
}

bool DecalObjFactory::Start() {
    Instance().EnablePixelDecal(g_worldSettings.pixelDecal);
    return true;
}

void DecalObjFactory::EnablePixelDecal(bool on) {
    g_worldSettings.pixelDecal = on;
    common::LogPrint(common::LogLevel::Info, "pixel decal enable: %s", on ? "true" : "false");
}

IDecalObject *DecalObjFactory::CreateDecal(render::ITexture *texture) {
    render::IRenderer &renderer = *common::g_interfaces.renderer;
    IDecalObject *decal = nullptr;
    if (g_worldSettings.pixelDecal && renderer.IsPixelDecalSupported())
        decal = new PixelDecalObject(texture);
    else if (std::unique_ptr<render::IDecal> projected = renderer.CreateDecal(texture))
        decal = new VertexDecalObject(std::move(projected));
    if (decal) Adopt(*decal);
    return decal;
}

void DecalObjFactory::ReportLeaks() { common::LogWarning("There're %d decal object in the factory", GetLiveCount()); }

} // namespace kivo::world
