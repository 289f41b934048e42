#include "engine/world/scene/Scene.h"
#include "engine/world/scene/SceneNode.h"
#include "engine/world/sound/AudioService.h"
#include "engine/world/sound/SpeakerMgr.h"

namespace kivo::world {

void Scene::LoadSoundProject(const char *path) { managers_.speakers->LoadEventProject(path); }

int Scene::GetSoundProjectCount() const { return managers_.speakers->GetEventProjectCount(); }

audio::IEventProject *Scene::GetSoundProject(uint32_t index) const {
    return managers_.speakers->GetEventProject(index);
}

bool Scene::SetDefaultBgm(uint32_t slot, bool isCue, const char *name) {
    if (!managers_.speakers->SetDefaultSound(slot, name, isCue)) return false;
    if (isActive_ && !managers_.speakers->IsEnabled()) EnableSound(true);
    return true;
}

const char *Scene::GetDefaultBgm(uint32_t slot, bool &isCue) const {
    return managers_.speakers->GetDefaultSoundName(slot, isCue);
}

void Scene::StopSounds() {
    EnableSound(false);
    managers_.speakers->ClearSounds();
    if (audio::IAudio *audio = GetReadyAudio()) audio->StopUnusedCues(); // because a load may follow in the same frame
}

bool Scene::IsHeard() const { return isActive_ && managers_.speakers->IsEnabled(); }

void Scene::EnableSound(bool enable) {
    managers_.speakers->SetEnabled(enable);
    root_->ForEachSceneNode([&](SceneNode &node) { node.EnableReverbs(enable); });
}

} // namespace kivo::world
