#include "engine/render/extended/PlanarMirrorList.h"

#include "engine/render/FrameCounters.h"
#include "engine/render/extended/PlanarMirror.h"
#include "engine/render/pipeline/RenderStep.h"

#include <algorithm>
#include <utility>

namespace kivo::render {

PlanarMirrorList &PlanarMirrorList::Instance() {
    static PlanarMirrorList &list = *new PlanarMirrorList;
    return list;
}

void PlanarMirrorList::SetRegistered(PlanarMirror &mirror, bool on) {
    if (!on)
        std::erase(registered_, &mirror);
    else if (!std::ranges::count(registered_, &mirror))
        registered_.push_back(&mirror);
}

void PlanarMirrorList::OnDestroyed(PlanarMirror &mirror) {
    std::erase(registered_, &mirror);
    std::erase(all_, &mirror);
}

// Draws only once for all steps that were queued together, because a second step of the same view would find the
// mirrors empty.
void PlanarMirrorList::RenderAll() {
    if (registered_.empty() || std::exchange(drawnRun_, g_runNumber) == g_runNumber) return;
    const DeviceEvent event(u"Mirror");
    for (PlanarMirror *mirror : registered_) {
        if (mirror->IsEnabled()) mirror->RenderMirror();
        mirror->GetSceneContext().Reset();
    }
}

void PlanarMirrorList::EndViews() {
    for (PlanarMirror *mirror : all_)
        if (SceneContext &scene = mirror->GetSceneContext(); !scene.IsEmpty()) scene.Reset();
}

void PlanarMirrorList::Prerelease() {
    for (PlanarMirror *mirror : all_) {
        mirror->EnableTarget(false);
        mirror->SetBackgroundTexture(nullptr);
    }
}

} // namespace kivo::render
