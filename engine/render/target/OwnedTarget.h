#pragma once

#include "engine/render/target/RenderTarget.h"

namespace kivo::render {

struct TargetReleaser {
    void operator()(RenderTarget *target) const;
};

// A target that some part of the render module has made for itself; its textures go with it, unless somebody else holds
// them. The owner has to let go before the renderer ends.
using OwnedTarget = std::unique_ptr<RenderTarget, TargetReleaser>;

// What the manager has just made; null stays null.
OwnedTarget Own(RenderTarget *target);

// To be drawn into, with colours or depth: one level, and the name as its id. Null when the device refuses.
TexturePtr MakeTargetTexture(const std::string &name, TextureSize size, image::PixelFormat format);
// Over such a texture, which it holds and GetTexture gives. Formats of 0 are the device's own for colours, and none
// for depth. Null when the device refuses.
OwnedTarget MakeTextureTarget(const std::string &name, TextureSize size, image::PixelFormat format = {},
                              image::PixelFormat depthFormat = {});

} // namespace kivo::render
