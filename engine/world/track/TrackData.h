#pragma once

#include "engine/loading/SharedObject.h"
#include "engine/utils/curves/KeyTimeList.h"
#include "engine/world/track/BoneKeyTrack.h"
#include "engine/world/track/TrackTypes.h"

#include <optional>
#include <string>

namespace kivo::world {

// The first ten bytes of a track file.
struct TrackFileHeader {
    static constexpr uint32_t kOldestVersion = 0x10000, kVersion = 0x10001;

    uint32_t version = kVersion;
    TrackType type = TrackType::Sampled;

    // Nothing when the bytes are too few or no track file.
    static std::optional<TrackFileHeader> Read(common::ByteReader &reader);
    // The same from the game's resources. Only a missing file is logged.
    static std::optional<TrackFileHeader> Load(const char *path);
    void Write(common::ByteWriter &writer) const;
};

// How recorded motion is to be played.
struct TrackSettings {
    bool loop = true;
    PlayMode playMode = PlayMode::Loop;
    TrackOrientation orientation;
    uint16_t accumulate = 0; // bits of Accumulate
};

// Recorded motion: key times in milliseconds, and segments that each have a key for every time. Each segment moves
// inside the one before it. The data of a file is counted and shared through TrackDataMgr; that inside a mesh or an
// animation is its owner's plain member. Any thread may read it from bytes; only the main thread edits it.
class TrackData final : public SharedObject {
public:
    static constexpr size_t kMostSegments = 255;

    uint32_t version = TrackFileHeader::kVersion; // whoever embeds a body sets it before ParseBody
    std::string trackName;                        // at most 31 bytes are stored
    TrackSettings settings;

    TrackData() : SharedObject(ResType::Unknown) {}
    TrackData(const TrackData &other);
    ~TrackData() override = default;
    // For data that TrackDataMgr has handed out.
    void Release() override;

    // From the game's resources. False is logged.
    bool Load(const char *path);
    // A whole file; the path is for the log.
    bool Parse(std::span<const uint8_t> file, const char *path);
    // What follows the header, and what meshes and animations embed. False, with the reader failed, for bad data.
    bool ParseBody(common::ByteReader &reader);
    void WriteBody(common::ByteWriter &writer) const;
    size_t BodySize() const;
    // The path is the machine's. On failure an old file stays.
    bool SaveFile(const std::string &path) const;
    uint32_t GetFileSize() const { return fileSize_; }

    // One segment. False, and nothing changes, unless the times ascend and are as many as its keys.
    bool SetKeys(std::span<const float> times, BoneKeyTrack segment);
    const utils::KeyTimeList &GetKeyTimes() const { return keyTimes_; }
    uint16_t GetKeyCount() const { return keyTimes_.GetCount(); }
    bool HasKey(int key) const { return key >= 0 && key < GetKeyCount(); }
    float GetLength() const { return float(keyTimes_.GetLength()); }
    std::span<const BoneKeyTrack> GetSegments() const { return segments_; }

    // Editing. For a key that is not there nothing changes.

    // The new key lies on the motion as it was. Nothing for a time that has a key or lies before the first.
    std::optional<uint16_t> AddKey(float time);
    // The first key stays, and at least two.
    bool RemoveKey(int key);
    // Never the first key, and never up to a neighbour.
    bool MoveKey(int key, float time);
    bool ScaleKeyTimes(float factor);
    // Of the first segment.
    void SetKeyTransform(int key, const math3d::Matrix &matrix, uint16_t channels);
    // Through all segments.
    void GetKeyMatrix(math3d::Matrix &out, int key) const;
    void ScalePositions(float factor);

private:
    using SharedObject::Load;

    utils::KeyTimeList keyTimes_;
    std::vector<BoneKeyTrack> segments_;
    uint32_t fileSize_ = 0;
};

} // namespace kivo::world
