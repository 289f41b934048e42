/*
 * Reads segments, groups, sequences, event tracks and transitions from an XML document, and turns
 * the animation names in it into indices of the animation file. Read drives everything, and its
 * order matters, because the items of a sequence refer to segments and groups that must already be
 * there. Events and the transit times of single animations go into the animation file, while the
 * blends between pairs stay in this object for GetTransit. Afterwards, the Find methods look
 * entries up by name.
 */
#include "engine/world/anim/AgsFile.h"

#include "engine/common/NumberText.h"
#include "engine/common/log/LogPrint.h"
#include "engine/utils/xml/XmlFields.h"
#include "engine/world/anim/GisFile.h"

#include <algorithm>

namespace kivo::world {

using common::LogWarning;
using utils::XmlDoc;

namespace {

// The largest value of 16 bits.
constexpr float kMaxTransit = 65535;

// Replaces an infinite or NaN value by the fallback, so that neither gets into the playing times
// and weights.
float Finite(const XmlDoc &element, std::string_view name, float fallback = 0) {
    const float value = xml::Float(element, name, fallback);
    return std::isfinite(value) ? value : fallback;
}

// Searches from the front, so the first of several records with one name wins. Callers that cast
// the result to uint16_t turn -1 into 65535 and rely on kNoAnim being that number.
template <class Record>
int FindByName(const std::vector<Record> &records, std::string_view name) {
    const auto found = std::ranges::find(records, name, &Record::name);
    return found == records.end() ? -1 : int(found - records.begin());
}

AnimSegment ReadSegment(const XmlDoc &element, const GisFile &file) {
    const std::string name = xml::String(element, "Anim_name");
    // A segment with an unknown animation is still stored. ReadSeqItem drops the sequence items
    // that use it.
    return {name.empty() ? kNoAnim : uint16_t(FindByName(file.anims, name)), Finite(element, "Speed_rate", 1),
            Finite(element, "Start_time"), Finite(element, "End_time")};
}

AnimGroup ReadGroup(const XmlDoc &element, const GisFile &file) {
    AnimGroup group = {TruncateAnimName(xml::String(element, "Name")), xml::Int(element, "AddAnimType")};
    xml::ForEachChild(element, {}, [&](const XmlDoc &member) {
        const std::string name = xml::String(member, "Name");
        const uint16_t anim = file.FindAnim(name.c_str());
        const int32_t syncTo = xml::Int(member, "SyncTo", -1);
        // Without a "Loop" value, the member takes the flag of its animation; the test before it
        // keeps kNoAnim from being used as an index. A member that is synchronized to another one
        // gets speed rate 1, whatever the document says.
        group.members.push_back({.anim = anim,
                                 .priority = int16_t(xml::Int(member, "Priority")),
                                 .weight = Finite(member, "Weight", 1),
                                 .loop = xml::Bool(member, "Loop", anim != kNoAnim && file.anims[anim].loop),
                                 .startTime = Finite(member, "StartTime", -1),
                                 .syncTo = syncTo,
                                 .speedRate = syncTo < 0 ? Finite(member, "SpeedRate", 1) : 1,
                                 .isMain = xml::Bool(member, "Main_anim")});
        // The member was added before this check, so an unknown animation has to be taken out
        // again. The members after it then move up by one place.
        if (anim != kNoAnim) return;
        group.members.pop_back();
        LogWarning("Invalid animation %s in animation group %s! It's not in skeletal animation list!", name.c_str(),
                   group.name.c_str());
    });
    return group;
}

void ReadEventTracks(const XmlDoc &element, GisFile &file) {
    const int version = xml::Int(element, "Version", 1);
    xml::ForEachChild(element, {}, [&](const XmlDoc &track) {
        const std::string name = xml::Name(track);
        // A name must be longer than the prefix, or nothing would be left to look up, and the
        // pointer below could lie behind the end of the text.
        if (name.size() <= AgsFile::kEventTrackPrefixSize) return;
        const uint16_t anim = file.FindAnim(name.c_str() + AgsFile::kEventTrackPrefixSize);
        if (anim != kNoAnim) file.events[anim].emplace(file.anims[anim].length).ReadXml(track, version);
    });
}

// Reads the type and the time from a value such as "3,200".
std::optional<AnimTransit> ReadTransit(const XmlDoc &row, std::string_view name) {
    const std::string text = xml::String(row, name);
    const std::string_view view = text;
    // Without a comma, this is the length of the text. For "3,200" it is 1, so the type is read
    // from "3" and the time from "200". The second min below is needed because substr throws if it
    // starts behind the end.
    const size_t comma = std::min(view.find(','), view.size());
    int32_t type, time;
    const common::ValueRead first = common::ReadNumber(view.substr(0, comma), type),
                            second = common::ReadNumber(view.substr(std::min(comma + 1, view.size())), time);
    // An absent or empty value is no error, since a row need not name every animation.
    if (!text.empty() && !(first.isWhole && second.isWhole)) row->Reject({}, name);
    return first && second ? std::optional(AnimTransit{float(uint16_t(time)), TransitType(uint16_t(type))})
                           : std::nullopt;
}

AnimTransit ReadTransit(const XmlDoc &element) {
    // As an unsigned number, a negative type becomes very large. So the one comparison below turns
    // it into None, together with everything above Morph.
    const auto type =
        uint32_t(xml::Kind(element, "transit_type", 0, int32_t(TransitType::Morph), int32_t(TransitType::Cross)));
    // The time becomes a whole number within 16 bits: 300.7 gives 300, and -5 gives 0.
    return {std::trunc(std::clamp(Finite(element, "transit_time", 300), 0.f, kMaxTransit)),
            type > uint32_t(TransitType::Morph) ? TransitType::None : TransitType(type)};
}

} // namespace

void AgsFile::Read(const XmlDoc &document, GisFile &file) {
    const std::string first = xml::String(document.FindChild("InitPlayAnim"), "AnimName");
    initAnim = first.empty() ? kNoAnim : file.FindAnim(first.c_str());
    // A later segment replaces an earlier one of the same name. Groups and sequences keep both,
    // but a search finds the first.
    xml::ForEachChild(document, "AnimationSegments",
                      [&](const XmlDoc &element) { segments[xml::Name(element)] = ReadSegment(element, file); });
    xml::ForEachChild(document, "AnimationGroups",
                      [&](const XmlDoc &element) { groups.push_back(ReadGroup(element, file)); });
    xml::ForEachChild(document, "AnimationSequences", [&](const XmlDoc &element) {
        // The reference stays valid while the items are read, because nothing is added to seqs
        // meanwhile. A sequence stays even if all its items are dropped.
        AnimSeq &seq = seqs.emplace_back(TruncateAnimName(xml::String(element, "Name")));
        xml::ForEachChild(element, {}, [&](const XmlDoc &child) {
            if (auto item = ReadSeqItem(child, seq.name.c_str(), file)) seq.items.push_back(std::move(*item));
        });
    });
    ReadEventTracks(document.FindChild("AnimationEventTracks"), file);
    ReadTransits(document.FindChild("TransitInfo"), file);
}

std::optional<AnimSeqItem> AgsFile::ReadSeqItem(const XmlDoc &element, const char *seqName, const GisFile &file) const {
    AnimSeqItem item = {.name = xml::String(element, "Name"),
                        .speedRate = Finite(element, "SpeedRate", 1),
                        .duration = Finite(element, "Duration")};
    item.transition.type = TransitType(xml::Int(element, "TransitType", int32_t(TransitType::Default)));
    // The time is only read along with a type other than Default. -1 marks a type without a time.
    if (item.transition.type != TransitType::Default) item.transition.time = Finite(element, "TransitTimeLength", -1);

    if (xml::Bool(element, "IsGroup")) {
        item.kind = AnimSeqItem::Kind::Group;
        if ((item.target = uint16_t(FindAnimGroup(item.name))) != kNoAnim) return item;
        LogWarning("Invalid animation group %s in animation sequence %s! It's not in skeletal animation group list!",
                   item.name.c_str(), seqName);
    } else if (!xml::Bool(element, "IsAnimSegment")) {
        if ((item.target = file.FindAnim(item.name.c_str())) != kNoAnim) return item;
        LogWarning("Invalid animation %s in animation sequence %s! It's not in skeletal animation list!",
                   item.name.c_str(), seqName);
    } else if (const AnimSegment *segment = FindAnimSegment(item.name)) {
        // The item keeps the segment's name, but its target is the animation that the segment
        // belongs to. An unknown segment drops the item without a warning.
        item.kind = AnimSeqItem::Kind::Segment;
        if ((item.target = segment->anim) != kNoAnim) return item;
        LogWarning("Invalid animation in animation sequence %s! It's not in skeletal animation list!", seqName);
    }
    return {};
}

void AgsFile::ReadTransits(const XmlDoc &element, GisFile &file) {
    file.hasTransit = xml::Bool(element, "has_transit");
    xml::ForEachChild(element, {}, [&](const XmlDoc &row) {
        const uint16_t from = file.FindAnim(xml::Name(row).c_str());
        if (from == kNoAnim) return;
        file.anims[from].transitTime = Finite(row, "TransitTime");
        xml::ForEachChild(row, {}, [&](const XmlDoc &entry) {
            const uint16_t to = file.FindAnim(xml::Name(entry).c_str());
            if (to != kNoAnim) transits_[{from, to}] = ReadTransit(entry);
        });
        // A row comes in two forms. With child elements, each of them describes one pair. Without
        // any, the attributes are named after the target animations, so run="3,200" in the row
        // "walk" sets the pair from walk to run.
        if (row->GetChildCount() > 0) return;
        for (uint16_t to = 0; to < file.anims.size(); ++to)
            if (const auto transit = ReadTransit(row, file.anims[to].name)) transits_[{from, to}] = *transit;
    });
}

// The map's std::less<> compares with a string_view directly, so the search builds no string.
const AnimSegment *AgsFile::FindAnimSegment(std::string_view name) const {
    const auto found = segments.find(name);
    return found == segments.end() ? nullptr : &found->second;
}

int AgsFile::FindAnimGroup(std::string_view name) const { return FindByName(groups, name); }
int AgsFile::FindAnimSeq(std::string_view name) const { return FindByName(seqs, name); }

// The pair has a direction: a blend from walk to run says nothing about run to walk.
std::optional<AnimTransit> AgsFile::GetTransit(uint16_t from, uint16_t to) const {
    const auto found = transits_.find({from, to});
    return found == transits_.end() ? std::nullopt : std::optional(found->second);
}

} // namespace kivo::world
