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

// A named key. Equal names in two animations mark poses that belong together, such as "left foot down".
struct MorphTrigger {
    uint16_t keyIndex = 0;
    std::string name;
};

// The events and morph triggers of one animation, both in the order of time. A plain value.
struct AnimTriggerContainer {
    float length = 0;
    std::vector<AnimEvent> events;
    std::vector<MorphTrigger> morphTriggers;

    // With "start" and "end".
    static AnimTriggerContainer CreateDefault(float length);
    // The block in records of old files. The version is the file's whole word.
    void ReadBinary(common::ByteReader &reader, const utils::KeyTimeList &keyTimes, uint32_t version);
    // The length has to be set. The version is that of "AnimationEventTracks".
    void ReadXml(const utils::XmlDoc &element, int version);

    // Calls back, in their order, with the events that the clock's last step has passed; it stood at `from`. Hot.
    template <class Visit>
    void CollectPassedEvents(float from, const utils::PlayClock &clock, Visit visit) const;
    // Null when there is none.
    const AnimEvent *FindEvent(std::string_view name) const;
    // The morph trigger that a clock on that key has passed last; -1 without any.
    int FindMorphSegment(uint16_t key, bool forward) const;

    // Adds an event, or renames the one at that very time. The empty name deletes it.
    void SetEventAtTime(float time, std::string_view name);
    // It keeps its group, and stands behind those that are there already.
    void MoveEvent(size_t index, float time);
};

template <class Visit>
void AnimTriggerContainer::CollectPassedEvents(float from, const utils::PlayClock &clock, Visit visit) const {
    constexpr float kNear = 1e-4f;
    const float to = float(clock.GetPosition()), start = float(clock.GetRangeStart()), end = float(clock.GetRangeEnd());
    const auto visitIf = [&](auto isPassed) {
        for (const AnimEvent &event : events)
            if (isPassed(event.time)) visit(event);
    };
    const bool hasEnded = !clock.loop && clock.GetEvent() == utils::PlayClock::Event::RangeEnd;
    const auto isLast = [&](float time) { return hasEnded && time >= end - kNear && time <= end + kNear; };

    if (clock.reverse && to > from) {
        visitIf([&](float time) { return start <= time && time < from; });
        visitIf([&](float time) { return to <= time && time <= end; });
    } else if (clock.reverse) {
        visitIf([&](float time) { return (to <= time && time < from) || isLast(time); });
    } else if (to < from) {
        visitIf([&](float time) { return from <= time && time <= end; });
        visitIf([&](float time) { return start <= time && time < to; });
    } else {
        visitIf([&](float time) { return (from <= time + kNear && time < to) || isLast(time); });
    }
}

} // namespace kivo::world
