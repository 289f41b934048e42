#pragma once

#include "engine/render/IRenderer.h"
#include "engine/render/material/IMaterial.h"

namespace kivo::zidaruz {

// The filters of one render target. First the target's picture is copied to a texture. Then each filter draws from one
// of two textures to the other, and the last filter draws to the target.
//
// A filter is a material on a quad with its corners in clip space. Its texture 0 contains the picture so far, with (0,
// 0) at the top left on every device. "inv_width" and "inv_height" are the size of a pixel in it. Main thread only.
class FilterChain {
public:
    FilterChain(render::IRenderer &renderer, render::TargetId target);
    ~FilterChain();

    // Keeps a reference to the material.
    void Add(render::IMaterial &material);
    // Queues the render steps for this frame. Does nothing while the target is missing. If the target's size has
    // changed, creates new textures.
    void Queue();

private:
    struct Filter {
        std::unique_ptr<render::IRenderContext> context;
        std::unique_ptr<render::ISceneContext> scene;
    };
    class Pictures;

    // Creates new textures if the target's size has changed. False if the filters cannot be drawn.
    bool UpdateSize();

    render::IRenderer &renderer_;
    const render::TargetId target_;
    std::unique_ptr<Pictures> pictures_;
    std::vector<Filter> filters_;
};

} // namespace kivo::zidaruz
