#pragma once

#include "engine/kvimage/SurfaceData.h"

namespace kivo::image {

// Estimates from the pixels of an image what its alpha is used for. Smaller levels are generated accordingly.
struct AlphaUse {
    static AlphaUse Of(const SurfaceData &picture);

    // Transparent pixels have a plain color that is not meant to be seen. If they contain a painted image instead,
    // alpha may have another meaning, such as how much a wall shines.
    bool hidesColor = false;
    // Leaves and fences are drawn where alpha reaches the reference of the material. This is the drawn share of the
    // image, or 0 if alpha is smooth.
    float alphaCoverage = 0;
};

// Scales the alpha of a smaller level so that the same share of it is drawn. Otherwise thin leaves would disappear,
// because their average alpha soon falls below the reference.
void PreserveAlphaCoverage(SurfaceData &level, float share);

// Whether transparent pixels are black or white, as paint programs leave them. If they contain a painted image, alpha
// may have another meaning. False for premultiplied images, where black is intended: they have soft edges, and no color
// is above its alpha. If an image has only hard edges, `mayBePremultiplied` decides.
bool HasMatteColor(const SurfaceData &picture, bool mayBePremultiplied);

// Whether a pixel has four bytes, and the last one is alpha.
bool EndsWithAlpha(PixelFormat format);

} // namespace kivo::image
