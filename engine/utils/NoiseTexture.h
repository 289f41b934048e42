#pragma once

#include <cstdint>
#include <span>

namespace kivo::utils {

enum class NoiseMode : int32_t {
    Fractal = 0, // clouds: octaves of smooth noise
    Blob = 1,    // soft spots of random strength
};

// Fills images with noise. The same settings always give the same image. Main thread only.
//
// An image has `first` * `second` pixels, at most a million (2^20), stored row by row. For fractal noise `first` is the
// width, for blob noise it is the height. The functions write nothing and return false if the image is too large or
// does not fit into `out`, or if the detail is out of range.
class NoiseTexture {
public:
    static NoiseTexture &Instance();

    void SetSeed(int32_t seed) { seed_ = seed; }
    // At most 4. Multiplied by 16, this is the number of octaves (Fractal), or half the radius of a spot in pixels
    // (Blob).
    void SetDetail(float detail) { detail_ = detail; }
    // Scale of fractal noise: larger values give larger clouds.
    void SetZoom(float zoom) { zoom_ = zoom; }
    // Amplitude of an octave relative to the one before it. Only for color images: gray ones use twice the detail
    // instead.
    void SetPersistence(float persistence) { persistence_ = persistence; }

    bool Generate8(NoiseMode mode, std::span<uint8_t> out, uint32_t first, uint32_t second) const;
    // Generates opaque 0xAARRGGBB pixels with one tint. Fractal noise scales the tint so that its strongest channel
    // reaches 255. With blob noise, a channel above 1 overflows and wraps around.
    bool GenerateColor(NoiseMode mode, std::span<uint32_t> out, uint32_t first, uint32_t second, float red, float green,
                       float blue) const;

private:
    struct Field;
    bool Fill(NoiseMode mode, float persistence, size_t size, uint32_t first, uint32_t second, Field &out) const;

    int32_t seed_ = 0;
    float detail_ = 0.5f, zoom_ = 0.5f, persistence_ = 0.5f;
};

} // namespace kivo::utils
