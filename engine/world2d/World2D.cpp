/*
 * Owns the canvases of the 2D world and the drawing pools they share, and creates images, sprites,
 * and emitters for callers. The pools decide whether the world is open: Init makes them if there
 * is a renderer, Shutdown drops them, and without them CreateCanvas returns null and Draw does
 * nothing. Update and Draw walk the same list, in which RemoveCanvas leaves a null for the next
 * walk to clear away.
 */
#include "engine/world2d/World2D.h"

#include "engine/render/IRenderer.h"
#include "engine/utils/profiling/IMemMonitor.h"
#include "engine/world2d/draw/QuadBatchPool2D.h"
#include "engine/world2d/draw/VertexPoolMgr.h"
#include "engine/world2d/objects/Image2D.h"
#include "engine/world2d/objects/SceneObj2d.h"
#include "engine/world2d/objects/Sprite2D.h"
#include "engine/world2d/particle/Emitter2D.h"
#include "engine/world2d/tree/Canvas.h"

namespace kivo::world2d {

World2D::World2D() = default;
World2D::~World2D() = default;

World2D &World2D::Instance() {
    static World2D world;
    return world;
}

bool World2D::Init() {
    // Without a renderer this still succeeds, but the world stays closed. A second call keeps the
    // existing pools.
    if (render::IRenderer *renderer = common::g_interfaces.renderer; renderer && !IsOpen()) {
        pools_ = std::make_unique<VertexPoolMgr>(*renderer);
        batches_ = std::make_unique<QuadBatchPool2D>(*renderer);
    }
    return true;
}

void World2D::Shutdown() {
    // Canvases are emptied while the pools still exist. They stay in the list, so their owners can
    // still release them through RemoveCanvas.
    ForEachCanvas([](Canvas &canvas) { canvas.Shutdown(); });
    batches_.reset();
    pools_.reset();
}

// Keeps each canvas alive while it is visited: a 3D scene in a canvas may run script code, which may create and release
// canvases.
template <class Visit>
void World2D::ForEachCanvas(Visit visit) {
    std::erase(canvases_, nullptr);
    // The size is read again in each step, since a visit may append a canvas and move the vector's
    // storage. A canvas added that way is visited in the same walk.
    for (size_t i = 0; i < canvases_.size(); ++i)
        if (const std::shared_ptr<Canvas> canvas = canvases_[i]) visit(*canvas);
}

void World2D::Update() {
    ForEachCanvas([](Canvas &canvas) { canvas.Update(); });
}

void World2D::Draw() {
    if (!IsOpen()) return;
    batches_->RecycleAll();
    SceneObj2d::RestartSlices();
    // Two walks, so that GUI canvases are drawn after the others, whatever the order of creation.
    for (const bool isGui : {false, true}) {
        common::g_interfaces.renderer->BeginFramePart(isGui ? render::FramePart::Ui : render::FramePart::Canvases);
        ForEachCanvas([isGui](Canvas &canvas) {
            if (canvas.IsGui() == isGui) canvas.Draw();
        });
    }
}

ICanvas *World2D::CreateCanvas() {
    return IsOpen() ? canvases_.emplace_back(std::make_shared<Canvas>()).get() : nullptr;
}

void World2D::RemoveCanvas(Canvas &canvas) {
    // The canvas must still be in the list. Its entry is emptied rather than erased, because a
    // walk may be in progress and its index must not skip a neighbor.
    std::ranges::find(canvases_, &canvas, &std::shared_ptr<Canvas>::get)->reset();
}

Image2D *World2D::CreateImage(render::ITexture &texture, const math3d::Rect &uv, const char *name) {
    const utils::ScopedMemMonitor monitor("Create World2d Image with UV \"%s\"", name ? name : "");
    return new Image2D(texture, uv, name);
}

Image2D *World2D::CreateImage(render::ITexture &texture, const char *name) {
    const utils::ScopedMemMonitor monitor("Create World2d Image \"%s\"", name ? name : "");
    return new Image2D(texture, render::kWholeTexture, name);
}

Sprite2D *World2D::CreateSprite(const char *path, const char *name) {
    const utils::ScopedMemMonitor monitor("Create World2d Sprite \"%s\"", name ? name : "");
    auto *sprite = new Sprite2D(name);
    // A null or empty path gives a sprite with nothing loaded.
    if (path && *path) sprite->LoadFile(path);
    return sprite;
}

Emitter2D *World2D::CreateEmitter(const char *name) {
    const utils::ScopedMemMonitor monitor("Create World2d Emitter \"%s\"", name ? name : "");
    return new Emitter2D(name);
}

} // namespace kivo::world2d
