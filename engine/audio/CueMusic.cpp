#include "engine/audio/CueMusic.h"

#include "engine/audio/Audio.h"

namespace kivo::audio {

void CueMusic::Release() {
    SetActive(false);
    if (--refCount_ == 0) service_.RemoveCue(*this);
}

void CueMusic::SetActive(bool active) {
    sound::Cue *cue = service_.FindCue(name_);
    if (!cue) return;
    isSet_ = active;
    if (active)
        CheckFModResult("CueMusic::SetActive(true)", cue->Begin());
    else
        cue->End();
}

bool CueMusic::IsActive() const {
    const sound::Cue *cue = service_.FindCue(name_);
    return cue && (cue->IsSilent() ? isSet_ : cue->IsPlaying());
}

} // namespace kivo::audio
