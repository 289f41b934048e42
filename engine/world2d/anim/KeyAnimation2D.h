#pragma once

#include "engine/world2d/anim/Animation2D.h"

#include <vector>

namespace kivo::world2d {

// An animation with key frames of one kind, see KeyFrames.h. Copies share their keys, and then neither of them can edit
// the keys.
template <class KeyFrame>
class KeyAnimation2D : public Animation2D {
public:
    using Key = KeyFrame;

    // Whether there is a list of keys, which may be empty. Without a list, the animation does nothing.
    bool HasData() const { return keys_ != nullptr; }
    std::span<const Key> GetKeys() const { return keys_ ? std::span<const Key>(*keys_) : std::span<const Key>(); }
    // Creates an empty list of keys. Returns false if there already is a list.
    bool InitEdit();
    // Both restart the animation. They return false if it has no list of keys, or shares its list. AddFrame also
    // returns false if there is a key at the same time, or if the key is not finite. RemoveFrame returns false if there
    // is no key within 0.0001 ms.
    bool AddFrame(const Key &key);
    bool RemoveFrame(float time);
    // Restarts from the first key. Does not change the object.
    void Reset();

protected:
    // The position of the clock between two keys. `share` is 1 at `earlier`, and 0 at `later`.
    struct Place {
        const Key *earlier = nullptr, *later = nullptr; // null outside of the keys
        float share = 0;
    };

    using Animation2D::Animation2D;

    // Hot path. The clock is usually still between the same keys.
    Place FindPlace() {
        const auto time = float(clock_.GetPosition());
        if (!later_ || !(later_[-1].time < time && time < later_->time)) [[unlikely]]
            return Search(time);
        return Between(time);
    }
    // Called by Reset, before the clock is restarted.
    virtual void OnReset() {}

private:
    Place Between(float time) const {
        return {later_ - 1, later_, (later_->time - time) / (later_->time - later_[-1].time)};
    }
    Place Search(float time);
    bool Insert(const Key &key);
    void DropKeys() final { keys_.reset(); }
    void ReadKeys(const utils::XmlDoc &element) final;
    void WriteKeys(const utils::XmlDoc &element) const final;

    std::shared_ptr<std::vector<Key>> keys_; // sorted by time; no two have the same time
    const Key *later_ = nullptr;             // result of the last search; never the first key
};

} // namespace kivo::world2d
