#pragma once

#include "engine/world/anim/AnimKeys.h"
#include "engine/world/anim/AnimTriggerContainer.h"
#include "engine/world/anim/GisVersion.h"

#include <optional>

namespace kivo::world {

class TrackData;

// All that is needed to read an animation's keys, so that another thread can.
struct KeyFormat {
    uint32_t version = 0;
    uint32_t offset = 0; // in the file that holds them
    uint16_t trackCount = 0;
    uint8_t packFlags = 6;
    bool hasOwnTimes = true; // each track
    bool loop = true;
};

struct LoadedKeys {
    utils::KeyTimeList times;
    std::unique_ptr<AnimKeys> keys;
};

// One animation of an animation file, and the readers of its records, which docs/characters.md describes. They fail
// their reader on bytes that make no sense. Once its file is loaded, only the last group of members changes.
struct SkelAnimation {
    static constexpr size_t kMostBones = 255;
    static constexpr size_t kHeaderSize = 1108;
    static constexpr uint16_t kNoPivotBone = 255;
    static constexpr uint32_t kPivotMoves = 0x800; // a root-motion flag

    std::string name;
    uint32_t nameHash = 0;
    std::string pivotBoneName; // the bone from which it drives the skeleton; in lower case
    uint16_t pivotBone = kNoPivotBone;
    // A track each. The oldest files have no names: their tracks stand in the order of the mesh's bones.
    std::vector<uint32_t> boneHashes;
    std::unique_ptr<TrackData> pivotTrack; // moves the model's node
    float length = 0;
    float transitTime = -1; // how long before its end the next one should begin
    bool loop = true;
    uint8_t optionByte = 0;
    uint16_t channelMask = TransChannel::kAll; // what it gives to a blend
    uint32_t rootMotionFlags = 0;
    int32_t attribute = -1;
    uint32_t dataSize = 0; // bytes in its file
    KeyFormat format;      // its version is 0 when the keys cannot be read a second time

    // The main thread's
    utils::KeyTimeList keyTimes;
    std::unique_ptr<AnimKeys> keys; // null while they are not in memory
    AnimCacheMode cacheMode = AnimCacheMode::None;
    bool isRequested = false; // also when that has failed, so that it is not tried in every frame
    double lastUseTime = 0;

    SkelAnimation();
    SkelAnimation(SkelAnimation &&) noexcept;
    ~SkelAnimation();

    void SetName(std::string_view field);
    // The entry by which a file of version 0x60001 knows an animation without opening it.
    void ReadHeader(common::ByteReader &reader);
    // From version 0x50000 on. Without `withKeys`, only their times are kept.
    void ReadRecord(common::ByteReader &reader, uint32_t version, bool withKeys);
    // Before that. Below version 0x40000 the file has one bone count for all. Gives the events, if it has them.
    std::optional<AnimTriggerContainer> ReadLegacyRecord(common::ByteReader &reader, GisVersion version,
                                                         uint16_t boneCount);
    // Any thread. The reader stands at the format's offset.
    static LoadedKeys ReadBoneTracks(common::ByteReader &reader, const KeyFormat &format, bool withKeys = true);

    bool HasPivotMotion() const;
};

} // namespace kivo::world
