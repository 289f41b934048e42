#pragma once

#include "engine/device/PixelFormat.h"

#include <array>
#include <cstdint>
#include <set>
#include <string>

namespace kivo::device {

// What the device supports. Set by the back end during initialization.
struct DeviceCaps {
    uint32_t textureUnits = 0;
    uint32_t maxTextureBlendStages = 0;
    uint32_t maxActiveLights = 0;
    uint32_t maxUserClipPlanes = 0;
    uint32_t maxVertexBlendMatrices = 0;
    uint32_t maxVertexShaderConstants = 0; // number of registers; OpenGL: a quarter of maxVertexConstants
    uint32_t maxSamples = 0;               // for multisampling
    float maxPointSize = 0;
    float maxAnisotropy = 1;
    uint32_t maxTextureSize = 2048;
    uint32_t maxVertexConstants = 128; // OpenGL: number of uniform vectors
    uint32_t depthBits = 0;

    bool nonPowerOfTwoTextures = false;
    bool temporaryStageArgument = false; // for fixed-function texture stages
    bool twoSidedStencil = false;
    bool perStageConstants = false;
    bool separateAlphaBlend = false;
    bool borderAddressing = false;
    bool halfPixelOffset = false;   // screen quads must be shifted by half a pixel
    bool bottomLeftTargets = false; // texture coordinates of render targets start at the bottom
    bool indices32 = true;
    bool instancing = false;
    bool lightPrepass = true; // supports four color targets at once
    bool lodBias = true;      // a sampler can use smaller or larger mip levels than it would by itself
    bool mapBuffer = false;
    bool mapBufferRange = false;
    bool mappableBuffers = true; // one of the last two; otherwise dynamic buffers keep a copy in main memory
    bool packedDepthStencil = false;
    bool depth24 = false;
    bool desktopOrES3 = true; // false for OpenGL ES 1 and 2, where materials need simpler shaders
    bool programBinaries = true;
    bool depthTextures = false;
    bool floatTextures = false;
    bool fillWhileDrawing = true; // one thread may create textures while another one draws

    // Indexed by PixelFormat::Id.
    std::array<bool, PixelFormat::kCount> formatSupport = DefaultFormatSupport();

    // Names of shader models, such as "vs_3_0". The best must be added first.
    std::string bestVertexProfile;
    std::string bestPixelProfile;
    std::set<std::string> vertexProfiles;
    std::set<std::string> pixelProfiles;
    void AddVertexProfile(const std::string &name) { AddProfile(name, vertexProfiles, bestVertexProfile); }
    void AddPixelProfile(const std::string &name) { AddProfile(name, pixelProfiles, bestPixelProfile); }

private:
    static void AddProfile(const std::string &name, std::set<std::string> &profiles, std::string &best) {
        profiles.insert(name);
        if (best.empty()) best = name;
    }
    static constexpr std::array<bool, PixelFormat::kCount> DefaultFormatSupport() {
        std::array<bool, PixelFormat::kCount> support{};
        for (auto id : {PixelFormat::IdA8R8G8B8, PixelFormat::IdR5G6B5, PixelFormat::IdA1R5G5B5, PixelFormat::IdA8,
                        PixelFormat::IdDXT1, PixelFormat::IdDXT3, PixelFormat::IdDXT5})
            support[id] = true;
        return support;
    }
};

// Minimum requirements for a device.
struct CapsRequirement {
    uint32_t vertexShaderConstants = 0;
    uint32_t textureUnits = 0;
    uint32_t userClipPlanes = 0;
    uint32_t textureBlendStages = 0;
    bool separateAlphaBlend = false;
    bool twoSidedStencil = false;
};

// Workarounds for driver bugs.
struct DeviceOptions {
    bool finishBeforeDepthReuse = false; // see KivoDevice::FlushForDepthBuffer
    bool allowHalfFloatTarget = true;
};

} // namespace kivo::device
