#include "engine/audio/Sound.h"

#include "engine/audio/Audio.h"

#include <utility>

namespace kivo::audio {

Sound::Sound(Audio &service, FModSound &data, GroupType group)
    : service_(service), data_(data), group_(group), frequency_(float(data.sound->rate)) {}

void Sound::Release() {
    service_.ReleaseSound(*this);
    delete this;
}

bool Sound::PlaySound() {
    Stop();
    sound::System *system = service_.GetFModSystem();
    if (!system) return false;
    const sound::Playback playback{
        .group = service_.GetGroupByType(group_), .volume = volume_, .position = position_, .velocity = velocity_};
    return Succeeds("Sound::PlaySound", system->PlaySound(data_.sound, playback, channel_));
}

void Sound::Stop() { std::exchange(channel_, {}).Stop(); }

float Sound::GetFrequency() {
    channel_.GetFrequency(frequency_);
    return frequency_;
}

// A change of the velocity only takes effect at the next start.
void Sound::Set3DAttributes(const math3d::Vector3 &position, const math3d::Vector3 &velocity) {
    position_ = ToLayer(position);
    velocity_ = ToLayer(velocity);
    if (Is3D()) channel_.Set3DAttributes(position_, nullptr);
}

bool Sound::Get3DMinMaxDistance(float &min, float &max) const {
    if (!Is3D()) return false;
    constexpr sound::Distances ofFiles;
    min = ofFiles.min;
    max = ofFiles.max;
    return true;
}

} // namespace kivo::audio
