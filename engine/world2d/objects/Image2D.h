#pragma once

#include "engine/world2d/objects/ImageQuad2D.h"

namespace kivo::world2d {

// Shows one texture, or a rectangle of it.
class Image2D final : public ImageQuad2D {
public:
    // One unit is one texel.
    Image2D(render::ITexture &texture, const math3d::Rect &uv, const char *name);
    // Uses a pool, so that images are close together in memory.
    static void *operator new(size_t);
    static void operator delete(void *slot);

    // Does not change the size.
    void SetTexture(render::ITexture &texture) { ShowTexture(&texture); }
    render::ITexture &GetTexture() const { return *GetShownTexture(); }
    void BuildAlphaMap() { GetTexture().BuildAlphaMask(); }

private:
    ~Image2D() override;
};

} // namespace kivo::world2d
