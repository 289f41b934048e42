#pragma once

#include "engine/math3d/Color.h"
#include "engine/world/sfx/Float4.h"

#include <array>
#include <span>
#include <vector>

namespace kivo::world {

class ParticlePolyFxData;

// The three curves that run over a particle's life, made ready to be read together.
class LifeCurves {
public:
    struct Value {
        Float4 color; // from 0 to 255, in the order of a vertex colour's bytes
        Float4 size;  // the factors of the width and of the height, the second as the record has it
    };

    // The record is borrowed.
    void Init(const ParticlePolyFxData &record);

    // For so many particles. Hot: without a search, and mostly without a branch that is hard to foresee.
    void Read(const float *ages, const float *lives, std::span<Value> out) const;
    Value Sample(float lifeFraction) const;

private:
    static constexpr int kCells = 128;

    // From one key of any curve to the next, all three are straight.
    struct Piece {
        Value last, slope;
        float end;
    };

    template <bool isStraight>
    void ReadPieces(const float *ages, const float *lives, std::span<Value> out) const;
    void BuildPieces();
    void BuildCaches();

    const ParticlePolyFxData *record_ = nullptr;
    std::vector<Piece> pieces_;                         // none where a curve repeats, or the record asks for caches
    std::array<uint16_t, kCells + 1> firstPieces_ = {}; // for equal parts of a life
    std::vector<math3d::Color32> colorCache_;
    std::vector<float> widthCache_, heightCache_;
};

} // namespace kivo::world
