#pragma once

#include "platform/d3d9/Direct3D9.h"
#include "platform/d3d9/gl/Context.h"

namespace platform::d3d9 {

// Capabilities of OpenGL on this machine.
struct Driver {
    // Null if there is no OpenGL. The first call creates a temporary context, and leaves its thread without a current
    // one.
    static const Driver *Get();

    // Null if the format does not exist for this usage and type.
    const Format *FindFormat(D3DFORMAT code, uint32_t usage, D3DRESOURCETYPE type) const;
    // Returns the next higher supported number of samples, or the highest one. 0 means no multisampling.
    uint32_t FitSamples(uint32_t wanted) const;

    D3DADAPTER_IDENTIFIER9 identifier;
    uint32_t longestSide = 0; // pixels
    uint32_t longestVolumeSide = 0;
    uint32_t maxAnisotropy = 1;
    float maxPointSize = 1;
    bool clearsTextures = false;             // glClearTexImage exists; it is newer than the required OpenGL
    std::vector<uint32_t> compressedFormats; // OpenGL's
    std::vector<uint32_t> sampleCounts;      // ascending
};

} // namespace platform::d3d9
