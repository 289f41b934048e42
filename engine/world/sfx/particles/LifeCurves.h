#pragma once

#include "engine/math3d/Color.h"
#include "engine/world/sfx/Float4.h"

#include <array>
#include <span>
#include <vector>

namespace kivo::world {

class ParticlePolyFxData;

// A particle's colour is its curve's times the first, plus the second.
struct ParticleTint {
    Float4 Apply(Float4 color) const { return color * factor + offset; }
    Float4 factor, offset;
};

// The three curves that run over a particle's life, made ready to be read together.
class LifeCurves {
public:
    struct Value {
        Float4 color; // from 0 to 255, in the order of a vertex colour's bytes
        Float4 size;  // the factors of the width and of the height
    };

    // The record is borrowed.
    void Init(const ParticlePolyFxData &record);

    // What some particles have of their curves at once.
    struct Block {
        static constexpr uint32_t kMost = 64;
        alignas(16) uint32_t colors[kMost]; // tinted and packed
        Float4 sizes[kMost];
    };

    // For at most Block::kMost particles. Hot: without a search, and mostly without a branch that is hard to foresee.
    void Read(const float *ages, const float *lives, uint32_t count, const ParticleTint &tint, Block &out) const;
    Value Sample(float lifeFraction) const;

private:
    static constexpr int kCells = 128;

    // From one key of any curve to the next, all three are straight. The height is as the record has it.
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
    bool isHeightARatio_ = false;                       // to the width
    std::vector<Piece> pieces_;                         // none where a curve repeats, or the record asks for caches
    std::array<uint16_t, kCells + 1> firstPieces_ = {}; // for equal parts of a life
    std::vector<math3d::Color32> colorCache_;
    std::vector<float> widthCache_, heightCache_;
};

} // namespace kivo::world
