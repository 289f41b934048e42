#include "engine/zidaruz/AttachedScenes.h"

#include "engine/common/Truncate.h"
#include "engine/kvimage/PixelFormats.h"
#include "engine/render/ID3DDevice.h"
#include "engine/render/IRenderer.h"
#include "engine/world/IWorld.h"
#include "engine/world/scene/IScene.h"

namespace kivo::zidaruz {

using common::g_interfaces;

namespace {

// Limits the result, because the fractions come from scripts.
int32_t ToPixels(float value) {
    constexpr int32_t kFarthest = 1 << 20;
    return common::TruncateWithin(value, -kFarthest, kFarthest);
}

} // namespace

int AttachedScenes::Attach(world::IScene *scene, const FrameRect &rect) {
    render::IRenderer *renderer = g_interfaces.renderer;
    const uint8_t target = renderer ? renderer->CreateTextureTargetWithDepth(nullptr, nullptr, image::PF_D24S8) : 0;
    if (!target) return -1;
    entries_.push_back({scene, scene ? scene->GetSerial() : 0, target, rect});
    return int(entries_.size()) - 1;
}

void AttachedScenes::DetachLast() {
    if (entries_.empty()) return;
    if (g_interfaces.renderer) g_interfaces.renderer->ReleaseRenderTarget(entries_.back().target);
    entries_.pop_back();
}

void AttachedScenes::DetachAll() {
    while (!entries_.empty()) DetachLast();
}

// Uses an index and copies the entries, because drawing a scene may run scripts that attach or detach scenes.
void AttachedScenes::Render(float frameWidth, float frameHeight) const {
    for (size_t index = 0; index < entries_.size(); ++index) {
        const auto [scene, serial, target, rect] = entries_[index];
        const render::Viewport viewport{ToPixels(rect.left * frameWidth), ToPixels(rect.top * frameHeight),
                                        ToPixels((rect.right - rect.left) * frameWidth),
                                        ToPixels((rect.bottom - rect.top) * frameHeight)};
        const bool lives = scene && g_interfaces.world->FindScene(serial) == scene;
        if (lives && viewport.width > 0 && viewport.height > 0) scene->Render({target, &viewport, true, 1});
    }
}

} // namespace kivo::zidaruz
