#pragma once

// Only for the source files in this folder. OpenAL Soft's library exports the functions of its extensions.
#define AL_ALEXT_PROTOTYPES
#include <AL/al.h>
#include <AL/alc.h>
#include <AL/alext.h>
#include <AL/efx.h>

#include <string_view>

namespace platform::sound {

inline ALint GetSourceInt(ALuint source, ALenum what) {
    ALint value = 0;
    alGetSourcei(source, what, &value);
    return value;
}

// The default resampler interpolates linearly: a tone of 10 kHz at 44,100 Hz would lose 1.5 dB, and get a false one
// beside it. Search by name, because the numbers differ between versions of the library.
inline ALint FindResampler() {
    const ALint count = alGetInteger(AL_NUM_RESAMPLERS_SOFT);
    for (ALint i = 0; i < count; ++i)
        if (std::string_view(alGetStringiSOFT(AL_RESAMPLER_NAME_SOFT, i)) == "23rd order Sinc") return i;
    return alGetInteger(AL_DEFAULT_RESAMPLER_SOFT);
}

} // namespace platform::sound
