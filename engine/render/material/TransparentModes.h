/*
 * Translates each transparent mode into a depth preset, a blend preset and whether pixels are cut
 * out by their alpha. The table is indexed by the mode, so its rows must stay in the order of the
 * enum.
 */
#pragma once

#include "engine/render/effect/IStatesCache.h"
#include "engine/render/material/IMaterial.h"

namespace kivo::render {

struct TransparentModeTraits {
    DepthPreset depth;
    BlendPreset blend;
    // Independent of blending: AlphaRWZTest does both.
    bool cutsOut;

    constexpr bool Blends() const { return blend != BlendPreset::Off; }
};

// In the order of TransparentMode, starting with Opaque.
inline constexpr TransparentModeTraits kTransparentModes[] = {
    {DepthPreset::TestAndWrite, BlendPreset::Off, false},   // Opaque
    {DepthPreset::Test, BlendPreset::Alpha, false},         // AlphaRZ
    {DepthPreset::TestAndWrite, BlendPreset::Off, true},    // AlphaTest
    {DepthPreset::TestAndWrite, BlendPreset::Alpha, false}, // AlphaRWZ
    {DepthPreset::Test, BlendPreset::Add, false},           // BlendAdd
    {DepthPreset::TestAndWrite, BlendPreset::Alpha, true},  // AlphaRWZTest
};

// Null for Unset and for invalid values.
constexpr const TransparentModeTraits *FindTraits(TransparentMode mode) {
    // Opaque is 1 and gets row 0. A mode of 0 wraps around to 4294967295, so the one comparison
    // below rejects values on both sides.
    const uint32_t index = uint32_t(mode) - 1;
    return index < std::size(kTransparentModes) ? &kTransparentModes[index] : nullptr;
}

// False for modes without a row.
constexpr bool CutsOut(TransparentMode mode) { return FindTraits(mode) && FindTraits(mode)->cutsOut; }

inline constexpr const char *kAlphaTestMacro = "ALPHA_TEST_ENABLE";

} // namespace kivo::render
