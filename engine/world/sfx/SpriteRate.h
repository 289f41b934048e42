#pragma once

namespace kivo::render {
class ITexture;
}

namespace kivo::world {

class SfxBase;

// Warns of an effect that blends the frames of a sheet which runs too fast for that to be seen. The sheet runs either
// at its own speed times `rate`, or once in `sequenceLength` seconds.
void CheckSpriteRate(bool atOwnSpeed, const render::ITexture &sheet, float sequenceLength, float rate,
                     const SfxBase &effect);

} // namespace kivo::world
