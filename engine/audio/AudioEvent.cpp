#include "engine/audio/AudioEvent.h"

#include "engine/audio/Audio.h"
#include "engine/audio/EventProject.h"
#include "engine/common/Hash.h"
#include "engine/common/log/LogPrint.h"

namespace kivo::audio {

using common::LogError;

AudioEvent::AudioEvent(Audio &service, EventProject &project, sound::Event &info, const char *path, bool oneShot)
    : service_(service), project_(project), info_(info), oneShot_(oneShot),
      fullName_(std::string(project.GetName()) + '/' + path), hash_(common::HashString(fullName_.c_str())) {}

void AudioEvent::Release() {
    const EndEvent unposted = TakeEndEvent(); // deleted at the end of this function, because this may run script code
    project_.RemoveEvent(*this);
}

void AudioEvent::SetAutoRelease() {
    if (IsLooped() && !oneShot_) return LogError("looping audio event can not be auto releasing!");
    autoRelease_ = true;
}

bool AudioEvent::Play(int priority, std::optional<float> volume, bool waits) {
    EventHistory &history = service_.GetEventHistory();
    if (priority < 0 && instance_ && history.IsRepeat(hash_)) return false;
    if (!service_.CanStartEvent(priority < 0 ? GetPriority() : priority)) return false;
    if (!instance_ && !GetResource()) return false;

    if (!instance_->IsPaused()) instance_->Stop();
    if (volume) SetVolume(*volume);
    if (instance_->Start(waits) != sound::Result::Ok) return false;
    instance_->SetPaused(false);
    history.AddPlayed(hash_, fullName_);
    return true;
}

bool AudioEvent::GetResource() {
    constexpr const char *kWhere = "AudioEvent::GetResource";
    if (!instance_) {
        if (!Succeeds(kWhere, info_.Load(), GetName())) return false;
        CheckFModResult(kWhere, instance_.emplace(info_, oneShot_).Set3DAttributes(position_, velocity_), GetName());
    }
    service_.GetEventHistory().AddInstance(hash_);
    return true;
}

bool AudioEvent::Stop() {
    const bool hadInstance = instance_.has_value();
    instance_.reset();
    return hadInstance;
}

void AudioEvent::Pause() {
    if (instance_) instance_->SetPaused(true);
}

void AudioEvent::Resume() {
    if (instance_) instance_->SetPaused(false);
}

void AudioEvent::SetVolume(float volume) {
    if (instance_) CheckFModResult("AudioEvent::SetVolume", instance_->SetVolume(volume), GetName());
}

bool AudioEvent::SetParameter(const char *parameter, float value) {
    const sound::ParameterData *range = parameter && GetResource() ? instance_->FindParameter(parameter) : nullptr;
    if (!range) return false;
    if (value < range->min || value > range->max) {
        LogError("%s set event parameter %s value %f invalid, value should in range [%f, %f]", GetFullName(), parameter,
                 value, range->min, range->max);
        return false;
    }
    return Succeeds("event set parameter value", instance_->SetParameter(parameter, value), GetName());
}

void AudioEvent::KeyOff(const char *parameter) {
    if (instance_ && parameter && instance_->FindParameter(parameter)) instance_->KeyOff();
}

bool AudioEvent::Set3DAttributes(const math3d::Vector3 &position, const math3d::Vector3 &velocity) {
    if (!IsNumber(ToLayer(position))) {
        LogError("Invalid audio event position: %f, %f, %f", position.x, position.y, position.z);
        return false;
    }
    position_ = ToLayer(position);
    velocity_ = ToLayer(velocity);
    return !instance_ ||
           Succeeds("AudioEvent::Set3DAttributes", instance_->Set3DAttributes(position_, velocity_), GetName());
}

bool AudioEvent::Get3DMinMaxDistance(float &min, float &max) const {
    if (!Is3D()) return false;
    min = info_.GetData().distances.min;
    max = info_.GetData().distances.max;
    return true;
}

bool AudioEvent::Set3DMinMaxDistance(float min, float max) {
    if (Is3D() && min >= 0 && max >= 0) info_.SetDistances({min, max});
    return Is3D();
}

float AudioEvent::GetLength() const {
    const float milliseconds = float(info_.GetLength());
    return milliseconds > 0 ? milliseconds * 0.001f : milliseconds;
}

IEventProject *AudioEvent::GetProject() const { return &project_; }

bool AudioEvent::Update(const sound::Vector &listener) {
    const bool isPlaying = IsPlaying();
    if (autoRelease_ && !isPlaying) return false;
    if (!distanceCull_ || !Is3D()) return true;
    if (!(Distance(listener, position_) <= info_.GetData().distances.max))
        instance_.reset();
    else if (!isPlaying && IsLooped())
        Play(kOwnPriority, {}, !service_.CanStartEvent(GetPriority() + 1)); // takes no channel from equal sounds
    return true;
}

} // namespace kivo::audio
