/*
 * Keeps a sorted list of keys and finds the two around the clock's position. Edits and loading end
 * in Reset, which forgets the last search and restarts the clock on the range of the keys. Copies
 * share one list, and the number of its owners decides whether it may be edited.
 */
#include "engine/world2d/anim/KeyAnimation2D.h"

#include "engine/common/log/LogPrint.h"
#include "engine/utils/xml/XmlDoc.h"
#include "engine/world2d/anim/KeyFrames.h"

#include <algorithm>
#include <cmath>

namespace kivo::world2d {

using utils::XmlDoc;

template <class KeyFrame>
bool KeyAnimation2D<KeyFrame>::InitEdit() {
    if (keys_) return false;
    keys_ = std::make_shared<std::vector<Key>>();
    Reset();
    return true;
}

template <class KeyFrame>
bool KeyAnimation2D<KeyFrame>::Insert(const Key &key) {
    // Keeps the list sorted and free of equal times. Searching relies on the order, and Between
    // divides by the distance between neighbors.
    const auto later = std::ranges::lower_bound(*keys_, key.time, {}, &Key::time);
    if (later != keys_->end() && later->time == key.time) return false;
    keys_->insert(later, key);
    return true;
}

template <class KeyFrame>
bool KeyAnimation2D<KeyFrame>::AddFrame(const Key &key) {
    // The count is 0 without a list and above 1 if a copy shares it, so this one test covers both.
    // It must come first, as Insert needs a list.
    if (keys_.use_count() != 1 || !key.IsFinite() || !Insert(key)) return false;
    Reset();
    return true;
}

template <class KeyFrame>
bool KeyAnimation2D<KeyFrame>::RemoveFrame(float time) {
    if (keys_.use_count() != 1) return false;
    const auto found =
        std::ranges::find_if(*keys_, [time](const Key &key) { return std::abs(key.time - time) < math3d::kTolerance; });
    if (found == keys_->end()) return false;
    keys_->erase(found);
    Reset();
    return true;
}

template <class KeyFrame>
void KeyAnimation2D<KeyFrame>::Reset() {
    if (!keys_) return;
    // Points into the list, whose elements may have moved or gone after an edit.
    later_ = nullptr;
    OnReset();
    if (keys_->empty())
        RestartClock(0, 0);
    else
        RestartClock(keys_->front().time, keys_->back().time);
}

template <class KeyFrame>
auto KeyAnimation2D<KeyFrame>::Search(float time) -> Place {
    const auto later = std::ranges::lower_bound(*keys_, time, {}, &Key::time);
    if (later == keys_->end()) return {};
    // A position exactly on a key needs no neighbor, which the first key would not have before it.
    if (later->time == time) return {&*later, &*later, 0};
    if (later == keys_->begin()) return {};
    // Neither the end nor the first key gets here, so `later_[-1]` is valid. With keys at 0 and
    // 1000 and a time of 250, the share of the earlier one is 0.75.
    later_ = &*later;
    return Between(time);
}

template <class KeyFrame>
void KeyAnimation2D<KeyFrame>::ReadKeys(const XmlDoc &element) {
    // A new list, so that copies keep the keys they had shared.
    keys_ = std::make_shared<std::vector<Key>>();
    for (int i = 0, count = element->GetChildCount(); i < count; ++i) {
        Key key;
        key.Read(element.GetChild("", i));
        // The order in the file does not matter. Of several keys with the same time, the first one
        // stays, without a message.
        if (key.IsFinite())
            Insert(key);
        else
            common::LogError("%s key frame %d is not finite, and is left out", GetFormat().noun, i);
    }
    Reset();
}

template <class KeyFrame>
void KeyAnimation2D<KeyFrame>::WriteKeys(const XmlDoc &element) const {
    for (const Key &key : GetKeys()) key.Write(element.AddChild("Frame"));
}

// The methods are defined in this file, so each kind of key needs a line here. It must have a
// `time`, IsFinite, Read, and Write.
template class KeyAnimation2D<TrackKeyFrame>;
template class KeyAnimation2D<ColorKeyFrame>;

} // namespace kivo::world2d
