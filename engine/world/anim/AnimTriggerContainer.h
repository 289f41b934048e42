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

    // Calls back, in their order, with the events that a clock has passed in one step. Hot.
    template <class Visit>
    void CollectPassedEvents(const utils::PlayClock &before, const utils::PlayClock &now, Visit visit) const;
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
void AnimTriggerContainer::CollectPassedEvents(const utils::PlayClock &before, const utils::PlayClock &now,
                                               Visit visit) const {
    // A position that is so little behind an event has not passed it. What one step leaves out the next one takes, so
    // no rounding brings an event twice.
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
    // A step of a whole loop or more brings each event once.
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
