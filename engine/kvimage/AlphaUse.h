#pragma once

#include "engine/kvimage/SurfaceData.h"

namespace kivo::image {

// What a picture's alpha is for, as far as its pixels tell. Its smaller levels are made accordingly.
struct AlphaUse {
    static AlphaUse Of(const SurfaceData &picture);

    // Behind the transparent pixels is one colour, which nobody is to see. Where more is painted, alpha may be
    // something else, such as how much a wall shines.
    bool hidesColor = false;
    // Leaves and fences are drawn where alpha reaches a material's reference. This share of the picture is; 0 for
    // smooth alpha.
    float cutOutShare = 0;
};

// Scales the alpha of a level so that this share is drawn of it, too. The mean alpha of thin leaves soon lies below the
// reference, and they would fade away.
void KeepCutOutShare(SurfaceData &level, float share);

// Whether behind the transparent pixels is what paint programs leave there: black or white. Where more is painted,
// alpha may be something else. Soft edges tell whether a picture is premultiplied, for then no colour is above its
// alpha; there black is meant. Of one with hard edges only the caller knows.
bool HasFilling(const SurfaceData &picture, bool mayBePremultiplied);

// Whether the last byte of a pixel's four is its alpha.
bool EndsWithAlpha(PixelFormat format);

} // namespace kivo::image
