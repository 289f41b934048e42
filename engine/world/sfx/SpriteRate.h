#pragma once

namespace kivo::render {
class ITexture;
}

namespace kivo::world {

class SfxBase;

// Warns if an effect blends between the frames of a sheet that plays too fast for this to be visible. The sheet plays
// at its own speed times `rate`, or once in `sequenceLength` seconds.
void CheckSpriteRate(bool atOwnSpeed, const render::ITexture &sheet, float sequenceLength, float rate,
                     const SfxBase &effect);

} // namespace kivo::world
