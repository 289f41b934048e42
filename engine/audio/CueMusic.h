#pragma once

#include "engine/audio/ICueMusic.h"

#include <cstdint>
#include <string>

namespace kivo::audio {

class Audio;

// Knows its cue by name alone, so the cue's project may be unloaded and loaded again under it. Owned by the service for
// as long as it has references.
class CueMusic final : public ICueMusic {
public:
    CueMusic(Audio &service, std::string name) : service_(service), name_(std::move(name)) {}
    ~CueMusic() override = default;

    void AddRef() { ++refCount_; }
    void Release() override;
    void SetActive(bool active) override;
    bool IsActive() const override;
    const char *GetName() const override { return name_.c_str(); }

private:
    Audio &service_;
    const std::string name_;
    int32_t refCount_ = 1;
    bool isSet_ = false; // all there is to tell of a silent one
};

} // namespace kivo::audio
