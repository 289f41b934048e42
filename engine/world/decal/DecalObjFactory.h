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
    // With the world: takes the switch from its settings.
    static bool Start();

    // Without a node; the caller owns it. It is a pixel decal if those are switched on and the renderer has them. Null
    // when the renderer makes none.
    IDecalObject *CreateDecal(render::ITexture *texture);
    // For those that are made from now on.
    void EnablePixelDecal(bool on);

private:
    DecalObjFactory() : ObjectFactory("Decal", "Decal") {}
    void ReportLeaks() override;
};

} // namespace kivo::world
