#pragma once

#include "engine/audio/ICueMusic.h"

#include <cstdint>
#include <string>

namespace kivo::audio {

class Audio;

// Refers to its cue only by name. So the project that contains the cue can be unloaded and loaded again. Owned by the
// audio service.
class CueMusic final : public ICueMusic {
public:
    CueMusic(Audio &service, std::string name) : service_(service), name_(std::move(name)) {}
    ~CueMusic() override = default;

    void Release() override;
    void SetActive(bool active) override;
    bool IsActive() const override;
    const char *GetName() const override { return name_.c_str(); }
    bool IsCueOn(const std::string &name) const { return isOn_ && name_ == name; }

private:
    Audio &service_;
    const std::string name_;
    bool isOn_ = false;
};

} // namespace kivo::audio
