#pragma once

#include "engine/utils/curves/PlayClock.h"
#include "engine/world/anim/AnimTypes.h"

namespace kivo::common {
class ByteReader;
}
namespace kivo::utils {
class KeyTimeList;
class XmlDoc;
} // namespace kivo::utils

namespace kivo::world {

// A named time of an animation, at which triggers fire and scripts are called.
struct AnimEvent {
    float time = 0;
    std::string name; // at most 31 characters
    std::string groupName;
    uint32_t nameHash = 0, groupHash = 0; // as in AnimEventRecord

    AnimEvent(float time, std::string_view name, std::string groupName = {});
};

// A named key. Triggers of the same name in two animations mark matching poses, such as "left foot down".
struct MorphTrigger {
    uint16_t keyIndex = 0;
    std::string name;
};

// The events and morph triggers of one animation, both sorted by time.
struct AnimTriggerContainer {
    float length = 0;
    std::vector<AnimEvent> events;
    std::vector<MorphTrigger> morphTriggers;

    // Contains the events "start" and "end".
    static AnimTriggerContainer CreateDefault(float length);
    // Reads the block inside an animation record of old files. `version` is the whole version word of the file.
    void ReadBinary(common::ByteReader &reader, const utils::KeyTimeList &keyTimes, uint32_t version);
    // Set `length` before. `version` is that of "AnimationEventTracks".
    void ReadXml(const utils::XmlDoc &element, int version);

    // Calls `visit` for the events that a clock has passed in one step, in their order. Hot path.
    template <class Visit>
    void CollectPassedEvents(const utils::PlayClock &before, const utils::PlayClock &now, Visit visit) const;
    // Null when there is none.
    const AnimEvent *FindEvent(std::string_view name) const;
    // Returns the morph trigger that a clock has passed last if it is at `key`, or -1 if there are none.
    int FindMorphSegment(uint16_t key, bool forward) const;

    // Adds an event, or renames the one at exactly this time. An empty name deletes it.
    void SetEventAtTime(float time, std::string_view name);
    // The event keeps its group. It comes after all other events at the same time.
    void MoveEvent(size_t index, float time);
};

template <class Visit>
void AnimTriggerContainer::CollectPassedEvents(const utils::PlayClock &before, const utils::PlayClock &now,
                                               Visit visit) const {
    // A position that is less than kNear beyond an event has not passed it yet. The next step will include the event,
    // so rounding never reports an event twice.
    constexpr float kNear = 1e-4f;
    const auto isBehind = [](float time, float position) { return time + kNear < position; };
    const auto visitIf = [&](auto isPassed) {
        for (const AnimEvent &event : events)
            if (isPassed(event.time)) visit(event);
    };
    const float from = float(before.GetPosition()), to = float(now.GetPosition());
    const float start = float(now.GetRangeStart()), end = float(now.GetRangeEnd());
    const int32_t loops = now.GetLoopCount() - before.GetLoopCount();
    if (loops == 0) {
        const bool hasEnded = !now.loop && now.GetEvent() == utils::PlayClock::Event::RangeEnd;
        return visitIf([&](float time) {
            const bool isLast = hasEnded && !isBehind(time, end) && time <= end + kNear;
            return isLast || isBehind(time, from) != isBehind(time, to);
        });
    }
    // If a step covers a whole loop or more, it visits each event once.
    const bool passedAll = loops > 1 || (now.reverse ? to <= from : to >= from);
    const float upTo = passedAll ? from : to;
    const auto visitFirstPart = [&](float position) {
        visitIf([&](float time) { return start <= time && isBehind(time, position); });
    };
    const auto visitLastPart = [&](float position) {
        visitIf([&](float time) { return time <= end && !isBehind(time, position); });
    };
    if (now.reverse) {
        visitFirstPart(from);
        visitLastPart(upTo);
    } else {
        visitLastPart(from);
        visitFirstPart(upTo);
    }
}

} // namespace kivo::world
