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

    // Empty if the data is too short or not a track file.
    static std::optional<TrackFileHeader> Read(common::ByteReader &reader);
    // Reads the header from the game's resources. Logs only a missing file.
    static std::optional<TrackFileHeader> Load(const char *path);
    void Write(common::ByteWriter &writer) const;
};

// How to play recorded motion.
struct TrackSettings {
    bool loop = true;
    PlayMode playMode = PlayMode::Loop;
    TrackOrientation orientation;
    uint16_t accumulate = 0; // bits of Accumulate
};

// Recorded motion: key times in milliseconds, and segments with a key for each time. Each segment moves in the space of
// the previous one. Data from a file is reference-counted and shared through TrackDataMgr. Data in a mesh or an
// animation is a plain member of its owner. Any thread can parse it, but only the main thread edits it.
class TrackData final : public SharedObject {
public:
    static constexpr size_t kMaxSegments = 255;

    uint32_t version = TrackFileHeader::kVersion; // set it before calling ParseBody for embedded data
    std::string trackName;                        // at most 31 bytes are stored
    TrackSettings settings;

    TrackData() : SharedObject(ResType::Unknown) {}
    TrackData(const TrackData &other);
    ~TrackData() override = default;
    // Only for data from TrackDataMgr.
    void Release() override;

    // Loads a file from the game's resources. Logs a failure.
    bool Load(const char *path);
    // Parses a whole file. `path` becomes its name, and is used in error messages.
    bool Parse(std::span<const uint8_t> file, const char *path);
    // Parses what follows the header, which meshes and animations also embed. For bad data, returns false and marks the
    // reader as failed.
    bool ParseBody(common::ByteReader &reader);
    void WriteBody(common::ByteWriter &writer) const;
    size_t BodySize() const;
    // `path` is a path of the file system, not of a resource. If saving fails, an existing file is kept.
    bool SaveFile(const std::string &path) const;
    uint32_t GetFileSize() const { return fileSize_; }

    // Replaces all segments with one. Returns false and changes nothing unless the times are ascending and there is one
    // for each key.
    bool SetKeys(std::span<const float> times, BoneKeyTrack segment);
    const utils::KeyTimeList &GetKeyTimes() const { return keyTimes_; }
    uint16_t GetKeyCount() const { return keyTimes_.GetCount(); }
    bool HasKey(int key) const { return key >= 0 && key < GetKeyCount(); }
    float GetLength() const { return float(keyTimes_.GetLength()); }
    std::span<const BoneKeyTrack> GetSegments() const { return segments_; }

    // Editing. A key that does not exist is ignored.

    // Adds a key on the existing motion. Empty if there is a key at that time already, or if the first key is later.
    std::optional<uint16_t> AddKey(float time);
    // Never removes the first key, and leaves at least two.
    bool RemoveKey(int key);
    // Returns false for the first key, and if the time is not between the neighbors of the key.
    bool MoveKey(int key, float time);
    bool ScaleKeyTimes(float factor);
    // Changes the first segment.
    void SetKeyTransform(int key, const math3d::Matrix &matrix, uint16_t channels);
    // Combines all segments.
    void GetKeyMatrix(math3d::Matrix &out, int key) const;
    void ScalePositions(float factor);

private:
    using SharedObject::Load;

    utils::KeyTimeList keyTimes_;
    std::vector<BoneKeyTrack> segments_;
    uint32_t fileSize_ = 0;
};

} // namespace kivo::world
