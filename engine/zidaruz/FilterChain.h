#pragma once

#include "engine/render/IRenderer.h"
#include "engine/render/material/IMaterial.h"

namespace kivo::zidaruz {

// The filters of one target. Its picture is copied into a texture; each filter but the last draws from one of two
// textures into the other, and the last into the target.
//
// A filter is a material on a quad that has its corners in clip space. The picture so far is its texture 0, on every
// device with (0, 0) at the top left; "inv_width" and "inv_height" are the size of a pixel there. Main thread.
class FilterChain {
public:
    FilterChain(render::IRenderer &renderer, render::TargetId target);
    ~FilterChain();

    // It is held.
    void Add(render::IMaterial &material);
    // The steps for this frame; none while the target is missing. A target of another size gets new textures.
    void Queue();

private:
    struct Filter {
        std::unique_ptr<render::IRenderContext> context;
        std::unique_ptr<render::ISceneContext> scene;
    };
    class Pictures;

    // False when there is nothing to draw with.
    bool FollowSize();

    render::IRenderer &renderer_;
    const render::TargetId target_;
    std::unique_ptr<Pictures> pictures_;
    std::vector<Filter> filters_;
};

} // namespace kivo::zidaruz
