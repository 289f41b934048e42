#pragma once

#include "engine/world2d/anim/Animation2D.h"

#include <vector>

namespace kivo::world2d {

// An animation along key frames of that kind (KeyFrames.h). Copies share their keys, which neither can edit then.
template <class KeyFrame>
class KeyAnimation2D : public Animation2D {
public:
    using Key = KeyFrame;

    // It has a list of keys, which may be empty. Without one it does nothing.
    bool HasData() const { return keys_ != nullptr; }
    std::span<const Key> GetKeys() const { return keys_ ? std::span<const Key>(*keys_) : std::span<const Key>(); }
    // Gives it an empty list. False when it has one.
    bool InitEdit();
    // Both start it anew. False without a list of its own; the first also for a time that has a key and for a key that
    // is not finite, the second unless one lies within 0.0001 ms.
    bool AddFrame(const Key &key);
    bool RemoveFrame(float time);
    // From the first key on. The object stays as it is.
    void Reset();

protected:
    // Where the clock stands: at `earlier` for a share of 1, at `later` for one of 0.
    struct Place {
        const Key *earlier = nullptr, *later = nullptr; // null outside the keys
        float share = 0;
    };

    using Animation2D::Animation2D;

    // Hot: mostly it is where it was.
    Place FindPlace() {
        const auto time = float(clock_.GetPosition());
        if (!later_ || !(later_[-1].time < time && time < later_->time)) [[unlikely]]
            return Search(time);
        return Between(time);
    }
    // Before its clock is.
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

    std::shared_ptr<std::vector<Key>> keys_; // by their times, of which no two are the same
    const Key *later_ = nullptr;             // of the last search; never the first
};

} // namespace kivo::world2d
