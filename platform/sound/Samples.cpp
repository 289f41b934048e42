#include "platform/sound/Samples.h"

#include <numeric>

namespace platform::sound {

void ConvertChannels(std::span<const float> in, int channels, bool is3D, int16_t *out) {
    for (size_t at = 0; at + channels <= in.size(); at += channels) {
        const float *frame = &in[at];
        if (is3D) {
            *out++ = ToSample(std::accumulate(frame, frame + channels, 0.0f) / float(channels));
            continue;
        }
        // All other channels are mixed equally into left and right.
        const float shared = channels > 2 ? std::accumulate(frame + 2, frame + channels, 0.0f) / 2 : 0;
        *out++ = ToSample(frame[0] + shared);
        *out++ = ToSample(frame[channels > 1] + shared);
    }
}

} // namespace platform::sound
