#pragma once

#include "engine/world/track/TransInfo.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace kivo::common {
class ByteReader;
class ByteWriter;
} // namespace kivo::common
namespace kivo::utils {
class XmlDoc;
}

namespace kivo::world {

// These values are stored in files. With any other value, a sample between two keys does not change the channel in the
// output.
enum class Interpolation : int32_t { Linear = 0, Cubic = 1 };

// Either one value for each key, or one for all.
template <class Value>
struct KeyChannel {
    Value constant;          // used if there are no keys
    std::vector<Value> keys; // none, or as many as the track has

    bool IsAnimated() const { return !keys.empty(); }
    // Returns the last key if `index` is too large.
    const Value &operator[](size_t index) const {
        return IsAnimated() ? keys[std::min(index, keys.size() - 1)] : constant;
    }
};

// The keys of one bone, or of one segment of a track. The owner stores their times. A plain value. Masks are bits of
// TransChannel. Sampling is in BoneKeySampling.cpp, and the file formats are in BoneKeyFormats.cpp.
struct BoneKeyTrack {
    KeyChannel<math3d::Vector3> positions;
    KeyChannel<math3d::Quaternion> rotations; // as in TransInfo
    KeyChannel<math3d::Vector3> scales = {{1, 1, 1}};
    uint16_t keyCount = 0;
    uint8_t eulerOrder = 0;

    // Interpolates between `key` (t = 0) and the next one (t = 1). If `loop` is set, a cubic curve bends towards the
    // first key at its end. Hot path.
    void Sample(size_t key, float t, TransInfo &out, bool loop = false,
                Interpolation mode = Interpolation::Linear) const;
    // Returns the rotation as it is stored: a quaternion or Euler angles.
    TransInfo GetKey(size_t key) const { return {positions[key], rotations[key], scales[key], eulerOrder}; }
    // Compares within the tolerance.
    bool Equals(const BoneKeyTrack &other) const;

    // Inserts a key before the one with that index, but never before the first. Returns the number of keys. Constant
    // channels stay constant.
    uint16_t InsertKey(size_t key, const TransInfo &value);
    // Never removes the first key, and leaves at least two.
    void RemoveKey(size_t key);
    void SetKeyFromMatrix(size_t key, const math3d::Matrix &matrix, uint16_t mask);
    // Turns channels whose keys are all equal into constants. ExpandChannels does the opposite.
    void CollapseConstantChannels(uint16_t mask);
    void ExpandChannels(uint16_t mask);
    void ScalePositions(float factor);
    void ScalePositionsAndScales(float factor);
    // Subtracts the bind position, and divides by the bind scale. Does not change rotations.
    void MakeRelativeToBindPose(const TransInfo &bind);

    // Reads the block that animation and track files contain. `count` and `packFlags`, which has bits of PackFlag, are
    // in the file's header. If the block is incomplete, returns false, marks the reader as failed and allocates
    // nothing.
    bool ReadBinary(common::ByteReader &reader, uint16_t count, uint32_t packFlags = 0);
    static bool SkipBinary(common::ByteReader &reader, uint16_t count, uint32_t packFlags = 0);
    // If all keys of a channel would be equal when read back, writes only one value.
    void WriteBinary(common::ByteWriter &writer, uint32_t packFlags = 0) const;
    size_t GetByteSize(uint32_t packFlags = 0) const;
    // Each child of the element is a key.
    void ReadXml(const utils::XmlDoc &element);
};

// Compares each component within the tolerance. Avoids branches, which would be mispredicted for moving keys.
inline bool AreAlike(float a, float b) { return std::abs(a - b) <= math3d::kTolerance; }
inline bool AreAlike(const math3d::Vector3 &a, const math3d::Vector3 &b) {
    return AreAlike(a.x, b.x) & AreAlike(a.y, b.y) & AreAlike(a.z, b.z);
}
inline bool AreAlike(const math3d::Quaternion &a, const math3d::Quaternion &b) {
    return AreAlike(a.x, b.x) & AreAlike(a.y, b.y) & AreAlike(a.z, b.z) & AreAlike(a.w, b.w);
}

} // namespace kivo::world
