#pragma once

#include "engine/d3d9device/D3D9.h"
#include "engine/fx/IPipeline.h"
#include "engine/fx/ShaderSource.h"
#include "platform/d3d9/D3DX.h"

namespace kivo::device {

class DrawParam;
class KivoDevice;

// A vertex and a pixel shader with their constant tables. Can be created on any thread, but parameters are committed on
// the thread that draws.
//
// Binary format, little-endian:
//
//   offset  size
//        0     4  size of the vertex shader's bytecode
//        4     4  size of the pixel shader's bytecode
//        8    16  check code
//       24        bytecode of the vertex shader, then of the pixel shader
class D3D9Pipeline final : public fx::IPipeline {
public:
    // Textures are set on `owner`.
    D3D9Pipeline(KivoDevice &owner, d3d::IDirect3DDevice9 &device) : owner_(owner), device_(device) {}

    // Compiles HLSL source. If it has errors, logs the compiler's messages and returns false.
    bool Compile(fx::ShaderStage stage, const fx::ShaderSource &source);
    // Loads the result of ToBinary. Returns false if the data is damaged.
    bool Compile(const char *data, uint32_t size);
    // Call after Compile. If another thread does this, the first draw is not delayed.
    void PrepareDraw();

    void BindParams(const fx::ParamVector &params, const fx::SamplerTextures &samplerTextures) override;
    void CommitParams(const fx::ParamVector &params, const fx::SamplerTextures &samplerTextures) override;
    void CommitChangedParams(const fx::ParamVector &params, const fx::SamplerTextures &samplerTextures,
                             std::span<const uint32_t> numbers) override;
    void ExportParams(fx::Effect *effect) override;
    std::shared_ptr<char> ToBinary(uint32_t *size) override;

    // One bit for each Semantic, and for each texture unit.
    struct Inputs {
        uint32_t semantics = 0, units = 0;
    };
    // Logs inputs that the shaders read, but the draw does not provide. Hot path.
    void CheckDraw(const DrawParam &param, Inputs given) const {
        const Inputs missing{read_.semantics & ~given.semantics, read_.units & ~given.units};
        if (missing.semantics | missing.units) [[unlikely]]
            LogMissingInputs(param, missing);
    }

    const d3d::Ref<d3d::IDirect3DVertexShader9> &GetVertexShader() const { return vertexShader_; }
    const d3d::Ref<d3d::IDirect3DPixelShader9> &GetPixelShader() const { return pixelShader_; }

private:
    // A parameter, and the shader registers that it sets.
    struct Binding {
        uint32_t param; // index in the list of parameters
        fx::ShaderStage stage;
        d3d::D3DXREGISTER_SET set;
        uint32_t first, count;
    };

    // The default value in the shader's source, or zeros.
    struct ConstantDefault {
        Binding binding;
        std::vector<uint32_t> numbers;
    };

    bool CreateShader(fx::ShaderStage stage, std::string_view byteCode);
    void BindDefaultValue(fx::ShaderStage stage, const d3d::D3DXCONSTANT_DESC &constant, const fx::ParamVector &params);
    void Upload(const Binding &binding, const fx::Param &param);
    void Send(const Binding &binding, uint32_t first, const void *values, uint32_t count);
    void LogMissingInputs(const DrawParam &param, Inputs missing) const;

    KivoDevice &owner_;
    d3d::IDirect3DDevice9 &device_;
    d3d::Ref<d3d::IDirect3DVertexShader9> vertexShader_;
    d3d::Ref<d3d::IDirect3DPixelShader9> pixelShader_;
    std::array<d3d::ID3DXConstantTable, fx::kShaderStageCount> tables_;
    std::vector<Binding> bindings_;       // sorted by parameter
    std::vector<uint32_t> firstBindings_; // index of each parameter's first binding, and the end of the list
    // Constants without a parameter. They are also sent, because registers keep the values of other shaders.
    std::vector<ConstantDefault> unboundConstants_;
    Inputs read_;
    uint32_t unboundUnits_ = 0; // units whose texture is given neither by the effect nor by the sampler's name
};

} // namespace kivo::device
