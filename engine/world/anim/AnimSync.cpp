#include "engine/world/anim/AnimSync.h"

#include "engine/framework/Text.h"
#include "engine/world/anim/Rig.h"

namespace kivo::world {

namespace {

// A play state with its morph triggers. All functions take into account in which direction it plays.
struct Cycle {
    SkelPlayState &state;
    const SkelAnimation &anim;
    const AnimTriggerContainer &events;

    Cycle(const Rig &rig, SkelPlayState &state)
        : state(state), anim(rig.GetAnim(state.location)),
          events(rig.GetSet(state.location.set).GetAnimEvents(state.location.anim)) {}

    int GetCueCount() const { return anim.keyTimes.GetCount() > 1 ? int(events.morphTriggers.size()) : 0; }
    const MorphTrigger &GetCue(int cue) const { return events.morphTriggers[size_t(cue)]; }
    int Onwards(int cue, int steps) const {
        return (cue + (state.clock.reverse ? -steps : steps) + GetCueCount()) % GetCueCount();
    }
    float GetCueTime(int cue) const {
        const std::span<const float> keys = anim.keyTimes.GetKeys();
        return keys[std::min<size_t>(GetCue(cue).keyIndex, keys.size() - 1)];
    }
    // The playing time between two times of the animation. Never negative.
    float GetTimeBetween(float from, float to) const {
        const float time = state.clock.reverse ? from - to : to - from;
        return time < 0 ? time + anim.length : time;
    }
    // The playing time from the sync cue to another cue. For the sync cue itself, this is a whole cycle.
    float GetTimeToCue(int cue) const {
        const float time = GetTimeBetween(GetCueTime(state.syncCue), GetCueTime(cue));
        return time > 0 ? time : anim.length;
    }
};

bool Match(const Cycle &a, int aCue, const Cycle &b, int bCue) {
    return sys::EqualsNoCase(a.GetCue(aCue).name, b.GetCue(bCue).name);
}

// Returns the next two cues of the same name after the sync cues. If there are no others, returns the sync cues again.
std::pair<int, int> FindNextPair(const Cycle &a, const Cycle &b) {
    for (int i = 1; i <= a.GetCueCount(); ++i)
        for (int j = 1; j <= b.GetCueCount(); ++j) {
            const int aCue = a.Onwards(a.state.syncCue, i), bCue = b.Onwards(b.state.syncCue, j);
            if (Match(a, aCue, b, bCue)) return {aCue, bCue};
        }
    return {a.state.syncCue, b.state.syncCue};
}

// Moves `target` to the same relative position between its sync cue and the next one as `source`. The next cues become
// the sync cues. Returns how much faster than `source` the target has to play.
float Resync(const Cycle &target, const Cycle &source) {
    const auto [targetNext, sourceNext] = FindNextPair(target, source);
    const float ratio = target.GetTimeToCue(targetNext) / source.GetTimeToCue(sourceNext);
    const float offset = source.GetTimeBetween(source.GetCueTime(source.state.syncCue), source.state.GetTime()) * ratio;
    const float time = target.GetCueTime(target.state.syncCue) + (target.state.clock.reverse ? -offset : offset);
    target.state.clock.SetPosition(time - std::floor(time / target.anim.length) * target.anim.length);
    target.state.syncCue = uint16_t(targetNext);
    source.state.syncCue = uint16_t(sourceNext);
    return ratio;
}

} // namespace

bool BeginSync(const Rig &rig, SkelPlayState &current, SkelPlayState &previous) {
    const Cycle now(rig, current), before(rig, previous);
    if (!(now.anim.length > 0 && before.anim.length > 0)) return false;
    const int last =
        before.events.FindMorphSegment(before.anim.keyTimes.Locate(previous.GetTime()).key, !previous.clock.reverse);
    for (int back = 0; back < before.GetCueCount(); ++back) {
        const int old = before.Onwards(last, -back);
        for (int cue = 0; cue < now.GetCueCount(); ++cue) {
            if (!Match(now, cue, before, old)) continue;
            current.syncCue = uint16_t(cue);
            previous.syncCue = uint16_t(old);
            previous.speedFactor = current.speedFactor / Resync(now, before);
            return true;
        }
    }
    return false;
}

void ContinueSync(const Rig &rig, SkelPlayState &current, float from, SkelPlayState &previous) {
    const Cycle now(rig, current), before(rig, previous);
    if (now.GetCueCount() == 0 || before.GetCueCount() == 0) return;
    if (now.GetTimeBetween(from, now.GetCueTime(current.syncCue)) < now.GetTimeBetween(from, current.GetTime()))
        previous.speedFactor = current.speedFactor * Resync(before, now);
}

} // namespace kivo::world
