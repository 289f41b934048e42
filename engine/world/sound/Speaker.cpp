#include "engine/world/sound/Speaker.h"

#include "engine/audio/IAudioEvent.h"
#include "engine/audio/ICueMusic.h"
#include "engine/audio/ISound.h"
#include "engine/framework/Path.h"
#include "engine/math3d/GeoObject.h"
#include "engine/world/sound/AudioService.h"

#include <algorithm>
#include <cstring>

namespace kivo::world {

using math3d::Vector3;

namespace {

bool IsSameName(const char *a, const char *b) { return a && b && std::strcmp(a, b) == 0; }

std::unique_ptr<GeoObject> NewArea(AreaType type) {
    if (type == AreaType::Sphere) return std::make_unique<GeoSphere>();
    if (type == AreaType::Cylinder) return std::make_unique<GeoCylinder>();
    if (type == AreaType::Box) return std::make_unique<GeoCuboid>();
    return nullptr;
}

} // namespace

Speaker::Speaker(bool standalone) : isStandalone_(standalone) {}

Speaker::~Speaker() { SpeakerFactory::Instance().RemoveLive(*this); }

// --- Contents

bool Speaker::Load(uint32_t slot, const char *resource, uint32_t soundFlags, AreaType area) {
    if (slot >= kSlotCount) return false;
    soundFlags_ = soundFlags;
    sound_.reset();
    slots_[slot] = {};
    if (!resource || !*resource) return true;
    audio::IAudio *audio = GetReadyAudio();
    if (!audio) {
        common::LogWarning("Failed to load audio resource: %s! Audio module not loaded.", resource);
        return false;
    }

    const bool setsReach = slot == kMainSlot && !area_;
    if (!framework::ExtensionOf(resource).empty()) {
        sound_.reset(audio->CreateSound(resource, soundFlags, audio::GroupType::Scene));
        if (sound_ && setsReach) sound_->Get3DMinMaxDistance(minDistance_, maxDistance_);
        return bool(sound_);
    }
    audio::IAudioEvent *event = audio->CreateEvent(resource);
    if (!event) return false;
    slots_[slot].event.reset(event);
    event->SetDistanceCull(isStandalone_);
    if (setsReach && event->Is3D())
        event->Get3DMinMaxDistance(minDistance_, maxDistance_);
    else if (setsReach)
        SetAreaType(area);
    return true;
}

bool Speaker::LoadCue(uint32_t slot, const char *name) {
    if (slot >= kSlotCount) return false;
    slots_[slot] = {};
    if (!name || !*name) return true;
    if (audio::IAudio *audio = GetReadyAudio()) slots_[slot].cue.reset(audio->GetCue(name));
    if (!slots_[slot].cue) return false;
    SetAreaType(AreaType::Cylinder);
    sound_.reset();
    return true;
}

const char *Speaker::GetEventName(uint32_t slot) const {
    return slot < kSlotCount && slots_[slot].event ? slots_[slot].event->GetFullName() : nullptr;
}

const char *Speaker::GetCueName(uint32_t slot) const {
    return slot < kSlotCount && slots_[slot].cue ? slots_[slot].cue->GetName() : nullptr;
}

void Speaker::SetSoundFlags(uint32_t flags) {
    using audio::kSound2D, audio::kSound3D;
    if (!sound_) return;
    if (!area_ && (soundFlags_ & kSound3D)) SetAreaType(AreaType::Sphere);
    if (((soundFlags_ & kSound3D) && (flags & kSound2D)) || ((soundFlags_ & kSound2D) && (flags & kSound3D)))
        common::LogError("Change between 2D/3D sound may cause error!");
}

bool Speaker::Is3D() const {
    if (sound_) return sound_->GetFlags() & audio::kSound3D;
    return slots_[kMainSlot].event && slots_[kMainSlot].event->Is3D();
}

bool Speaker::GetDistance(float &min, float &max) const {
    if (minDistance_ < 0 || maxDistance_ < 0) return false;
    min = minDistance_;
    max = maxDistance_;
    return true;
}

// --- Position

void Speaker::SetAreaType(AreaType type) {
    if (area_ && int(area_->GetType()) == int(type)) return;
    std::unique_ptr<GeoObject> area = NewArea(type);
    if (area && area_) area->SetTransform(area_->GetTransform());
    if (area && GetSpaceNode()) area->SetTransform(GetSpaceNode()->GetWorldMatrix());
    area_ = std::move(area);
}

Vector3 Speaker::GetPlace() const {
    constexpr Vector3 kOutOfHearing = {100000, 100000, 100000};
    return GetSpaceNode() ? GetSpaceNode()->GetWorldPosition() : kOutOfHearing;
}

void Speaker::OnMoved() {
    if (!GetSpaceNode()) return;
    const Vector3 position = GetPlace();
    if (sound_) sound_->Set3DAttributes(position, velocity_);
    for (const Slot &slot : slots_)
        if (slot.event) slot.event->Set3DAttributes(position, velocity_);
    if (area_) area_->SetTransform(GetSpaceNode()->GetWorldMatrix());
}

// --- Playing

void Speaker::StartSound() {
    sound_->PlaySound();
    sound_->Set3DAttributes(GetPlace(), {});
}

void Speaker::StartEvent(audio::IAudioEvent &event) {
    event.Play(priority_);
    event.SetVolume(volume_);
}

void Speaker::Play() {
    if (sound_) StartSound();
    for (const auto &[event, cue] : slots_) {
        if (event) {
            StartEvent(*event);
            event->Set3DAttributes(GetPlace(), {});
            if (isStandalone_) event->SetDistanceCull(true);
        }
        if (cue) cue->SetActive(true);
    }
}

void Speaker::Stop() {
    if (sound_) sound_->Stop();
    for (const auto &[event, cue] : slots_) {
        if (event) event->Stop();
        if (event && isStandalone_) event->SetDistanceCull(false);
        if (cue) cue->SetActive(false);
    }
}

void Speaker::TransferTo(Speaker &next) {
    if (sound_) sound_->Stop();
    for (uint32_t i = 0; i < kSlotCount; ++i) {
        Slot &own = slots_[i];
        // Give `next` the object that is playing, because it has to stop it later.
        if (IsSameName(GetEventName(i), next.GetEventName(i)))
            std::swap(own.event, next.slots_[i].event);
        else if (own.event)
            own.event->Stop();
        if (IsSameName(GetCueName(i), next.GetCueName(i)))
            std::swap(own.cue, next.slots_[i].cue);
        else if (own.cue)
            own.cue->SetActive(false);
    }

    if (next.sound_) next.StartSound();
    for (uint32_t i = 0; i < kSlotCount; ++i) {
        const auto &[event, cue] = next.slots_[i];
        if (event && !IsSameName(GetEventName(i), next.GetEventName(i))) next.StartEvent(*event);
        if (cue && !IsSameName(GetCueName(i), next.GetCueName(i))) cue->SetActive(true);
    }
    OnMoved();
    next.OnMoved();
}

bool Speaker::IsPlaying() const {
    const auto plays = [](const Slot &slot) {
        return (slot.event && slot.event->IsPlaying()) || (slot.cue && slot.cue->IsActive());
    };
    return (sound_ && sound_->IsPlaying()) || std::ranges::any_of(slots_, plays);
}

void Speaker::SetPaused(bool paused) {
    if (sound_) sound_->SetPaused(paused);
    for (const Slot &slot : slots_)
        if (slot.event) paused ? slot.event->Pause() : slot.event->Resume();
}

void Speaker::SetStandalone(bool standalone) {
    isStandalone_ = standalone;
    for (const Slot &slot : slots_)
        if (slot.event) slot.event->SetDistanceCull(standalone);
}

void Speaker::SetEnabled(bool enable) {
    if (!enable)
        Stop();
    else if (isStandalone_)
        Play();
}

void Speaker::SetEventParameter(const char *name, float value) {
    for (const Slot &slot : slots_)
        if (slot.event) slot.event->SetParameter(name, value);
}

// --- The factory

SpeakerFactory &SpeakerFactory::Instance() {
    static auto &factory = *new SpeakerFactory;
    return factory;
}

Speaker *SpeakerFactory::CreateEmptySpeaker(bool standalone) {
    auto *speaker = new Speaker(standalone);
    Adopt(*speaker);
    return speaker;
}

Speaker *SpeakerFactory::CreateSpeaker(const char *name, bool isCue, uint32_t soundFlags, bool standalone) {
    common::Held<Speaker> speaker(CreateEmptySpeaker(standalone));
    const bool isLoaded = isCue ? speaker->LoadCue(Speaker::kMainSlot, name)
                                : speaker->Load(Speaker::kMainSlot, name, soundFlags, AreaType::None);
    return isLoaded ? speaker.release() : nullptr;
}

} // namespace kivo::world
