#pragma once

#include "engine/d3d9device/D3D9.h"
#include "engine/fx/IPipeline.h"
#include "engine/fx/ShaderSource.h"
#include "platform/d3d9/D3DX.h"

namespace kivo::device {

class DrawParam;
class KivoDevice;

// A vertex and a pixel shader with their constant tables. Any thread may make it; it is committed on the one that
// draws.
//
// The compiled form, little-endian:
//
//   offset  size
//        0     4  length of the vertex shader's byte code
//        4     4  length of the pixel shader's
//        8    16  check code
//       24        the two byte codes
class D3D9Pipeline final : public fx::IPipeline {
public:
    // The owner gets the textures.
    D3D9Pipeline(KivoDevice &owner, d3d::IDirect3DDevice9 &device) : owner_(owner), device_(device) {}

    // From HLSL. False, with the compiler's message in the log, when it has errors.
    bool Compile(fx::ShaderStage stage, const fx::ShaderSource &source);
    // From what ToBinary gave. False when it is damaged.
    bool Compile(const char *data, uint32_t size);
    // After that. A thread that does not draw leaves nothing to the first draw.
    void PrepareDraw();

    void BindParams(const fx::ParamVector &params, const fx::SamplerTextures &samplerTextures) override;
    void CommitParams(const fx::ParamVector &params, const fx::SamplerTextures &samplerTextures) override;
    void CommitChangedParams(const fx::ParamVector &params, const fx::SamplerTextures &samplerTextures,
                             std::span<const uint32_t> numbers) override;
    void ExportParams(fx::Effect *effect) override;
    std::shared_ptr<char> ToBinary(uint32_t *size) override;

    // A bit for each part of a vertex, by Semantic, and for each texture unit.
    struct Inputs {
        uint32_t semantics = 0, units = 0;
    };
    // Tells of what the shaders read and the draw lacks. Hot.
    void CheckDraw(const DrawParam &param, Inputs given) const {
        const Inputs missing{read_.semantics & ~given.semantics, read_.units & ~given.units};
        if (missing.semantics | missing.units) [[unlikely]]
            TellOfMissing(param, missing);
    }

    const d3d::Ref<d3d::IDirect3DVertexShader9> &GetVertexShader() const { return vertexShader_; }
    const d3d::Ref<d3d::IDirect3DPixelShader9> &GetPixelShader() const { return pixelShader_; }

private:
    // A parameter and the registers that it feeds.
    struct Binding {
        uint32_t param; // its place in the list
        fx::ShaderStage stage;
        d3d::D3DXREGISTER_SET set;
        uint32_t first, count;
    };

    // The shader's own for its registers, or zeros.
    struct OwnValue {
        Binding binding;
        std::vector<uint32_t> numbers;
    };

    bool CreateShader(fx::ShaderStage stage, std::string_view byteCode);
    void BindOwnValue(fx::ShaderStage stage, const d3d::D3DXCONSTANT_DESC &constant, const fx::ParamVector &params);
    void Upload(const Binding &binding, const fx::Param &param);
    void Send(const Binding &binding, uint32_t first, const void *values, uint32_t count);
    void TellOfMissing(const DrawParam &param, Inputs missing) const;

    KivoDevice &owner_;
    d3d::IDirect3DDevice9 &device_;
    d3d::Ref<d3d::IDirect3DVertexShader9> vertexShader_;
    d3d::Ref<d3d::IDirect3DPixelShader9> pixelShader_;
    std::array<d3d::ID3DXConstantTable, fx::kShaderStageCount> tables_;
    std::vector<Binding> bindings_;       // in the order of the parameters
    std::vector<uint32_t> firstBindings_; // of each parameter, and their end
    std::vector<OwnValue> unfed_;         // constants that no parameter fills: registers keep what others leave there
    Inputs read_;
    uint32_t unboundUnits_ = 0; // neither the effect nor the sampler's name says what is read there
};

} // namespace kivo::device
