#include "engine/world/sound/AreaReverb.h"

#include "engine/audio/IReverb.h"
#include "engine/world/sound/AudioService.h"

namespace kivo::world {

AreaReverb::AreaReverb() = default;

AreaReverb::~AreaReverb() { ReverbFactory::Instance().RemoveLive(*this); }

bool AreaReverb::Load(const char *preset) {
    audio::IAudio *audio = GetReadyAudio();
    if (!audio || !preset) return false;
    const std::string name = preset; // `preset` may point to preset_
    reverb_.reset();
    reverb_.reset(audio->CreateReverb(name.c_str()));
    preset_ = reverb_ ? name : "";
    OnMoved();
    return bool(reverb_);
}

void AreaReverb::SetRadius(float inner, float outer) {
    // Written so that no NaN gets through.
    outer_ = outer > 0 ? outer : 0;
    inner_ = inner < outer_ ? std::max(inner, 0.f) : outer_;
    OnMoved();
}

void AreaReverb::SetEnabled(bool enable) {
    if (reverb_) reverb_->SetActive(enable);
}

void AreaReverb::OnMoved() {
    if (reverb_ && GetSpaceNode()) reverb_->Set3DAttributes(GetSpaceNode()->GetWorldPosition(), inner_, outer_);
}

ReverbFactory &ReverbFactory::Instance() {
    static auto &factory = *new ReverbFactory;
    return factory;
}

AreaReverb *ReverbFactory::CreateAreaReverb(const char *preset) {
    common::Held<AreaReverb> area(new AreaReverb);
    if (!area->Load(preset)) return nullptr;
    Adopt(*area);
    return area.release();
}

} // namespace kivo::world
