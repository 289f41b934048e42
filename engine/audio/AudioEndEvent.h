#pragma once

#include "engine/audio/ISound.h"
#include "engine/common/IEvent.h"
#include "engine/common/memory/Held.h"

#include <memory>

namespace kivo::audio {

// Keeps a reference to a sound until it has ended.
class AudioEndEvent final : public common::EventBase {
public:
    explicit AudioEndEvent(ISound *sound) : sound_(sound) {}

    const char *GetTypeName() const override { return " AudioEndEvent"; }
    bool IsReady() override { return !sound_->IsPlaying(); }
    void Fire() override {}
    bool IsScriptCall() const override { return true; }
    bool Find(const void *) const override { return false; }

private:
    common::Held<ISound> sound_;
};

} // namespace kivo::audio
