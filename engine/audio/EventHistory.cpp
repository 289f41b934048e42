#include "engine/audio/EventHistory.h"

#include <algorithm>

namespace kivo::audio {

void EventHistory::BeginFrame() {
    if (windowFrame_ >= windowFrames_) {
        recent_.clear();
        windowFrame_ = 0;
    }
    ++windowFrame_;
}

void EventHistory::LimitRepeats(bool enable, int windowFrames) {
    limitsRepeats_ = enable;
    windowFrames_ = windowFrames;
}

void EventHistory::AddInstance(uint32_t key) {
    if (std::ranges::find(recent_, key) == recent_.end()) recent_.push_back(key);
}

bool EventHistory::IsRepeat(uint32_t key) const {
    return limitsRepeats_ && std::ranges::find(recent_, key) != recent_.end();
}

void EventHistory::RecordPaths(bool record) {
    played_.clear();
    recordsPaths_ = record;
}

void EventHistory::AddPlayed(uint32_t key, const std::string &fullName) {
    if (!recordsPaths_ || played_.size() >= kMaxPaths) return;
    if (std::ranges::find(played_, key, &Played::key) == played_.end()) played_.push_back({key, fullName});
}

} // namespace kivo::audio
