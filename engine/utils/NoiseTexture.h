#pragma once

#include <cstdint>
#include <span>

namespace kivo::utils {

enum class NoiseMode : int32_t {
    Fractal = 0, // clouds: octaves of smooth noise
    Blob = 1,    // soft spots of random strength
};

// Fills images with noise, the same for the same settings. Main thread only.
//
// An image has first * second pixels, at most a million (2^20), one row after the other. Fractal noise takes `first` as
// the length of a row, blob noise takes it as the number of rows. False, with nothing written, for an image that is too
// large or does not fit into `out`, and for a detail that gives nothing to draw or would take forever.
class NoiseTexture {
public:
    static NoiseTexture &Instance();

    void SetSeed(int32_t seed) { seed_ = seed; }
    // Times 16: the number of octaves, or half the radius of a spot. At most 4.
    void SetDetail(float detail) { detail_ = detail; }
    // How large fractal noise appears.
    void SetZoom(float zoom) { zoom_ = zoom; }
    // How much of its strength an octave leaves to the next one in a colour image; in a grey one it is twice the
    // detail.
    void SetPersistence(float persistence) { persistence_ = persistence; }

    bool Generate8(NoiseMode mode, std::span<uint8_t> out, uint32_t first, uint32_t second) const;
    // Opaque 0xAARRGGBB pixels of one tint. Fractal noise takes only its hue: the strongest channel reaches 255. With
    // blob noise a channel above 1 wraps round.
    bool GenerateColor(NoiseMode mode, std::span<uint32_t> out, uint32_t first, uint32_t second, float red, float green,
                       float blue) const;

private:
    struct Field;
    bool Fill(NoiseMode mode, float persistence, size_t size, uint32_t first, uint32_t second, Field &out) const;

    int32_t seed_ = 0;
    float detail_ = 0.5f, zoom_ = 0.5f, persistence_ = 0.5f;
};

} // namespace kivo::utils
