#pragma once

#include "engine/math3d/Color.h"
#include "engine/world/sfx/Float4.h"

#include <array>
#include <span>
#include <vector>

namespace kivo::world {

class ParticlePolyFxData;

// Tints a particle: the color from its curve * factor + offset.
struct ParticleTint {
    Float4 Apply(Float4 color) const { return color * factor + offset; }
    Float4 factor, offset;
};

// The curves for color, width and height over a particle's life, prepared for fast lookup.
class LifeCurves {
public:
    struct Value {
        Float4 color; // 0 to 255, in the byte order of a vertex color
        Float4 size;  // the factors of the width and of the height
    };

    // The record must outlive this.
    void Init(const ParticlePolyFxData &record);

    // The values of the curves for up to kMax particles.
    struct Block {
        static constexpr uint32_t kMax = 64;
        alignas(16) uint32_t colors[kMax]; // tinted and packed
        Float4 sizes[kMax];
    };

    // For up to Block::kMax particles. Hot path: needs no search, and hardly any unpredictable branch.
    void Read(const float *ages, const float *lives, uint32_t count, const ParticleTint &tint, Block &out) const;
    Value Sample(float lifeFraction) const;

private:
    static constexpr int kCells = 128;

    // The part between two neighboring keys of any of the curves, where all three are linear. The height is as in the
    // record.
    struct Piece {
        Value last, slope;
        float end;
    };

    template <bool isStraight>
    void ReadPieces(const float *ages, const float *lives, uint32_t count, const ParticleTint &tint, Block &out) const;
    Value SampleRaw(float lifeFraction) const;
    void BuildPieces();
    void BuildCaches();

    const ParticlePolyFxData *record_ = nullptr;
    bool isHeightARatio_ = false;                       // the height is relative to the width
    std::vector<Piece> pieces_;                         // empty if a curve repeats, or if the record uses caches
    std::array<uint16_t, kCells + 1> firstPieces_ = {}; // first piece for each of kCells equal parts of a life
    std::vector<math3d::Color32> colorCache_;
    std::vector<float> widthCache_, heightCache_;
};

} // namespace kivo::world
