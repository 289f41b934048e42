#include "platform/sound/Event.h"

#include "platform/sound/System.h"

namespace platform::sound {

void Event::InvalidateIfChanged(const std::optional<FileIdentity> &file) {
    if (!file || file == file_) return;
    file_ = file;
    sound_.reset(); // a channel that plays it keeps it
    failure_ = Result::Ok;
}

Result Event::Load() {
    if (sound_ || IsSilent()) return Result::Ok;
    if (failure_ != Result::Ok) return Result::EventFailed;
    // Events start in the middle of the game, and a second of Ogg takes 3 ms to decode. So stream long ones.
    constexpr float kMaxKeptLength = 3;
    const SoundMode mode{
        .isLooped = data_.isLooped, .is3D = data_.is3D, .longestKept = isStreamed_ ? 0 : kMaxKeptLength};
    return failure_ = system_.CreateSound(data_.file, mode, sound_);
}

int64_t Event::GetLength() {
    if (data_.isLooped) return -1;
    const Result reported = failure_;
    Load();
    failure_ = reported; // only Start reports it
    return sound_ ? sound_->GetLength() : 0;
}

void Event::FreeData() {
    if (sound_.use_count() == 1) sound_.reset();
    failure_ = Result::Ok;
}

EventInstance::EventInstance(Event &event, bool isOneShot) : event_(event) {
    const ClipData &data = event.data_;
    playback_ = {
        .group = &event.group_, .priority = data.priority, .isOneShot = isOneShot, .distances = data.distances};
    for (const ParameterData &parameter : data.parameters) values_.push_back(parameter.value);
    ApplyLevels();
}

Result EventInstance::Start(bool waits) {
    if (event_.IsSilent() || IsPlaying()) return Result::Ok;
    if (Result result = event_.Load(); result != Result::Ok) return result;
    playback_.waits = waits;
    return event_.system_.PlaySound(event_.sound_, playback_, channel_);
}

void EventInstance::SetPaused(bool isPaused) { channel_.SetPaused(playback_.isPaused = isPaused); }

Result EventInstance::SetVolume(float volume) {
    if (std::isnan(volume)) return Result::InvalidParameter;
    volume_ = Bound(volume, 0, 1);
    ApplyLevels();
    return Result::Ok;
}

Result EventInstance::Set3DAttributes(const Vector &position, const Vector &velocity) {
    if (!IsNumber(position) || !IsNumber(velocity)) return Result::InvalidParameter;
    playback_.position = position;
    playback_.velocity = velocity;
    channel_.Set3DAttributes(position, &velocity);
    return Result::Ok;
}

const ParameterData *EventInstance::FindParameter(std::string_view name) const {
    static const ParameterData any{.min = -INFINITY, .max = INFINITY};
    if (event_.IsSilent()) return &any;
    const std::vector<ParameterData> &parameters = event_.data_.parameters;
    const auto found = std::ranges::find(parameters, name, &ParameterData::name);
    return found == parameters.end() ? nullptr : &*found;
}

Result EventInstance::SetParameter(std::string_view name, float value) {
    const ParameterData *parameter = FindParameter(name);
    if (!parameter) return Result::NotFound;
    if (std::isnan(value)) return Result::InvalidParameter;
    if (event_.IsSilent()) return Result::Ok;
    values_[parameter - event_.data_.parameters.data()] = Bound(value, parameter->min, parameter->max);
    ApplyLevels();
    return Result::Ok;
}

void EventInstance::ApplyLevels() {
    playback_.volume = volume_ * event_.data_.volume;
    playback_.pitch = 1;
    for (size_t i = 0; i < values_.size(); ++i) {
        const ParameterData::Drives drives = event_.data_.parameters[i].drives;
        if (drives == ParameterData::Drives::Volume) playback_.volume *= values_[i];
        if (drives == ParameterData::Drives::Pitch) playback_.pitch *= values_[i];
    }
    channel_.SetVolume(playback_.volume);
    channel_.SetPitch(playback_.pitch);
}

} // namespace platform::sound
