#pragma once

#include "engine/render/target/RenderTarget.h"

namespace kivo::render {

struct TargetReleaser {
    void operator()(RenderTarget *target) const;
};

// A render target that belongs to a part of the render module. Its textures are released with it, unless something else
// uses them. Release it before the renderer ends.
using OwnedTarget = std::unique_ptr<RenderTarget, TargetReleaser>;

// Takes ownership of a target that the manager has just created. Null if `target` is null.
OwnedTarget Own(RenderTarget *target);

// Creates a texture to draw colors or depth into, with one mip level and `name` as its id. Null if the device fails.
TexturePtr MakeTargetTexture(const std::string &name, TextureSize size, image::PixelFormat format);
// Creates such a texture, and a target that draws into it and keeps it alive; see GetTexture. An empty `format` is the
// device's default, an empty `depthFormat` means no depth buffer. Null if the device fails.
OwnedTarget MakeTextureTarget(const std::string &name, TextureSize size, image::PixelFormat format = {},
                              image::PixelFormat depthFormat = {});

} // namespace kivo::render
