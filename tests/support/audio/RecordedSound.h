#pragma once

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <cstring>
#include <string_view>
#include <vector>

namespace kivo::tests {

// A piece of recorded sound, with measurements. Levels are from 0 to 1.
struct RecordedSound {
    static RecordedSound FromBytes(std::string_view bytes, int channels = 2, int rate = 48000) {
        RecordedSound recorded{std::vector<int16_t>(bytes.size() / 2 / channels * channels), channels, rate};
        std::copy_n(bytes.data(), recorded.samples.size() * 2, reinterpret_cast<char *>(recorded.samples.data()));
        return recorded;
    }

    size_t Frames() const { return samples.size() / channels; }
    double Seconds() const { return double(Frames()) / rate; }
    double Peak(int channel) const {
        int peak = 0;
        for (size_t i = channel; i < samples.size(); i += channels) peak = std::max(peak, std::abs(samples[i]));
        return peak / 32768.0;
    }
    double Left() const { return Peak(0); }
    double Right() const { return Peak(channels - 1); }
    double Peak() const { return std::max(Left(), Right()); }
    // Frequency of a single tone in the first channel: counts how often the samples rise from clearly negative to
    // clearly positive.
    double Frequency() const {
        const double clearly = Left() * 32768 / 4;
        std::vector<size_t> rises;
        bool isLow = false;
        for (size_t frame = 0; frame < Frames(); ++frame) {
            const int sample = samples[frame * channels];
            if (isLow && sample > clearly) rises.push_back(frame);
            if (std::abs(sample) > clearly) isLow = sample < 0;
        }
        return rises.size() < 2 ? 0 : double(rises.size() - 1) * rate / double(rises.back() - rises.front());
    }
    // Returns the sound without silence at the start and the end.
    RecordedSound Trimmed() const {
        auto sounds = [](int16_t sample) { return sample != 0; };
        const size_t first = (std::ranges::find_if(samples, sounds) - samples.begin()) / channels;
        const size_t behind = (std::find_if(samples.rbegin(), samples.rend(), sounds) - samples.rbegin()) / channels;
        return Part(first, std::max(first, Frames() - behind));
    }
    RecordedSound Part(size_t firstFrame, size_t endFrame) const {
        return {{samples.begin() + firstFrame * channels, samples.begin() + endFrame * channels}, channels, rate};
    }

    std::vector<int16_t> samples;
    int channels = 2;
    int rate = 48000;
};

} // namespace kivo::tests
