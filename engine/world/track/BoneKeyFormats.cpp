/*
 * Converts the keys of a bone track to and from a compact binary block, and reads them from XML.
 * Forms derives the storage of each channel from the Euler order and the pack flags. The block
 * contains neither the flags nor the key count, so a reader must pass the ones used for writing. A
 * channel whose stored values are all alike shrinks to a single value.
 */
#include "engine/common/ByteWriter.h"
#include "engine/utils/xml/XmlDoc.h"
#include "engine/world/track/BoneKeyTrack.h"
#include "engine/world/track/KeyPacking.h"

#include <array>

// The block:
//
//     u8 x 3   whether positions, rotations and scales are animated
//     u8       Euler order; 0 for quaternions
//     then the positions, the rotations and the scales: one for each key where they are animated, else one

namespace kivo::world {

using common::ByteReader;
using common::ByteWriter;
using math3d::Quaternion;
using math3d::Vector3;

namespace {

// How one value of a channel is stored.
struct Form {
    enum Number { Float, Half, Packed };

    Number number;
    size_t components;

    // A packed value is one 32-bit word. Otherwise three halves take 6 bytes and four floats 16.
    size_t GetSize() const { return number == Packed ? 4 : components * (number == Half ? 2 : 4); }

    template <class Value>
    Value Read(ByteReader &reader) const {
        // Euler angles are stored as three numbers, so they come back with w = 1.
        std::array<float, 4> c = {0, 0, 0, 1};
        // The cast relies on Quaternion being four floats in the order x, y, z, w.
        if (number == Packed)
            c = std::bit_cast<std::array<float, 4>>(UnpackQuaternion(reader.Read<uint32_t>()));
        else
            for (float &component : std::span(c).first(components))
                component = number == Half ? HalfToFloat(reader.Read<uint16_t>()) : reader.Read<float>();
        if constexpr (std::is_same_v<Value, Quaternion>)
            return {c[0], c[1], c[2], c[3]};
        else
            return {c[0], c[1], c[2]};
    }

    void Write(ByteWriter &writer, const Quaternion &q) const {
        if (number == Packed) return writer.Write<uint32_t>(PackQuaternion(q));
        const std::array c = {q.x, q.y, q.z, q.w};
        for (float component : std::span(c).first(components))
            number == Half ? writer.Write<uint16_t>(FloatToHalf(component)) : writer.Write<float>(component);
    }
    // The w that is filled in here is never written, because the forms of positions and scales
    // have three components.
    void Write(ByteWriter &writer, const Vector3 &v) const { Write(writer, Quaternion{v.x, v.y, v.z}); }
};

struct Forms {
    Form position, rotation, scale;

    Forms(uint8_t eulerOrder, uint32_t packFlags)
        : position{Form::Float, 3}, rotation{packFlags & PackFlag::kHalfRotations ? Form::Half : Form::Float,
                                             eulerOrder ? 3u : 4u},
          scale{packFlags & PackFlag::kHalfScales ? Form::Half : Form::Float, 3} {
        // Packing wins over kHalfRotations, but applies to quaternions only: Euler angles remain
        // three halves or floats.
        if (!eulerOrder && (packFlags & PackFlag::kPackedQuaternions)) rotation.number = Form::Packed;
    }
};

struct Head {
    bool hasPositionKeys, hasRotationKeys, hasScaleKeys;
    uint8_t eulerOrder;

