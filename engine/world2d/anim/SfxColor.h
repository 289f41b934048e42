#pragma once

#include "engine/world2d/anim/KeyAnimation2D.h"
#include "engine/world2d/anim/KeyFrames.h"

namespace kivo::world2d {

// Sets the color of its node's object from its keys. This may be limited to alpha, or to red, green, and blue. Reset
// keeps the current direction.
class SfxColor final : public KeyAnimation2D<ColorKeyFrame> {
public:
    // Scripts use the same bits.
    enum Attach : int32_t { AttachAlpha = 8, AttachColor = 16, AttachAll = 24 };

    explicit SfxColor(const char *name) : KeyAnimation2D(name, AttachAll) {}
    SfxColor(const SfxColor &other) : KeyAnimation2D(other) { Reset(); }

    void Update(double frameTime) override;

private:
    const Format &GetFormat() const override;
    void ReadFlags(const utils::XmlDoc &element) override;
    void WriteFlags(const utils::XmlDoc &element) const override;

    math3d::Color32 sample_ = 0xffffffff; // keeps its value outside of the keys
};

} // namespace kivo::world2d
