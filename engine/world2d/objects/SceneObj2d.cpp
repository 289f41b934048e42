#include "engine/world2d/objects/SceneObj2d.h"

#include "engine/common/FrameTimeControl.h"
#include "engine/render/IRenderer.h"
#include "engine/world/scene/IScene.h"
#include "engine/world2d/draw/RenderQueue2D.h"

namespace kivo::world2d {

// In both functions, the call of the scene comes last, because it may delete this object.

void SceneObj2d::Update() {
    world::IScene *scene = FindScene();
    if (!scene || scene->IsActive()) return; // the world updates it
    const uint32_t count = scene->GetUpdateCount();
    if (std::exchange(updateCount_, count) != count) return; // a script or another canvas updates it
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
    // The active scene has used the whole depth range. Clear it, so that the active scene does not hide this one.
    scene->Render({.id = render::kBackBuffer, .viewport = &viewport, .clearDepth = true});
}

} // namespace kivo::world2d
