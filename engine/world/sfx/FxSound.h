#pragma once

#include "engine/audio/IAudioEvent.h"
#include "engine/audio/IEventProject.h"
#include "engine/audio/ISound.h"
#include "engine/common/memory/Held.h"
#include "engine/world/sfx/SfxBase.h"
#include "engine/world/space/ISceneListener.h"

#include <memory>

namespace kivo::world {

// Base class of effects that play a sound at their node. The sound pauses while the scene is inactive. Without an audio
// service the effect runs silently.
class FxSound : public SfxBase, public ISceneListener {
public:
    bool InitFromData(const SfxBaseData &record, int level) override;

protected:
    template <class Source>
    using Owned = common::Held<Source>;

    using SfxBase::SfxBase;
    template <class Source>
    void Place(Source &source) const;
};

// A sound file, which loops if its group does.
class FxSoundWav final : public FxSound {
public:
    FxSoundWav() : FxSound(SfxType::SoundCommon) {}

    bool InitFromData(const SfxBaseData &record, int level) override;
    void ReleaseResources() override { sound_.reset(); }
    void OnEnterScene(IScene &scene) override;
    void OnLeaveScene(IScene &scene) override;
    void OnSceneActive(bool isActive) override;

private:
    void AdvanceTime() override;
    void OnStateChanged(SfxState old) override;

    Owned<audio::ISound> sound_;
};

// Plays an event of an audio project. The event's length becomes the effect's life span. An event that ends by itself
// is allowed to finish when the effect dies out; only Shutdown cuts it off.
class FxSoundFmod final : public FxSound {
public:
    FxSoundFmod() : FxSound(SfxType::SoundFmod) {}

    bool InitFromData(const SfxBaseData &record, int level) override;
    void ReleaseResources() override;
    void OnLeaveScene(IScene &scene) override;
    void OnSceneActive(bool isActive) override;
    void SetSoundPriority(int priority) override { priority_ = priority; }
    void SetVolume(float volume) override { volume_ = volume; }
    float GetVolume() const override { return volume_; }

private:
    void AdvanceTime() override;
    void OnStateChanged(SfxState old) override;
    bool CanFinish() const override { return !event_ || !event_->IsPlaying(); }
    void CreateEvent();

    Owned<audio::IEventProject> project_;
    Owned<audio::IAudioEvent> event_;
    float volume_ = 1;
    int priority_ = audio::kOwnPriority;
};

} // namespace kivo::world
