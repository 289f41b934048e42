/*
 * Edits and compares the keys of one bone. A channel holds either one constant or exactly keyCount
 * keys, and the methods keep to that: inserting and removing touch only channels with keys and
 * then change the count, while expanding and collapsing switch between the two forms. Changes to
 * values apply to both forms, so callers need not know which one a channel has.
 */
#include "engine/world/track/BoneKeyTrack.h"

#include "engine/world/space/Transform.h"

#include <cstddef>

namespace kivo::world {

using math3d::Vector3;

namespace {

// Visits the channels of the mask, each with the member of TransInfo that it fills.
void ForChannels(BoneKeyTrack &track, uint16_t mask, auto visit) {
    if (mask & TransChannel::kPosition) visit(track.positions, &TransInfo::position);
    if (mask & TransChannel::kRotation) visit(track.rotations, &TransInfo::rotation);
    if (mask & TransChannel::kScale) visit(track.scales, &TransInfo::scale);
}

void ChangeAll(KeyChannel<Vector3> &channel, auto change) {
    channel.constant = change(channel.constant);
    for (Vector3 &key : channel.keys) key = change(key);
}

template <class Value>
bool HaveAlikeKeys(const KeyChannel<Value> &a, const KeyChannel<Value> &b) {
    const auto alike = [](const Value &x, const Value &y) { return AreAlike(x, y); };
    // Two constants have no keys to compare, so the first values are compared as well. A constant
    // and an animated channel differ even if their values match, because their numbers of keys do.
    return std::ranges::equal(a.keys, b.keys, alike) && alike(a[0], b[0]);
}

} // namespace

bool BoneKeyTrack::Equals(const BoneKeyTrack &other) const {
    return keyCount == other.keyCount && eulerOrder == other.eulerOrder && HaveAlikeKeys(positions, other.positions) &&
           HaveAlikeKeys(rotations, other.rotations) && HaveAlikeKeys(scales, other.scales);
}

uint16_t BoneKeyTrack::InsertKey(size_t key, const TransInfo &value) {
    // A key at keyCount is appended. A track without keys refuses every index, and a full one
    // would wrap the count to 0.
    if (key == 0 || key > keyCount || keyCount == UINT16_MAX) return keyCount;
    ForChannels(*this, TransChannel::kAll, [&](auto &channel, auto part) {
        if (channel.IsAnimated()) channel.keys.insert(channel.keys.begin() + ptrdiff_t(key), value.*part);
    });
    return ++keyCount;
}

void BoneKeyTrack::RemoveKey(size_t key) {
    if (key == 0 || key >= keyCount || keyCount <= 2) return;
    ForChannels(*this, TransChannel::kAll, [&](auto &channel, auto) {
        if (channel.IsAnimated()) channel.keys.erase(channel.keys.begin() + ptrdiff_t(key));
    });
    --keyCount;
}

void BoneKeyTrack::SetKeyFromMatrix(size_t key, const math3d::Matrix &matrix, uint16_t mask) {
    if (key >= keyCount) return;
    TransInfo value = {.eulerOrder = eulerOrder};
    value.SetFromMatrix(matrix);
    // A constant channel has no keys[key] to write to. Expanding gives its other keys the old
    // constant.
    ExpandChannels(mask);
    ForChannels(*this, mask, [&](auto &channel, auto part) { channel.keys[key] = value.*part; });
}

void BoneKeyTrack::CollapseConstantChannels(uint16_t mask) {
    ForChannels(*this, mask, [](auto &channel, auto) {
        // Compares with the first key, not the previous one, so a slow drift in tiny steps is not
        // lost. A channel without keys passes and gets its own constant again.
        if (std::ranges::all_of(channel.keys, [&](const auto &key) { return AreAlike(key, channel[0]); }))
            channel = {channel[0]};
    });
}

void BoneKeyTrack::ExpandChannels(uint16_t mask) {
    ForChannels(*this, mask, [&](auto &channel, auto) { channel.keys.resize(keyCount, channel.constant); });
}

void BoneKeyTrack::ScalePositions(float factor) {
    ChangeAll(positions, [&](const Vector3 &position) { return position * factor; });
}

void BoneKeyTrack::ScalePositionsAndScales(float factor) {
    ScalePositions(factor);
    ChangeAll(scales, [&](const Vector3 &scale) { return scale * factor; });
}

void BoneKeyTrack::MakeRelativeToBindPose(const TransInfo &bind) {
    ChangeAll(positions, [&](const Vector3 &position) { return position - bind.position; });
    // A zero bind scale cannot be divided by, so the scales then stay as they are.
    if (!bind.scale.IsZero()) ChangeAll(scales, [&](const Vector3 &scale) { return Unscaled(scale, bind.scale); });
}

} // namespace kivo::world
