/*
 * Adds two effects that need no model or texture of their own: an endless flare on a circular
 * track, and a short camera shake.
 */
#include "tests/game/props/Assets.h"
#include "tests/support/SfxFile.h"

namespace kivo::props {

using namespace tests;

void AddDazzle(Assets &assets) {
    // A lamp that drifts around the yard and pulsates.
    const SfxElement flare = SfxRecord("LensFlare", "flare", {{"FxLifeSpan", 3.f}},
                                       {SfxCurve("StrengthFrame", {{0, 0.7f}, {0.5f, 1}, {1, 0.7f}}, 3),
                                        SfxColorCurve("ColorFrame", {{0, 0xFFFFC080}})});
    // The strength curve starts and ends at 0.7, so the pulse repeats without a jump.
    assets["dazzle/lamp.sfx"] =
        SfxFile({{"EndLessPlay", true}}, {WithTrack(flare, {"TrackCircle", {{"Radius", 2.2f}, {"TimeLen", 14.f}}})})
            .Text();

    // The impact of a falling crate.
    const XmlAttributes thud = {{"MoveDirection", Xyz(0, 1, 0)}, {"MoveDuration", 0.35f}, {"Frequency", 3.f}};
    // The distance runs down to 0, so the camera ends where it was.
    assets["dazzle/thud.sfx"] =
        SfxFile({}, {SfxRecord("FxCamera", "thud", thud, {SfxCurve("DistFrame", {{0, 0.07f}, {1, 0}})})}).Text();
}

} // namespace kivo::props
