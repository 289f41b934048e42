#pragma once

#include "engine/audio/FModSound.h"
#include "engine/audio/ISound.h"
#include "platform/sound/Channel.h"

namespace kivo::audio {

class Audio;

// Stores the sound's properties, and also applies them to its channel while it plays. A new channel gets the stored
// volume and position, but not the frequency and priority.
class Sound final : public ISound {
public:
    // Takes ownership of one reference to `data`.
    Sound(Audio &service, FModSound &data, GroupType group);

    void Release() override;
    uint32_t GetKey() const override { return data_.GetNameKey(); }
    uint32_t GetFlags() const override { return data_.flags; }
    bool PlaySound() override;
    void Stop() override;
    void SetPaused(bool paused) override { channel_.SetPaused(paused); }
    bool IsPlaying() const override { return channel_.IsPlaying(); }
    void Update() override {}
    uint32_t GetLength() const override { return data_.sound ? data_.sound->GetLength() : 0; }
    float GetFrequency() override;
    void SetFrequency(float frequency) override { channel_.SetFrequency(frequency_ = frequency); }
    float GetVolume() const override { return volume_; }
    void SetVolume(float volume) override { channel_.SetVolume(volume_ = volume); }
    int32_t GetPriority() const override { return priority_; }
    void SetPriority(int32_t priority) override { channel_.SetPriority(priority_ = priority); }
    void Set3DAttributes(const math3d::Vector3 &position, const math3d::Vector3 &velocity) override;
    bool Get3DMinMaxDistance(float &min, float &max) const override;
    const char *GetName() const override { return data_.GetName().c_str(); }
    void SetMute(bool mute) override { channel_.SetMute(mute); }

    const FModSound &GetData() const { return data_; }

private:
    bool Is3D() const { return data_.flags & kSound3D; }

    Audio &service_;
    FModSound &data_;
    const GroupType group_;
    platform::sound::Channel channel_;
    float volume_ = 1, frequency_;
    int32_t priority_ = platform::sound::Playback().priority;
    platform::sound::Vector position_, velocity_;
};

} // namespace kivo::audio
