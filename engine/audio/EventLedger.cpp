#include "engine/audio/EventLedger.h"

#include <algorithm>

namespace kivo::audio {

void EventLedger::BeginFrame() {
    if (windowFrame_ >= windowFrames_) {
        recent_.clear();
        windowFrame_ = 0;
    }
    ++windowFrame_;
}

void EventLedger::LimitRepeats(bool enable, int windowFrames) {
    limitsRepeats_ = enable;
    windowFrames_ = windowFrames;
}

void EventLedger::NoteInstance(uint32_t key) {
    if (std::ranges::find(recent_, key) == recent_.end()) recent_.push_back(key);
}

bool EventLedger::IsRepeat(uint32_t key) const {
    return limitsRepeats_ && std::ranges::find(recent_, key) != recent_.end();
}

void EventLedger::RecordPaths(bool record) {
    played_.clear();
    recordsPaths_ = record;
}

void EventLedger::NotePlayed(uint32_t key, const std::string &fullName) {
    if (!recordsPaths_ || played_.size() >= kMostPaths) return;
    if (std::ranges::find(played_, key, &Played::key) == played_.end()) played_.push_back({key, fullName});
}

} // namespace kivo::audio
