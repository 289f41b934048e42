#pragma once

#include "engine/world/sfx/data/SfxBaseData.h"

namespace kivo::world {

class SoundBaseFxData : public SfxBaseData {
public:
    math3d::Vector3 velocity;
    std::string fileName;

protected:
    using SfxBaseData::SfxBaseData;
    bool Load(const utils::XmlDoc &element) override;
};

// A sound file.
class SoundWavFxData final : public SoundBaseFxData {
public:
    SoundWavFxData() : SoundBaseFxData(SfxType::SoundCommon) {}

    float volume = 0.5f;
    bool isStream = true;
    bool isHDAccelerate = true; // unused: everything is mixed in software

private:
    bool Load(const utils::XmlDoc &element) override;
};

// An event of the audio project in `fileName`.
class SoundFmodFxData final : public SoundBaseFxData {
public:
    SoundFmodFxData() : SoundBaseFxData(SfxType::SoundFmod) {}

    std::string eventName;
    float minDis = 0;
    float maxDis = 1000;
    bool useFmodSetting = true;
    KeyCurve volumeFrame;

private:
    bool Load(const utils::XmlDoc &element) override;
};

} // namespace kivo::world
