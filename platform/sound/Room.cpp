#include "platform/sound/Room.h"

#include "platform/sound/OpenAl.h"

#include <AL/efx-presets.h>

#include <numeric>

namespace platform::sound {

namespace {

using Preset = EFXEAXREVERBPROPERTIES;

constexpr Preset kPresets[kReverbPresetCount] = {
    EFX_REVERB_PRESET_GENERIC,    EFX_REVERB_PRESET_PADDEDCELL,    EFX_REVERB_PRESET_ROOM,
    EFX_REVERB_PRESET_BATHROOM,   EFX_REVERB_PRESET_LIVINGROOM,    EFX_REVERB_PRESET_STONEROOM,
    EFX_REVERB_PRESET_AUDITORIUM, EFX_REVERB_PRESET_CONCERTHALL,   EFX_REVERB_PRESET_CAVE,
    EFX_REVERB_PRESET_ARENA,      EFX_REVERB_PRESET_HANGAR,        EFX_REVERB_PRESET_CARPETEDHALLWAY,
    EFX_REVERB_PRESET_HALLWAY,    EFX_REVERB_PRESET_STONECORRIDOR, EFX_REVERB_PRESET_ALLEY,
    EFX_REVERB_PRESET_FOREST,     EFX_REVERB_PRESET_CITY,          EFX_REVERB_PRESET_MOUNTAINS,
    EFX_REVERB_PRESET_QUARRY,     EFX_REVERB_PRESET_PLAIN,         EFX_REVERB_PRESET_PARKINGLOT,
    EFX_REVERB_PRESET_SEWERPIPE,  EFX_REVERB_PRESET_UNDERWATER,
};

// All properties in which the presets differ, except for one flag.
constexpr std::pair<ALenum, float Preset::*> kProperties[] = {
    {AL_EAXREVERB_DENSITY, &Preset::flDensity},
    {AL_EAXREVERB_DIFFUSION, &Preset::flDiffusion},
    {AL_EAXREVERB_GAIN, &Preset::flGain},
    {AL_EAXREVERB_GAINHF, &Preset::flGainHF},
    {AL_EAXREVERB_DECAY_TIME, &Preset::flDecayTime},
    {AL_EAXREVERB_DECAY_HFRATIO, &Preset::flDecayHFRatio},
    {AL_EAXREVERB_REFLECTIONS_GAIN, &Preset::flReflectionsGain},
    {AL_EAXREVERB_REFLECTIONS_DELAY, &Preset::flReflectionsDelay},
    {AL_EAXREVERB_LATE_REVERB_GAIN, &Preset::flLateReverbGain},
    {AL_EAXREVERB_LATE_REVERB_DELAY, &Preset::flLateReverbDelay},
    {AL_EAXREVERB_ECHO_TIME, &Preset::flEchoTime},
    {AL_EAXREVERB_ECHO_DEPTH, &Preset::flEchoDepth},
    {AL_EAXREVERB_MODULATION_TIME, &Preset::flModulationTime},
    {AL_EAXREVERB_MODULATION_DEPTH, &Preset::flModulationDepth},
};

// Whether the property is the length of a delay line in the mixer. These change only once between two reverbs, because
// every change jumps to other echoes, which would make a sound flutter.
constexpr bool IsLength(ALenum property) {
    return property == AL_EAXREVERB_DENSITY || property == AL_EAXREVERB_REFLECTIONS_DELAY ||
           property == AL_EAXREVERB_LATE_REVERB_DELAY;
}

bool IsPreset(int preset) { return preset >= 0 && preset < kReverbPresetCount; }

float GetStrength(const PlacedReverb &reverb, const Vector &listener) {
    const float distance = Distance(reverb.position, listener);
    const auto [min, max] = reverb.distances;
    if (!reverb.isActive || !(distance < std::max(min, max))) return 0;
    return distance <= min ? 1 : Bound(1 - (distance - min) / (max - min), 0, 1);
}

} // namespace

uint32_t Room::Open() {
    std::lock_guard lock(mutex_);
    alGenAuxiliaryEffectSlots(1, &slot_);
    alGenEffects(1, &effect_);
    alEffecti(effect_, AL_EFFECT_TYPE, AL_EFFECT_EAXREVERB);
    // With this off, the echo of a sound fades with the distance just as the sound does.
    alAuxiliaryEffectSloti(slot_, AL_EFFECTSLOT_AUXILIARY_SEND_AUTO, AL_FALSE);
    Apply();
    return slot_;
}

Room::~Room() {
    if (!slot_) return;
    alDeleteAuxiliaryEffectSlots(1, &slot_);
    alDeleteEffects(1, &effect_);
}

std::shared_ptr<PlacedReverb> Room::Place(int preset) {
    auto reverb = std::make_shared<PlacedReverb>();
    reverb->preset = preset;
    placed_.push_back(reverb);
    return reverb;
}

Room::Blend Room::FindBlend(const Vector &listener) {
    std::erase_if(placed_, [](const auto &reverb) { return reverb.expired(); });
    Blend blend{};
    for (const auto &placed : placed_)
        if (auto reverb = placed.lock(); reverb && IsPreset(reverb->preset))
            blend[reverb->preset] += GetStrength(*reverb, listener);
    if (IsPreset(global_)) blend[global_] += std::max(0.0f, 1 - std::reduce(blend.begin(), blend.end()));
    return blend;
}

void Room::Update(const Vector &listener, bool isQuiet) {
    const Blend blend = FindBlend(listener);
    std::lock_guard lock(mutex_);
    if (blend == wanted_ && !(isQuiet && isGliding_)) return;
    wanted_ = blend;
    isGliding_ = !isQuiet && slot_;
    if (isGliding_) return;
    current_ = blend;
    if (slot_) Apply();
}

void Room::Glide() {
    if (!isGliding_) return;
    constexpr float kStep = 1 / 30.0f; // of a full change, which takes 0.3 s
    std::lock_guard lock(mutex_);
    const bool wasThere = current_ == wanted_;
    for (int i = 0; i < kReverbPresetCount; ++i) current_[i] += std::clamp(wanted_[i] - current_[i], -kStep, kStep);
    isGliding_ = !wasThere;
    Apply();
}

void Room::Apply() {
    const float total = std::reduce(current_.begin(), current_.end());
    alAuxiliaryEffectSlotf(slot_, AL_EFFECTSLOT_GAIN, std::min(total, 1.0f));
    if (total == 0) {
        // Reverberation is first turned down, and removed a block later.
        if (!isGliding_) alAuxiliaryEffectSloti(slot_, AL_EFFECTSLOT_EFFECT, AL_EFFECT_NULL);
        return;
    }

    // The new preset must be clearly stronger. Otherwise, the leading one would change with each step along the border
    // of two rooms.
    const auto strongest = std::ranges::max_element(current_);
    if (*strongest > 1.5f * current_[leading_]) leading_ = int(strongest - current_.begin());
    const Preset &leading = kPresets[leading_];
    const bool isBlend = std::ranges::count(current_, 0.0f) < kReverbPresetCount - 1;
    float decay = 0;
    for (auto [name, field] : kProperties) {
        // Add differences from the leading preset, so that rounding cannot lead out of a property's range.
        float value = leading.*field;
        if (!IsLength(name))
            for (int i = 0; i < kReverbPresetCount; ++i)
                value += (kPresets[i].*field - leading.*field) * current_[i] / total;
        // The mixer ends the program if high tones decay faster than this while delays are long, as they do between a
        // living room and a forest. No preset does that by itself.
        constexpr float kMinDecay = 0.13f; // seconds
        if (name == AL_EAXREVERB_DECAY_TIME) decay = value;
        if (name == AL_EAXREVERB_DECAY_HFRATIO && isBlend) value = std::max(value, kMinDecay / decay);
        alEffectf(effect_, name, value);
    }
    alEffecti(effect_, AL_EAXREVERB_DECAY_HFLIMIT, leading.iDecayHFLimit);
    alAuxiliaryEffectSloti(slot_, AL_EFFECTSLOT_EFFECT, ALint(effect_));
}

} // namespace platform::sound
