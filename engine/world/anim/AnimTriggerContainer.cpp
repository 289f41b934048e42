#include "engine/world/anim/AnimTriggerContainer.h"

#include "engine/common/ByteReader.h"
#include "engine/common/Hash.h"
#include "engine/common/log/LogPrint.h"
#include "engine/framework/Text.h"
#include "engine/utils/curves/KeyTimeList.h"
#include "engine/utils/xml/XmlFields.h"
#include "engine/world/anim/GisVersion.h"

#include <algorithm>
#include <map>

namespace kivo::world {

namespace {

constexpr std::string_view kMorphPrefix = "morph: ";
constexpr size_t kLongNameSize = 128;
constexpr int kMorphTriggerType = 1;

} // namespace

AnimEvent::AnimEvent(float time, std::string_view name, std::string groupName)
    : time(time), name(TruncateAnimName(name)), groupName(std::move(groupName)) {
    nameHash = common::HashString(this->name.c_str());
    groupHash = this->groupName.empty() ? nameHash : common::HashString(this->groupName.c_str());
}

AnimTriggerContainer AnimTriggerContainer::CreateDefault(float length) {
    return {length, {{0, "start"}, {length, "end"}}};
}

// Format: u16 count; a u16 key for each event; a name for each event
void AnimTriggerContainer::ReadBinary(common::ByteReader &reader, const utils::KeyTimeList &keyTimes, uint32_t word) {
    common::LogWarning(
        "Not a compatible way to read cue event data from binary file as event attributions have been extended.");
    const GisVersion version = {word};
    const size_t nameSize = version.HasOwnEvents() && version.Number() >= 0x40004 ? kLongNameSize : kAnimNameSize;
    *this = {float(keyTimes.GetLength())};

    const uint16_t count = reader.Read<uint16_t>();
    common::ByteReader keys(reader.ReadBytes(2u * count));
    std::map<uint16_t, std::string_view> names;
    for (uint16_t i = 0; i < count && reader.Ok(); ++i) {
        const uint16_t key = keys.Read<uint16_t>();
        const std::string_view field = reader.ReadText(nameSize).substr(0, nameSize - 1);
        const bool isEnd = key + 1 == keyTimes.GetCount() && version.Number() >= 0x30000;
        if (key < keyTimes.GetCount()) names[key] = isEnd ? "end" : field.substr(0, field.find('\0'));
    }
    for (const auto &[key, name] : names) {
        if (sys::StartsWithNoCase(name, kMorphPrefix))
            morphTriggers.push_back({key, std::string(name.substr(kMorphPrefix.size()))});
        else
            events.emplace_back(keyTimes.GetKeys()[key], name);
    }
}

void AnimTriggerContainer::ReadXml(const utils::XmlDoc &element, int version) {
    const auto addMorphTrigger = [&](const utils::XmlDoc &entry, const char *nameAttribute) {
        morphTriggers.push_back({uint16_t(xml::Int(entry, "KeyIdx")), xml::String(entry, nameAttribute)});
    };
    xml::ForEachChild(element, {}, [&](const utils::XmlDoc &child) {
        if (xml::Name(child) == "Morph") return addMorphTrigger(child, "Name");
        const float time = version >= 2 ? xml::Float(child, "TimeRatio") * length : xml::Float(child, "Time");
        events.emplace_back(time, xml::String(child, "Name"), xml::String(child, "GroupName"));
        xml::ForEachChild(child, {}, [&](const utils::XmlDoc &trigger) {
            if (xml::Int(trigger, "Type") == kMorphTriggerType) addMorphTrigger(trigger, "Morph");
        });
    });
}

const AnimEvent *AnimTriggerContainer::FindEvent(std::string_view name) const {
    const auto found = std::ranges::find(events, name, &AnimEvent::name);
    return found == events.end() || name.empty() ? nullptr : &*found;
}

int AnimTriggerContainer::FindMorphSegment(uint16_t key, bool forward) const {
    const int count = int(morphTriggers.size());
    for (int i = 0; i + 1 < count; ++i) {
        const uint16_t first = morphTriggers[size_t(i)].keyIndex, second = morphTriggers[size_t(i) + 1].keyIndex;
        if (forward && first <= key && key < second) return i;
        if (!forward && first < key && key <= second) return (i + 1) % (count - 1);
    }
    return count > 0 ? 0 : -1;
}

void AnimTriggerContainer::SetEventAtTime(float time, std::string_view name) {
    const auto found = std::ranges::find_if(events, [&](const AnimEvent &event) { return event.time >= time; });
    const bool isThere = found != events.end() && found->time == time;
    if (isThere && name.empty())
        events.erase(found);
    else if (isThere)
        *found = {time, name, found->groupName};
    else if (!name.empty())
        events.emplace(found, time, name);
}

void AnimTriggerContainer::MoveEvent(size_t index, float time) {
    AnimEvent event = std::move(events[index]);
    event.time = time;
    events.erase(events.begin() + ptrdiff_t(index));
    events.insert(std::ranges::find_if(events, [&](const AnimEvent &other) { return other.time > time; }),
                  std::move(event));
}

} // namespace kivo::world
