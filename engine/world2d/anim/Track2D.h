#pragma once

#include "engine/world2d/anim/KeyAnimation2D.h"
#include "engine/world2d/anim/KeyFrames.h"

namespace kivo::world2d {

// Moves, rotates, and scales its node by as much as its keys have changed since the last frame. It never sets absolute
// values, so it can be combined with other tracks and with scripts. A scale of 0 in a key means the scale of the key
// before.
class Track2D final : public KeyAnimation2D<TrackKeyFrame> {
public:
    // Scripts use the same bits.
    enum Attach : int32_t { AttachPosition = 1, AttachRotation = 2, AttachScale = 4, AttachAll = 7 };
    enum Accum : int32_t { AccumRotation = 0x007, AccumScale = 0x070, AccumPosition = 0x700, AccumAll = 0x777 };

    explicit Track2D(const char *name) : KeyAnimation2D(name, AttachAll) {}
    Track2D(const Track2D &other);

    void SetSpeed(float speed) { clock_.SetSpeed(speed); }
    float GetSpeed() const { return clock_.GetSpeed(); }
    void Update(double frameTime) override;

    int32_t accumType = 0; // what continues in the next loop, instead of jumping back

private:
    void OnReset() override;
    void Turn(const Place &place, bool applies);
    void Scale(const Place &place, bool applies);

    const Format &GetFormat() const override;
    void ReadFlags(const utils::XmlDoc &element) override;
    void WriteFlags(const utils::XmlDoc &element) const override;

    int32_t changing_ = 0; // bits of Attach: properties in which the keys differ
    Transform2D sample_;   // of the last frame
};

} // namespace kivo::world2d
