#include "engine/world/sfx/FxSound.h"

#include "engine/audio/IAudio.h"
#include "engine/world/scene/IScene.h"
#include "engine/world/sfx/SfxGroup.h"
#include "engine/world/sfx/data/SoundFxData.h"

namespace kivo::world {

namespace {

constexpr uint32_t kMuted = 0x10000000; // flag of the group's node
constexpr float kMinLife = 0.1f;        // seconds; for events of length 0

// Null unless the audio service is running.
audio::IAudio *GetAudio() {
    audio::IAudio *service = common::g_interfaces.audio;
    return service && service->IsInitialized() ? service : nullptr;
}

} // namespace

bool FxSound::InitFromData(const SfxBaseData &record, int level) {
    if (!SfxBase::InitFromData(record, level)) return false;
    if (!GetRecord<SoundBaseFxData>().fileName.empty()) return true;
    common::LogError("sfx sound file path empty %s : %s", root_->GetFileName().c_str(), record.name.c_str());
    return false;
}

template <class Source>
void FxSound::Place(Source &source) const {
    source.Set3DAttributes(GetSpaceNode()->GetWorldPosition(), GetRecord<SoundBaseFxData>().velocity);
}

// --- FxSoundWav

bool FxSoundWav::InitFromData(const SfxBaseData &base, int level) {
    if (!FxSound::InitFromData(base, level)) return false;
    if (!GetAudio()) return true;
    const auto &record = GetRecord<SoundWavFxData>();
    uint32_t flags = audio::kSound3D;
    if (root_->IsLoop()) flags |= audio::kSoundLooped;
    if (record.isStream) flags |= audio::kSoundStream;
    sound_.reset(GetAudio()->CreateSound(record.fileName.c_str(), flags, audio::GroupType::Scene));
    if (!sound_) return false;
    sound_->SetVolume(record.volume);
    Place(*sound_);
    return true;
}

void FxSoundWav::OnStateChanged(SfxState old) {
    if (!sound_) return;
    if (!IsPlaying()) return sound_->Stop();
    // Dying out after having played: the sound is still running, do not start it again.
    if (state_ == SfxState::ShuttingDown && old == SfxState::Active) return;
    Place(*sound_);
    sound_->PlaySound();
}

void FxSoundWav::OnEnterScene(IScene &scene) {
    FxSound::OnEnterScene(scene);
    if (!sound_ || !IsPlaying() || !root_->IsLoop()) return;
    sound_->PlaySound();
    if (!scene.IsActive()) sound_->SetPaused(true);
}

// Outside a scene the effect is not updated, so nothing would ever stop the sound.
void FxSoundWav::OnLeaveScene(IScene &scene) {
    if (sound_ && sound_->IsPlaying()) sound_->Stop();
    FxSound::OnLeaveScene(scene);
}

void FxSoundWav::OnSceneActive(bool isActive) {
    if (sound_ && sound_->IsPlaying()) sound_->SetPaused(!isActive);
}

void FxSoundWav::AdvanceTime() {
    FxSound::AdvanceTime();
    if (sound_ && sound_->IsPlaying()) Place(*sound_);
}

// --- FxSoundFmod

bool FxSoundFmod::InitFromData(const SfxBaseData &record, int level) {
    return FxSound::InitFromData(record, level) && !GetRecord<SoundFmodFxData>().eventName.empty();
}

void FxSoundFmod::ReleaseResources() {
    event_.reset();
    project_.reset();
}

void FxSoundFmod::OnLeaveScene(IScene &scene) {
    ReleaseResources();
    FxSound::OnLeaveScene(scene);
}

void FxSoundFmod::OnSceneActive(bool isActive) {
    if (event_ && event_->IsPlaying()) isActive ? event_->Resume() : event_->Pause();
}

void FxSoundFmod::CreateEvent() {
    const auto &record = GetRecord<SoundFmodFxData>();
    if (volume_ < math3d::kTolerance || !GetAudio()) return;
    if (!project_) project_.reset(GetAudio()->LoadEvents(record.fileName.c_str()));
    if (project_) event_.reset(GetAudio()->CreateEvent(record.eventName.c_str()));
    if (!event_) return;
    if (!record.useFmodSetting) event_->Set3DMinMaxDistance(record.minDis, record.maxDis);
    if (const float length = event_->GetLength(); length >= 0) lifeSpan_ = length > 0 ? length : kMinLife;
}

void FxSoundFmod::OnStateChanged(SfxState) {
    if (const ISpaceNode *group = root_->GetSpaceNode(); group && (group->GetFlag() & kMuted)) volume_ = 0;
    if (state_ == SfxState::Active && !event_) CreateEvent();
    if (!event_) return;

    if (state_ == SfxState::Active) {
        Place(*event_);
        event_->Play(priority_);
        event_->SetVolume(volume_);
        event_->SetDistanceCull(false);
    } else if (state_ != SfxState::Shutdown && event_->GetLength() > 0 && !event_->IsLooped()) {
        event_.release()->SetAutoRelease();
    } else {
        event_->Stop();
        if (state_ == SfxState::Shutdown) event_.reset();
    }
}

void FxSoundFmod::AdvanceTime() {
    FxSound::AdvanceTime();
    if (!event_ || !event_->IsPlaying()) return;
    const auto &record = GetRecord<SoundFmodFxData>();
    event_->SetVolume(volume_ * (record.useFmodSetting ? 1 : record.volumeFrame.Sample(LifeFraction())));
    Place(*event_);
}

} // namespace kivo::world
