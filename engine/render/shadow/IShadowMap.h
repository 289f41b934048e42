#pragma once

namespace kivo::render {

class ITexture;

// The depths that a light sees, from which shaders tell what lies in its shadow. Main thread.
class IShadowMap {
public:
    virtual ~IShadowMap() = default;

    // Null while it has none.
    virtual ITexture *GetTexture() const = 0;
    // Its light asks for another size.
    virtual void OnQualityChanged() = 0;
};

} // namespace kivo::render
