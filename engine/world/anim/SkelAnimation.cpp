#include "engine/world/anim/SkelAnimation.h"

#include "engine/common/ByteReader.h"
#include "engine/common/Hash.h"
#include "engine/framework/Text.h"
#include "engine/world/track/TrackData.h"

#include <map>

namespace kivo::world {

using common::ByteReader;
using utils::KeyTimeList;

namespace {

constexpr float kTicksPerMillisecond = 4.8f;
constexpr float kMaxTime = 1e9f; // eleven days

enum class TimeUnit { Float, Milliseconds, Ticks };

std::string ReadBoneName(ByteReader &reader) {
    return sys::ToLowerCopy(TruncateAnimName(reader.ReadText(kAnimNameSize)));
}

uint16_t ReadBoneCount(ByteReader &reader) {
    const uint16_t count = reader.Read<uint16_t>();
    if (count > SkelAnimation::kMaxBones) reader.Fail();
    return reader.Ok() ? count : 0;
}

std::vector<uint32_t> ReadBoneNames(ByteReader &reader) {
    std::vector<uint32_t> hashes(ReadBoneCount(reader));
    for (uint32_t &hash : hashes) hash = common::HashString(ReadBoneName(reader).c_str());
    return hashes;
}

bool IsTime(float time) { return std::abs(time) <= kMaxTime; }

KeyTimeList ReadTimes(ByteReader &reader, TimeUnit unit) {
    ByteReader bytes(reader.ReadBytes(4u * reader.Read<uint16_t>()));
    std::vector<float> times(bytes.Size() / 4);
    for (float &time : times) {
        time = unit == TimeUnit::Float ? bytes.Read<float>() : float(bytes.Read<int32_t>());
        if (unit == TimeUnit::Ticks) time /= kTicksPerMillisecond;
    }
    if (unit == TimeUnit::Milliseconds && !times.empty()) times[0] = 0;
    if (!std::ranges::all_of(times, IsTime) || !std::ranges::is_sorted(times)) reader.Fail();
    KeyTimeList list;
    if (reader.Ok()) list.SetFromFloats(times);
    return list;
}

// Combines all key times. If there are several within one millisecond, only the first one is kept.
KeyTimeList BuildKeyTimeUnion(std::span<const KeyTimeList> lists) {
    std::map<int32_t, float> byMillisecond;
    for (const KeyTimeList &list : lists)
        for (const float time : list.GetKeys()) byMillisecond.try_emplace(int32_t(time), time);
    std::vector<float> times;
    for (const auto &[millisecond, time] : byMillisecond) times.push_back(time);
    KeyTimeList all;
    all.SetFromFloats(times);
    return all;
}

std::unique_ptr<TrackData> ReadPivotTrack(ByteReader &reader) {
    if (!reader.Read<uint8_t>()) return nullptr;
    auto track = std::make_unique<TrackData>();
    track->version = reader.Read<uint32_t>();
    return track->ParseBody(reader) ? std::move(track) : nullptr;
}

} // namespace

SkelAnimation::SkelAnimation() = default;
SkelAnimation::SkelAnimation(SkelAnimation &&) noexcept = default;
SkelAnimation::~SkelAnimation() = default;

void SkelAnimation::SetName(std::string_view field) {
    name = TruncateAnimName(field);
    nameHash = common::HashString(name.c_str());
}

void SkelAnimation::ReadHeader(ByteReader &reader) {
    SetName(reader.ReadText(kAnimNameSize));
    pivotBoneName = ReadBoneName(reader);
    boneHashes.resize(ReadBoneCount(reader));
    for (uint32_t &hash : boneHashes) reader.Read(hash);
    reader.Skip(4 * (kMaxBones - boneHashes.size()));
    reader.Read(attribute);
    loop = reader.Read<uint8_t>();
    reader.Read(optionByte), reader.Read(channelMask), reader.Read(rootMotionFlags);

    constexpr uint32_t kHeadSize = 80; // of the record, without its bone names
    format = {GisVersion::kNewest,         uint32_t(kHeadSize + kAnimNameSize * boneHashes.size()),
              uint16_t(boneHashes.size()), reader.Read<uint8_t>(),
              reader.Read<uint8_t>() != 0, loop};
    reader.Read(length), reader.Read(dataSize);
    if (!IsTime(length)) reader.Fail();
}

void SkelAnimation::ReadRecord(ByteReader &reader, uint32_t version, bool withKeys) {
    const size_t start = reader.Position();
    SetName(reader.ReadText(kAnimNameSize));
    pivotBoneName = ReadBoneName(reader);
    boneHashes = ReadBoneNames(reader);
    if (version >= 0x50004) reader.Read(attribute);
    loop = reader.Read<uint8_t>();
    reader.Read(optionByte), reader.Read(channelMask), reader.Read(rootMotionFlags);
    format = {.version = version, .trackCount = uint16_t(boneHashes.size()), .loop = loop};
    format.packFlags = version >= 0x50002 ? reader.Read<uint8_t>() : 0;
    if (version >= 0x50003) format.hasOwnTimes = reader.Read<uint8_t>();
    format.offset = uint32_t(reader.Position());

    LoadedKeys loaded = ReadBoneTracks(reader, format, withKeys);
    keyTimes = std::move(loaded.times);
    keys = std::move(loaded.keys);
    length = float(keyTimes.GetLength());
    ReadPivotTrack(reader); // not used, because in these versions the node does not move
    dataSize = uint32_t(reader.Position() - start);
}

std::optional<AnimTriggerContainer> SkelAnimation::ReadLegacyRecord(ByteReader &reader, GisVersion word,
                                                                    uint16_t boneCount) {
    const size_t start = reader.Position();
    const uint32_t version = word.Number();
    SetName(reader.ReadText(kAnimNameSize));
    if (version >= 0x40000)
        pivotBoneName = ReadBoneName(reader);
    else
        reader.Read(pivotBone);
    loop = reader.Read<uint8_t>();
    reader.Read(optionByte);
    if (version >= 0x40003) reader.Read(channelMask);
    reader.Read(rootMotionFlags);
    if (version < 0x30002) reader.Skip(64);
    keyTimes = ReadTimes(reader, version >= 0x30001 ? TimeUnit::Float : TimeUnit::Milliseconds);
    length = float(keyTimes.GetLength());
    if (version >= 0x40000) {
        boneHashes = ReadBoneNames(reader);
        boneCount = uint16_t(boneHashes.size());
        const auto pivot = std::ranges::find(boneHashes, common::HashString(pivotBoneName.c_str()));
        if (pivot != boneHashes.end()) pivotBone = uint16_t(pivot - boneHashes.begin());
    }

    format.trackCount = boneCount;
    std::vector<BoneKeyTrack> tracks(boneCount);
    for (BoneKeyTrack &track : tracks) track.ReadBinary(reader, keyTimes.GetCount());
    if (!reader.Ok() || !(keys = AnimKeys::Make(tracks, keyTimes))) reader.Fail();

    if (version >= 0x40001) pivotTrack = ReadPivotTrack(reader);
    if (!HasPivotMotion()) {
        rootMotionFlags = 0;
        if (pivotTrack) pivotTrack->settings.accumulate = 0;
    }
    std::optional<AnimTriggerContainer> events;
    if (reader.Ok() && (version < 0x40004 || word.HasOwnEvents()))
        events.emplace().ReadBinary(reader, keyTimes, word.word);
    dataSize = uint32_t(reader.Position() - start);
    return events;
}

LoadedKeys SkelAnimation::ReadBoneTracks(ByteReader &reader, const KeyFormat &format, bool withKeys) {
    const TimeUnit unit = format.version >= 0x50002 ? TimeUnit::Float : TimeUnit::Ticks;
    LoadedKeys loaded;
    std::vector<KeyTimeList> ownTimes;
    if (!format.hasOwnTimes) loaded.times = ReadTimes(reader, unit);
    std::vector<BoneKeyTrack> tracks(format.trackCount);
    for (BoneKeyTrack &track : tracks) {
        const KeyTimeList &times = format.hasOwnTimes ? ownTimes.emplace_back(ReadTimes(reader, unit)) : loaded.times;
        if (withKeys)
            track.ReadBinary(reader, times.GetCount(), format.packFlags);
        else
            BoneKeyTrack::SkipBinary(reader, times.GetCount(), format.packFlags);
    }
    if (!reader.Ok()) return {};
    if (format.hasOwnTimes) loaded.times = BuildKeyTimeUnion(ownTimes);
    if (withKeys && !(loaded.keys = AnimKeys::Make(tracks, loaded.times, ownTimes, format.loop))) reader.Fail();
    return loaded;
}

bool SkelAnimation::HasPivotMotion() const {
    const auto moves = [](const BoneKeyTrack &track) {
        return track.positions.IsAnimated() || track.rotations.IsAnimated() || track.scales.IsAnimated();
    };
    return pivotTrack &&
           ((pivotTrack->settings.accumulate & kPivotMoves) || std::ranges::any_of(pivotTrack->GetSegments(), moves));
}

} // namespace kivo::world
