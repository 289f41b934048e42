#include "engine/world2d/objects/SceneObj2d.h"

#include "engine/common/FrameTimeControl.h"
#include "engine/render/IRenderer.h"
#include "engine/world/scene/IScene.h"
#include "engine/world2d/draw/RenderQueue2D.h"

namespace kivo::world2d {

// Both end with the scene's call, which may be the end of this object.

void SceneObj2d::Update() {
    world::IScene *scene = FindScene();
    if (!scene || scene->IsActive()) return; // the world does it
    const uint32_t count = scene->GetUpdateCount();
    if (std::exchange(updateCount_, count) != count) return; // a script does, or another canvas
    ++updateCount_;
    scene->Update(float(FrameTimeControl::GetFrameTime()));
}

void SceneObj2d::Render(RenderQueue2D &queue) {
    world::IScene *scene = FindScene();
    const render::IRenderTarget *window = common::g_interfaces.renderer->GetRenderTarget(render::kBackBuffer);
    if (!scene || !window) return;
    queue.EndPass();
    const auto slice = float(std::min(s_nextSlice++, s_count - 1));
    render::Viewport viewport = window->GetViewport();
    viewport.minDepth = 1 - (slice + 1) / float(s_count);
    viewport.maxDepth = 1 - slice / float(s_count);
    // The active scene has written depths all over the range, and must not hide this one.
    scene->Render({.id = render::kBackBuffer, .viewport = &viewport, .clearDepth = true});
}

} // namespace kivo::world2d
