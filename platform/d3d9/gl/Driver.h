#pragma once

#include "platform/d3d9/Direct3D9.h"
#include "platform/d3d9/gl/Context.h"

namespace platform::d3d9 {

// What OpenGL can do on this machine.
struct Driver {
    // Null without OpenGL. The first call asks through a context of its own, and leaves its thread without one.
    static const Driver *Get();

    // Null when there is no such picture.
    const Format *FindFormat(D3DFORMAT code, uint32_t usage, D3DRESOURCETYPE type) const;
    // The next number that there is, or else the highest. 0: no multisampling.
    uint32_t FitSamples(uint32_t wanted) const;

    D3DADAPTER_IDENTIFIER9 identifier;
    uint32_t longestSide = 0; // pixels
    uint32_t longestVolumeSide = 0;
    uint32_t maxAnisotropy = 1;
    float maxPointSize = 1;
    bool clearsTextures = false;             // a command newer than the OpenGL that is asked for
    std::vector<uint32_t> compressedFormats; // OpenGL's
    std::vector<uint32_t> sampleCounts;      // ascending
};

} // namespace platform::d3d9