    static Head Read(ByteReader &reader) {
        const auto flag = [&] { return reader.Read<uint8_t>() != 0; };
        // The elements of a braced list are evaluated from left to right, so the bytes are read in
        // the order of the block.
        return {flag(), flag(), flag(), reader.Read<uint8_t>()};
    }
};

template <class Value>
void ReadChannel(ByteReader &reader, Form form, bool isAnimated, uint16_t count, KeyChannel<Value> &channel) {
    // A channel that is not animated has one value in the block, even if the count is 0.
    if (!isAnimated) channel.constant = form.Read<Value>(reader);
    channel.keys.resize(isAnimated ? count : 0);
    for (Value &key : channel.keys) key = form.Read<Value>(reader);
}

struct StoredChannel {
    bool isAnimated;
    std::string bytes;
};

// Encodes the keys first and compares what a reader would get back, so a difference that the
// format loses does not keep a channel animated. As halves, 1 and 1.0001 both become 1.
template <class Value>
StoredChannel Store(const KeyChannel<Value> &channel, Form form) {
    ByteWriter writer;
    // The first pass runs even without keys, so a constant channel stores its one value.
    for (size_t key = 0; key == 0 || key < channel.keys.size(); ++key) form.Write(writer, channel[key]);
    StoredChannel stored = {false, writer.Take()};

    ByteReader reader(stored.bytes.data(), stored.bytes.size());
    // Each value is compared with the first, not with its predecessor, so a slow drift still
    // counts as animation.
    const Value first = form.Read<Value>(reader);
    while (reader.Remaining() && !stored.isAnimated) stored.isAnimated = !AreAlike(form.Read<Value>(reader), first);
    if (!stored.isAnimated) stored.bytes.resize(form.GetSize());
    return stored;
}

TransInfo ReadKey(const utils::XmlDoc &element, uint8_t eulerOrder) {
    TransInfo key;
    element.GetVector3("", "Position", key.position, {});
    element.GetVector3("", "Scale", key.scale, {1, 1, 1});
    // The rotation field serves both cases: with an Euler order, its x, y and z are angles and not
    // parts of a quaternion.
    if (eulerOrder) {
        Vector3 angles;
        element.GetVector3("", "Euler", angles, {});
        key.rotation = {angles.x, angles.y, angles.z};
    } else {
        element.GetQuaternion("", "Rotation", key.rotation, {});
    }
    return key;
}

} // namespace

// Moves past a block by its computed size. For 10 animated rotations as half quaternions, with
// constant float position and scale, the head's 4 bytes are followed by 12 + 80 + 12.
bool BoneKeyTrack::SkipBinary(ByteReader &reader, uint16_t count, uint32_t packFlags) {
    const Head head = Head::Read(reader);
    const Forms forms(head.eulerOrder, packFlags);
    const auto size = [&](Form form, bool isAnimated) { return form.GetSize() * (isAnimated ? count : 1); };
    return reader.Skip(size(forms.position, head.hasPositionKeys) + size(forms.rotation, head.hasRotationKeys) +
                       size(forms.scale, head.hasScaleKeys));
}

bool BoneKeyTrack::ReadBinary(ByteReader &reader, uint16_t count, uint32_t packFlags) {
    // The copy stays at the start of the block while the original moves past it. If that fails,
    // the track is still unchanged.
    ByteReader block = reader;
    if (!SkipBinary(reader, count, packFlags)) return false;
    const Head head = Head::Read(block);
    const Forms forms(head.eulerOrder, packFlags);
    *this = {.keyCount = count, .eulerOrder = head.eulerOrder};
    ReadChannel(block, forms.position, head.hasPositionKeys, count, positions);
    ReadChannel(block, forms.rotation, head.hasRotationKeys, count, rotations);
    ReadChannel(block, forms.scale, head.hasScaleKeys, count, scales);
    return true;
}

void BoneKeyTrack::WriteBinary(ByteWriter &writer, uint32_t packFlags) const {
    const Forms forms(eulerOrder, packFlags);
    // The channels are encoded before the head is written, because only Store finds out which of
    // them are animated.
    const StoredChannel channels[] = {Store(positions, forms.position), Store(rotations, forms.rotation),
                                      Store(scales, forms.scale)};
    for (const StoredChannel &channel : channels) writer.Write<uint8_t>(channel.isAnimated);
    writer.Write<uint8_t>(eulerOrder);
    for (const StoredChannel &channel : channels) writer.WriteText(channel.bytes);
}

// Encodes the whole block, since its size depends on which channels turn out to be constant.
size_t BoneKeyTrack::GetByteSize(uint32_t packFlags) const {
    ByteWriter writer;
    WriteBinary(writer, packFlags);
    return writer.Size();
}

void BoneKeyTrack::ReadXml(const utils::XmlDoc &element) {
    Head head;
    int32_t order;
    element->GetAttributeBool("", "HasPositionKeys", head.hasPositionKeys, false);
    element->GetAttributeBool("", "HasRotationKeys", head.hasRotationKeys, false);
    element->GetAttributeBool("", "HasScaleKeys", head.hasScaleKeys, false);
    element->GetAttributeInt("", "EulerFlags", order, 0);

    // The element itself holds the constant values, its children the keys. The Euler order must be
    // known by now, as it selects the attribute for the rotation.
    const TransInfo constants = ReadKey(element, uint8_t(order));
    // The key count has 16 bits, so children beyond the first 65535 are ignored.
    const int count = std::min<int>(element->GetChildCount(), UINT16_MAX);
    *this = {{constants.position}, {constants.rotation}, {constants.scale}, uint16_t(count), uint8_t(order)};
    for (int i = 0; i < count; ++i) {
        const TransInfo key = ReadKey(element.GetChild("", i), eulerOrder);
        if (head.hasPositionKeys) positions.keys.push_back(key.position);
        if (head.hasRotationKeys) rotations.keys.push_back(key.rotation);
        if (head.hasScaleKeys) scales.keys.push_back(key.scale);
    }
}

} // namespace kivo::world
