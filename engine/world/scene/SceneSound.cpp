#include "engine/world/scene/Scene.h"
#include "engine/world/scene/SceneNode.h"
#include "engine/world/sound/SpeakerMgr.h"

namespace kivo::world {

void Scene::LoadSoundProject(const char *path) { speakers_->LoadEventProject(path); }

int Scene::GetSoundProjectCount() const { return speakers_->GetEventProjectCount(); }

audio::IEventProject *Scene::GetSoundProject(uint32_t index) const { return speakers_->GetEventProject(index); }

bool Scene::SetDefaultBgm(uint32_t slot, bool isCue, const char *name) {
    if (!speakers_->SetDefaultSound(slot, name, isCue)) return false;
    if (isActive_ && !speakers_->IsEnabled()) EnableSound(true);
    return true;
}

const char *Scene::GetDefaultBgm(uint32_t slot, bool &isCue) const {
    return speakers_->GetDefaultSoundName(slot, isCue);
}

void Scene::StopSounds() {
    EnableSound(false);
    speakers_->ClearSounds();
}

bool Scene::IsHeard() const { return isActive_ && speakers_->IsEnabled(); }

void Scene::EnableSound(bool enable) {
    speakers_->SetEnabled(enable);
    root_->ForEachSceneNode([&](SceneNode &node) { node.EnableReverbs(enable); });
}

} // namespace kivo::world
