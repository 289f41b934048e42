#pragma once

#include "engine/world/anim/AnimKeys.h"
#include "engine/world/anim/AnimTriggerContainer.h"
#include "engine/world/anim/GisVersion.h"

#include <optional>

namespace kivo::world {

class TrackData;

// Everything that is needed to read the keys of an animation. This allows another thread to do it.
struct KeyFormat {
    uint32_t version = 0;
    uint32_t offset = 0; // in the file that holds them
    uint16_t trackCount = 0;
    uint8_t packFlags = 6;
    bool hasOwnTimes = true; // for each track
    bool loop = true;
};

struct LoadedKeys {
    utils::KeyTimeList times;
    std::unique_ptr<AnimKeys> keys;
};

// One animation of an animation file, with functions that read its records. docs/characters.md describes those. If the
// data is invalid, the reader fails. After the file is loaded, only the last group of members changes.
struct SkelAnimation {
    static constexpr size_t kMaxBones = 255;
    static constexpr size_t kHeaderSize = 1108;
    static constexpr uint16_t kNoPivotBone = 255;
    static constexpr uint32_t kPivotMoves = 0x800; // a root-motion flag

    std::string name;
    uint32_t nameHash = 0;
    std::string pivotBoneName; // top bone of the branch that it drives; in lower case
    uint16_t pivotBone = kNoPivotBone;
    // The bones of the tracks. The oldest files have no names: their tracks are in the order of the mesh's bones.
    std::vector<uint32_t> boneHashes;
    std::unique_ptr<TrackData> pivotTrack; // moves the model's node
    float length = 0;
    float transitTime = -1; // how long before its end the next one should begin
    bool loop = true;
    uint8_t optionByte = 0;
    uint16_t channelMask = TransChannel::kAll; // channels that it contributes to a blend
    uint32_t rootMotionFlags = 0;
    int32_t attribute = -1;
    uint32_t dataSize = 0; // bytes in its file
    KeyFormat format;      // the version is 0 if the keys cannot be read again

    // Main thread only
    utils::KeyTimeList keyTimes;
    std::unique_ptr<AnimKeys> keys; // null while they are not in memory
    AnimCacheMode cacheMode = AnimCacheMode::None;
    bool isRequested = false; // also after a failure, so that it is not tried in every frame
    double lastUseTime = 0;

    SkelAnimation();
    SkelAnimation(SkelAnimation &&) noexcept;
    ~SkelAnimation();

    void SetName(std::string_view field);
    // Reads the entry of an animation with a separate file, in files of version 0x60001. This makes it possible to use
    // the animation without opening its file.
    void ReadHeader(common::ByteReader &reader);
    // For files from version 0x50000 on. Without `withKeys`, only the key times are kept.
    void ReadRecord(common::ByteReader &reader, uint32_t version, bool withKeys);
    // For older files. Below version 0x40000, a file has one bone count for all animations. Returns the events, if
    // there are any.
    std::optional<AnimTriggerContainer> ReadLegacyRecord(common::ByteReader &reader, GisVersion version,
                                                         uint16_t boneCount);
    // Any thread. The reader must be at the format's offset.
    static LoadedKeys ReadBoneTracks(common::ByteReader &reader, const KeyFormat &format, bool withKeys = true);

    bool HasPivotMotion() const;
};

} // namespace kivo::world
