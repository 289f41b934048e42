#include "engine/world/sound/SpeakerMgr.h"

#include "engine/audio/IEventProject.h"
#include "engine/game/ResourceFiles.h"
#include "engine/math3d/GeoObject.h"
#include "engine/world/sound/AudioService.h"
#include "engine/world/sound/Speaker.h"

#include <algorithm>

namespace kivo::world {

SpeakerMgr::SpeakerMgr(Scene &) : SimpleMgr("Speaker", TypeId::kSpeaker) {}

SpeakerMgr::~SpeakerMgr() = default;

void SpeakerMgr::LoadEventProject(const char *name) {
    audio::IAudio *audio = common::g_interfaces.audio;
    if (!name || !audio || !common::g_interfaces.resFileSystem) return;
    // If the project has been loaded before, the service returns the same object.
    audio::IEventProject *project = audio->LoadEvents(game::NormalizeResourcePath(name).c_str());
    if (project && !std::ranges::count(projects_, project)) projects_.push_back(project);
}

audio::IEventProject *SpeakerMgr::GetEventProject(uint32_t index) const {
    return index < projects_.size() ? projects_[index] : nullptr;
}

bool SpeakerMgr::SetDefaultSound(uint32_t slot, const char *name, bool isCue) {
    if (!default_) default_.reset(SpeakerFactory::Instance().CreateEmptySpeaker());
    const bool isLoaded = isCue ? default_->LoadCue(slot, name)
                                : default_->Load(slot, name, audio::kSoundLooped | audio::kSound2D, AreaType::None);
    if (isLoaded && current_ == default_.get()) default_->Play();
    return isLoaded;
}

const char *SpeakerMgr::GetDefaultSoundName(uint32_t slot, bool &isCue) const {
    if (!default_) return nullptr;
    const char *event = default_->GetEventName(slot);
    isCue = !event || !*event;
    return isCue ? default_->GetCueName(slot) : event;
}

void SpeakerMgr::ClearSounds() {
    default_.reset();
    current_ = nullptr;
    projects_.clear();
}

void SpeakerMgr::SetEnabled(bool enable) {
    isEnabled_ = enable;
    // Stop the ambience, because the next update would start it a second time.
    if (Speaker *ambience = std::exchange(current_, nullptr); ambience && enable) ambience->Stop();
    if (default_) default_->SetEnabled(enable);
    ObjectQuery query([&](ISpaceObject &speaker, int) { Speaker::Of(&speaker)->SetEnabled(enable); });
    QueryObjects(query);
}

bool SpeakerMgr::RemoveObject(ISpaceObject *object) {
    if (!SimpleMgr::RemoveObject(object)) return false;
    if (object == current_) std::exchange(current_, nullptr)->Stop();
    return true;
}

void SpeakerMgr::Update() {
    audio::IAudio *audio = GetReadyAudio();
    if (!audio || !isEnabled_) return;
    math3d::Vector3 listener;
    audio->Get3DAttribute(&listener, nullptr, nullptr, nullptr);
    Speaker *chosen = default_.get();
    ObjectQuery choose([&](ISpaceObject &object, int) {
        Speaker *speaker = Speaker::Of(&object);
        if (speaker->GetArea() && speaker->GetArea()->Contains(listener)) chosen = speaker;
    });
    QueryObjects(choose);

    Speaker *before = std::exchange(current_, chosen);
    if (before == chosen) return;
    if (before && chosen)
        before->TransferTo(*chosen);
    else if (before)
        before->Stop();
    else
        chosen->Play();
}

} // namespace kivo::world
