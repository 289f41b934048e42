#pragma once

namespace kivo::render {

class ILightBase;
class ISceneContext;
class ITexture;
struct TextureSize;

// The depths that a light sees, from which shaders tell what lies in its shadow. Its light owns it. Main thread.
class IShadowMap {
public:
    virtual ~IShadowMap() = default;

    // Of the texture; both are empty while it has none.
    virtual TextureSize GetSize() const = 0;
    virtual ITexture *GetShadowTexture() const = 0;
    // Takes the casters anew in each frame. Its camera is to be given the light's view; for a point light only the
    // view counts, from the light's place and with y pointing up.
    virtual ISceneContext *GetSceneContext() = 0;

    // --- For its light

    // Makes its textures anew, at the size that the light's quality asks for.
    virtual void Init() = 0;
    // If that is the light which it was made for, it draws nothing any more.
    virtual void ForgetLight(const ILightBase &light) = 0;
};

} // namespace kivo::render
