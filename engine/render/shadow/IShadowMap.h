#pragma once

namespace kivo::render {

class ILightBase;
class ISceneContext;
class ITexture;
struct TextureSize;

// The depths seen from a light. Shaders compare with them to find out what is in shadow. Owned by the light. Main
// thread only.
class IShadowMap {
public:
    virtual ~IShadowMap() = default;

    // Size and texture are empty while the map has no texture. It gets one when it is first drawn with casters. A point
    // light's map releases it after a second without casters.
    virtual TextureSize GetSize() const = 0;
    virtual ITexture *GetShadowTexture() const = 0;
    // Add the shadow casters to this context in every frame, and set its camera to the light's view. For a point light
    // only the view matrix matters: it looks from the light's position, with y up.
    virtual ISceneContext *GetSceneContext() = 0;

    // --- Called by the light

    // Releases the textures, because the light's shadow quality determines their size.
    virtual void OnQualityChanged() = 0;
    // Called when `light` gives up its map. If this map was created for it, it draws nothing from then on, even if a
    // copy of the light keeps it.
    virtual void DetachLight(const ILightBase &light) = 0;
};

} // namespace kivo::render
