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

// Files store the numbers. With any other, a sample between two keys leaves that channel as it was.
enum class Interpolation : int32_t { Linear = 0, Cubic = 1 };

// One value for every key, or one for all.
template <class Value>
struct KeyChannel {
    Value constant;          // counts while there are no keys
    std::vector<Value> keys; // none, or as many as the track has

    bool IsAnimated() const { return !keys.empty(); }
    // Behind the last key, that key.
    const Value &operator[](size_t index) const {
        return IsAnimated() ? keys[std::min(index, keys.size() - 1)] : constant;
    }
};

// The keys of one bone, or of one segment of a track, without their times, which the owner keeps. A plain value. Masks
// are bits of TransChannel. Sampling is in BoneKeySampling.cpp, the stored forms in BoneKeyFormats.cpp.
struct BoneKeyTrack {
    KeyChannel<math3d::Vector3> positions;
    KeyChannel<math3d::Quaternion> rotations; // as in TransInfo
    KeyChannel<math3d::Vector3> scales = {{1, 1, 1}};
    uint16_t keyCount = 0;
    uint8_t eulerOrder = 0;

    // At the fraction t of the way from a key to the next. A cubic curve that loops bends towards the first key at its
    // end. Hot.
    void Sample(size_t key, float t, TransInfo &out, bool loop = false,
                Interpolation mode = Interpolation::Linear) const;
    // The rotation in the track's own form.
    TransInfo GetKey(size_t key) const { return {positions[key], rotations[key], scales[key], eulerOrder}; }
    // Within the tolerance.
    bool Equals(const BoneKeyTrack &other) const;

    // Before the key of that index, but never before the first. Gives the count. Constant channels stay constant.
    uint16_t InsertKey(size_t key, const TransInfo &value);
    // The first key stays, and at least two.
    void RemoveKey(size_t key);
    void SetKeyFromMatrix(size_t key, const math3d::Matrix &matrix, uint16_t mask);
    // Makes constant the channels whose keys are all alike; and the way back.
    void CollapseConstantChannels(uint16_t mask);
    void ExpandChannels(uint16_t mask);
    void ScalePositions(float factor);
    void ScalePositionsAndScales(float factor);
    // Positions become differences and scales factors. Rotations stay.
    void MakeRelativeToBindPose(const TransInfo &bind);

    // The block in animation and track files. The file's header has the count and the bits of PackFlag. False, with the
    // reader failed and nothing allocated, when the block is not all there.
    bool ReadBinary(common::ByteReader &reader, uint16_t count, uint32_t packFlags = 0);
    static bool SkipBinary(common::ByteReader &reader, uint16_t count, uint32_t packFlags = 0);
    // A channel whose keys would all read back alike is written as one value.
    void WriteBinary(common::ByteWriter &writer, uint32_t packFlags = 0) const;
    size_t GetByteSize(uint32_t packFlags = 0) const;
    // Each child of the element is a key.
    void ReadXml(const utils::XmlDoc &element);
};

// Equal within the tolerance, component by component. Without branches, which moving keys would make a lottery.
inline bool AreAlike(float a, float b) { return std::abs(a - b) <= math3d::kTolerance; }
inline bool AreAlike(const math3d::Vector3 &a, const math3d::Vector3 &b) {
    return AreAlike(a.x, b.x) & AreAlike(a.y, b.y) & AreAlike(a.z, b.z);
}
inline bool AreAlike(const math3d::Quaternion &a, const math3d::Quaternion &b) {
    return AreAlike(a.x, b.x) & AreAlike(a.y, b.y) & AreAlike(a.z, b.z) & AreAlike(a.w, b.w);
}

} // namespace kivo::world
