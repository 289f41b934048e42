#include "engine/audio/CueMusic.h"

#include "engine/audio/Audio.h"

namespace kivo::audio {

void CueMusic::Release() {
    SetActive(false);
    service_.RemoveCue(*this);
}

void CueMusic::SetActive(bool active) {
    isOn_ = active;
    if (!active) return service_.ReleaseCue(name_);
    sound::Cue *cue = service_.FindCue(name_);
    if (!cue) return;
    cue->InvalidateIfChanged(LookAt(cue->GetData().file.name.c_str()));
    CheckFModResult("CueMusic::SetActive(true)", cue->Begin(), name_.c_str());
}

bool CueMusic::IsActive() const {
    const sound::Cue *cue = isOn_ ? service_.FindCue(name_) : nullptr;
    return cue && (cue->IsSilent() || cue->IsPlaying());
}

} // namespace kivo::audio
