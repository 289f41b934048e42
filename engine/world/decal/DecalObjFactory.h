#pragma once

#include "engine/world/objects/ObjectFactory.h"
#include "engine/world/space/ISpaceObject.h"

namespace kivo::render {
class ITexture;
}

namespace kivo::world {

class IDecalObject;

class DecalObjFactory final : public ObjectFactory {
public:
    static constexpr uint32_t kTypeId = TypeId::kDecal;
    static DecalObjFactory &Instance();
    // Called when the world starts. Reads its setting for pixel decals.
    static bool Start();

    // Creates a decal without a node. The caller owns it. It is a pixel decal if these are enabled and the renderer
    // supports them. Null if the renderer cannot create a decal.
    IDecalObject *CreateDecal(render::ITexture *texture);
    // Applies to decals that are created from now on.
    void EnablePixelDecal(bool on);

private:
    DecalObjFactory() : ObjectFactory("Decal", "Decal") {}
    void ReportLeaks() override;
};

} // namespace kivo::world
