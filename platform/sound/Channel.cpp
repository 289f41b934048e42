#include "platform/sound/Channel.h"

#include "platform/sound/ChannelTable.h"

namespace platform::sound {

using Slot = ChannelTable::Slot;

Result ChannelGroup::SetVolume(float volume) {
    if (std::isnan(volume)) return Result::InvalidParameter;
    table_.ChangeAll([&] { volume_ = Bound(volume, 0, 1); });
    return Result::Ok;
}

void ChannelGroup::SetMute(bool isMute) {
    table_.ChangeAll([&] { isMute_ = isMute; });
}

void ChannelGroup::SetPaused(bool isPaused) {
    table_.ChangeAll([&] { lastHeld_ = isPaused ? table_.GetStartCount() : 0; });
}

void ChannelGroup::Stop() { table_.StopGroup(*this); }

template <class Action>
Result Channel::Use(Action action) const {
    return table_ && table_->Use(*this, action) ? Result::Ok : Result::InvalidHandle;
}

template <class Value>
Result Channel::Set(Value Playback::*field, Value value) {
    if (value != value) return Result::InvalidParameter;
    return Use([&](Slot &slot) {
        slot.playback.*field = value;
        table_->ApplyLevels(slot);
    });
}

bool Channel::IsPlaying() const {
    return Use([](Slot &) {}) == Result::Ok;
}

Result Channel::Stop() {
    return Use([&](Slot &slot) { table_->Free(slot); });
}

Result Channel::EndLoop() {
    return Use([&](Slot &slot) { table_->EndLoop(slot); });
}

Result Channel::SetPaused(bool isPaused) { return Set(&Playback::isPaused, isPaused); }
Result Channel::SetMute(bool isMute) { return Set(&Playback::isMute, isMute); }
Result Channel::SetVolume(float volume) { return Set(&Playback::volume, volume); }
Result Channel::SetPitch(float pitch) { return Set(&Playback::pitch, pitch); }

Result Channel::SetPriority(int priority) {
    if (priority < 0 || priority > Playback::kLowestPriority) return Result::InvalidParameter;
    return Set(&Playback::priority, priority);
}

Result Channel::SetFrequency(float frequency) {
    if (!std::isfinite(frequency) || frequency < 0) return Result::InvalidParameter;
    return Use([&](Slot &slot) {
        slot.playback.pitch = frequency / float(slot.sound->rate);
        table_->ApplyLevels(slot);
    });
}

// Rounds to a hundredth, so that a frequency comes back as it was set.
Result Channel::GetFrequency(float &frequency) const {
    return Use(
        [&](Slot &slot) { frequency = float(std::round(100.0 * slot.playback.pitch * slot.sound->rate) / 100); });
}

Result Channel::Set3DAttributes(const Vector &position, const Vector *velocity) {
    if (!IsNumber(position) || (velocity && !IsNumber(*velocity))) return Result::InvalidParameter;
    return Use([&](Slot &slot) {
        slot.playback.position = position;
        if (velocity) slot.playback.velocity = *velocity;
        table_->ApplyPosition(slot);
    });
}

} // namespace platform::sound
