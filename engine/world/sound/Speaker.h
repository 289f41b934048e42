#pragma once

#include "engine/audio/SoundTypes.h"
#include "engine/math3d/Vector.h"
#include "engine/world/objects/ObjectFactory.h"
#include "engine/world/sound/ISpeaker.h"
#include "engine/world/space/SpaceObject.h"

namespace kivo::audio {
class IAudioEvent;
class ICueMusic;
} // namespace kivo::audio

namespace kivo::world {

class Speaker final : public SpaceObject<ISpeaker> {
public:
    // Null if `object` is null or not a speaker.
    static Speaker *Of(ISpaceObject *object) {
        return object && object->GetTypeId() == TypeId::kSpeaker ? static_cast<Speaker *>(object) : nullptr;
    }

    // A standalone speaker plays independently of the ambience. Its events can only be heard within their range.
    void SetStandalone(bool standalone);
    // Off stops the speaker. On starts it if it is standalone.
    void SetEnabled(bool enable);
    // Does not pause cues.
    void SetPaused(bool paused);
    void SetEventParameter(const char *name, float value);
    // Volume and priority apply to the events, from their next start on.
    void SetVolume(float volume) { volume_ = volume; }
    void SetPriority(int priority) { priority_ = priority; }
    // The distances between which the sound fades out. False unless the main sound is a 3D sound.
    bool GetDistance(float &min, float &max) const;

    // Changes the ambience to `next`. If both have the same event or cue in a slot, it continues without interruption.
    void TransferTo(Speaker &next);

    const char *GetTypeName() const override { return "Speaker"; }
    uint32_t GetTypeId() const override { return TypeId::kSpeaker; }
    void OnMoved() override;

    bool Load(uint32_t slot, const char *resource, uint32_t soundFlags, AreaType area) override;
    bool LoadCue(uint32_t slot, const char *name) override;
    const char *GetEventName(uint32_t slot) const override;
    const char *GetCueName(uint32_t slot) const override;
    audio::ISound *GetSound() const override { return sound_.get(); }
    void Play() override;
    void Stop() override;
    bool IsPlaying() const override;
    void SetVelocity(const math3d::Vector3 &velocity) override { velocity_ = velocity; }
    uint32_t GetSoundFlags() const override { return soundFlags_; }
    void SetSoundFlags(uint32_t flags) override;
    bool Is3D() const override;
    void SetAreaType(AreaType type) override;
    GeoObject *GetArea() const override { return area_.get(); }

private:
    friend class SpeakerFactory;

    struct Slot {
        common::Held<audio::IAudioEvent> event;
        common::Held<audio::ICueMusic> cue;
    };

    explicit Speaker(bool standalone);
    ~Speaker() override;

    math3d::Vector3 GetPlace() const;
    void StartSound();
    void StartEvent(audio::IAudioEvent &event);

    common::Held<audio::ISound> sound_;
    Slot slots_[kSlotCount];
    std::unique_ptr<GeoObject> area_;
    math3d::Vector3 velocity_;
    uint32_t soundFlags_ = 0;
    int priority_ = audio::kOwnPriority;
    float volume_ = 1;
    float minDistance_ = -1, maxDistance_ = -1;
    bool isStandalone_;
};

// New speakers are silent and have no node; the caller owns them.
class SpeakerFactory final : public ObjectFactory {
public:
    static SpeakerFactory &Instance();

    // Creates a speaker with `name` in its main slot. Null if it cannot be loaded.
    Speaker *CreateSpeaker(const char *name, bool isCue, uint32_t soundFlags, bool standalone);
    Speaker *CreateEmptySpeaker(bool standalone = false);
    void Shutdown() override {}

private:
    SpeakerFactory() : ObjectFactory("Speaker", "Speaker") {}
};

} // namespace kivo::world
