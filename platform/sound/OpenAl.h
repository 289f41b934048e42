#pragma once

// For the source files of this folder. OpenAL Soft's library exports its extensions.
#define AL_ALEXT_PROTOTYPES
#include <AL/al.h>
#include <AL/alc.h>
#include <AL/alext.h>
#include <AL/efx.h>

namespace platform::sound {

inline ALint GetSourceInt(ALuint source, ALenum what) {
    ALint value = 0;
    alGetSourcei(source, what, &value);
    return value;
}

} // namespace platform::sound
