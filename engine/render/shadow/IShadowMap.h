#pragma once

namespace kivo::render {

class ISceneContext;
class ITexture;

// The depths that a light sees, from which shaders tell what lies in its shadow. Main thread.
class IShadowMap {
public:
    virtual ~IShadowMap() = default;

    // Null while it has none.
    virtual ITexture *GetTexture() const = 0;
    // Takes the casters anew in each frame; its camera is to be given the light's view. Null when it takes none.
    virtual ISceneContext *GetSceneContext() { return nullptr; }
    // Its light asks for another size.
    virtual void OnQualityChanged() = 0;
};

} // namespace kivo::render
