#pragma once

#include "engine/world2d/anim/KeyAnimation2D.h"
#include "engine/world2d/anim/KeyFrames.h"

namespace kivo::world2d {

// Moves, turns and scales its node by as much as its keys have changed since the last frame. It never sets anything, so
// it adds up with other tracks and with what scripts do. A scale of 0 in a key stands for that of the key before.
class Track2D final : public KeyAnimation2D<TrackKeyFrame> {
public:
    // Bits that scripts know.
    enum Attach : int32_t { AttachPosition = 1, AttachRotation = 2, AttachScale = 4, AttachAll = 7 };
    enum Accum : int32_t { AccumRotation = 0x007, AccumScale = 0x070, AccumPosition = 0x700, AccumAll = 0x777 };

    explicit Track2D(const char *name) : KeyAnimation2D(name, AttachAll) {}
    Track2D(const Track2D &other);

    void SetSpeed(float speed) { clock_.SetSpeed(speed); }
    float GetSpeed() const { return clock_.GetSpeed(); }
    void Update(double frameTime) override;

    int32_t accumType = 0; // what the next loop builds on, in place of jumping back

private:
    void OnReset() override;
    void Turn(const Place &place, bool applies);
    void Scale(const Place &place, bool applies);

    const Format &GetFormat() const override;
    void ReadFlags(const utils::XmlDoc &element) override;
    void WriteFlags(const utils::XmlDoc &element) const override;

    int32_t changing_ = 0; // bits of Attach: in what its keys differ
    Transform2D sample_;   // of the last frame
};

} // namespace kivo::world2d
