#pragma once

#include "engine/fx/States.h"

namespace kivo::render {

// The device's states in five groups. The default values are the first preset of the group.

struct RasterizerDesc {
    bool scissorTest = false;
    fx::CullMode cullMode = fx::CullBack;
    fx::FrontFace frontFace = fx::FrontFaceCW;
    fx::FillMode fillMode = fx::FillTriangle;
    bool operator==(const RasterizerDesc &) const = default;
};

struct DepthDesc {
    bool test = true;
    fx::CompareFunc func = fx::CmpLEqual;
    bool write = true;
    bool operator==(const DepthDesc &) const = default;
};

struct StencilDesc {
    struct Face {
        uint8_t readMask = 255;
        uint8_t writeMask = 255;
        bool test = false; // for the back: whether it has its own states
        fx::StencilOp passOp = fx::StencilKeep;
        fx::StencilOp failOp = fx::StencilKeep;
        fx::StencilOp depthFailOp = fx::StencilKeep;
        fx::CompareFunc func = fx::CmpAlways;
        bool operator==(const Face &) const = default;
    };
    Face front;
    Face back;
    bool operator==(const StencilDesc &) const = default;
};

struct BlendDesc {
    bool enable = false;
    uint32_t constant = 0; // 0xAARRGGBB
    fx::BlendFactor source = fx::FactorSrcAlpha;
    fx::BlendFactor destination = fx::FactorInvSrcAlpha;
    fx::BlendOp op = fx::BlendAdd;
    bool separateAlpha = false;
    fx::BlendFactor sourceAlpha = fx::FactorSrcAlpha;
    fx::BlendFactor destinationAlpha = fx::FactorInvSrcAlpha;
    fx::BlendOp alphaOp = fx::BlendAdd;
    uint32_t writeMask = fx::ColorMaskAll;
    bool operator==(const BlendDesc &) const = default;
};

struct SamplerDesc {
    fx::TextureFilter minFilter = fx::FilterLinear;
    fx::TextureFilter magFilter = fx::FilterLinear;
    fx::TextureFilter mipFilter = fx::FilterLinear;
    float lodBias = 0;
    fx::TextureAddress addressU = fx::AddressWrap;
    fx::TextureAddress addressV = fx::AddressWrap;
    fx::TextureAddress addressW = fx::AddressClamp;
    uint32_t anisotropy = 0; // the maximum minus one
    bool operator==(const SamplerDesc &) const = default;
};

enum class DepthPreset : int32_t { TestAndWrite, Test, Off };

enum class BlendPreset : int32_t {
    Off,
    Alpha,       // source alpha, one minus source alpha
    Add,         // source alpha, one
    Multiply,    // destination color, zero
    SourceColor, // source color, one minus source color
    // The same five, but the target's alpha does not change.
    OffRGB,
    AlphaRGB,
    AddRGB,
    MultiplyRGB,
    SourceColorRGB
};

using StatesPtr = std::shared_ptr<const fx::States>;

// Converts descriptions to state blocks. Equal descriptions share one block, so blocks can be compared by address.
// Blocks are never destroyed. Any thread may use the presets; the other functions are for the main thread.
class IStatesCache {
public:
    virtual const StatesPtr &GetRasterizerStates(const RasterizerDesc &desc) = 0;
    virtual const StatesPtr &GetDepthStates(const DepthDesc &desc) = 0;
    virtual const StatesPtr &GetStencilStates(const StencilDesc &desc) = 0;
    virtual const StatesPtr &GetBlendStates(const BlendDesc &desc) = 0;
    virtual const StatesPtr &GetSamplerStates(const SamplerDesc &desc) = 0;

    virtual const StatesPtr &GetRasterizerPreset() const = 0;
    virtual const StatesPtr &GetDepthPreset(DepthPreset preset) const = 0;
    virtual const StatesPtr &GetStencilPreset() const = 0;
    virtual const StatesPtr &GetBlendPreset(BlendPreset preset) const = 0;
    virtual const StatesPtr &GetSamplerPreset() const = 0;

protected:
    ~IStatesCache() = default;
};

} // namespace kivo::render
