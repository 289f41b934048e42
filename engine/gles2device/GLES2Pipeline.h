#pragma once

#include "engine/device/VertexElements.h"
#include "engine/fx/IPipeline.h"
#include "engine/fx/PipelineContext.h"
#include "engine/fx/ShaderSource.h"
#include "engine/gl/GL.h"

#include <array>
#include <string>

namespace kivo::device {

class KivoDevice;
struct SamplerType;
struct UniformType;

// A GLSL program, and the effect parameters that set its uniforms. Can be created on any thread with a context.
// Afterwards the thread that owns the device uses it, and the render thread calls Use.
class GLES2Pipeline : public fx::IPipeline {
public:
    using Attributes = std::vector<fx::PipelineContext::Attribute>;

    // A sampler uniform and the texture unit that it reads.
    struct Sampler {
        std::string name;
        gl::GLint location;
        uint32_t unit;
        gl::GLenum target; // texture type that it reads
        bool compare;      // a shadow sampler, which compares depths
        bool isUnbound;    // no unit is known for it, so it reads no texture, even if its unit has one
    };

    explicit GLES2Pipeline(KivoDevice &device) : device_(device) {}
    ~GLES2Pipeline() override;

    // --- Creation: call Compile for both stages and then Link, or only LoadBinary. All of them log an error if they
    // fail.

    // Semantics such as POSITION are defined as macros without effect, so that shaders can write them after their
    // attributes.
    bool Compile(fx::ShaderStage stage, const fx::ShaderSource *source);
    bool Link(const Attributes &attributes);
    // `data` comes from ToBinary, with the same driver.
    bool LoadBinary(const char *data, uint32_t size, const Attributes &attributes);
    std::shared_ptr<char> ToBinary(uint32_t *size) override;

    // If the effect assigns a texture parameter of the same name to a unit, the sampler reads that unit. Otherwise the
    // number at the end of its name is the unit, as in "diffuse0".
    void BindParams(const fx::ParamVector &params, const fx::SamplerTextures &samplerTextures) override;
    void ExportParams(fx::Effect *effect) override;

    // --- Drawing

    void CommitParams(const fx::ParamVector &params, const fx::SamplerTextures &samplerTextures) override;
    void CommitChangedParams(const fx::ParamVector &params, const fx::SamplerTextures &,
                             std::span<const uint32_t> numbers) override;
    // Called by the render thread. Hot path.
    void Use();
    // Returns the attribute location for this semantic, or -1 if the program does not read it.
    int32_t GetAttribLocation(Semantic semantic) const { return locations_[uint32_t(semantic)]; }
    uint64_t GetAttribMask() const { return attribMask_; } // one bit for each location that the program reads
    const std::vector<Sampler> &GetSamplers() const { return samplers_; }

protected:
    struct Uniform {
        std::string name; // without "[0]" for arrays
        const UniformType *type;
        gl::GLint location;
        uint32_t count;  // array elements; 1 if it is not an array
        uint32_t offset; // in bytes, in shadow_
        uint32_t size;
        uint32_t param = 0;       // 1-based; 0: no parameter sets it
        bool isConverted = false; // the parameter has another type or row length
        bool known = false;       // shadow_ has a value for it
        bool hasDefault = false;  // the shader initializes it to a value other than 0
    };

    // Called if the value in shadow_ has changed. Hot path.
    virtual void SendUniform(uint32_t index);

    std::vector<Uniform> uniforms_; // does not include samplers
    std::vector<uint8_t> shadow_;   // last values of all uniforms, at their offsets

private:
    struct SamplerUniform {
        std::string name;
        gl::GLint location;
        const SamplerType *type;
    };

    bool BindAttribLocations(const Attributes &attributes) const;
    bool FinishProgram(const Attributes &attributes);
    void ReadAttribs(const Attributes &attributes);
    void ReadUniforms();
    void AddUniform(std::string name, gl::GLenum type, gl::GLint location, uint32_t count);
    void BindSampler(const SamplerUniform &sampler, uint32_t unit, bool isUnbound = false);
    void BindSamplersByName();
    // Copies the parameter's value to shadow_, and sends it if it has changed. Hot path.
    void CommitUniform(uint32_t index, const fx::ParamVector &params);
    // Copies the parameter row by row. Values that the parameter does not have are 0.
    const void *Convert(const fx::Param &param, const Uniform &uniform);

    KivoDevice &device_;
    std::array<gl::GLuint, fx::kShaderStageCount> shaders_{}; // 0 after linking
    gl::GLuint program_ = 0;
    std::array<int8_t, 32> locations_ = NoLocations(); // indexed by Semantic
    uint64_t attribMask_ = 0;
    std::vector<std::string> unknownAttribs_;
    std::vector<int32_t> uniformsByParam_; // indexed by parameter number; -1: the parameter sets no uniform
    std::vector<int32_t> converted_;       // result of the last Convert()
    std::vector<SamplerUniform> samplerUniforms_;
    std::vector<Sampler> samplers_;
    bool areUnitsSet_ = false; // whether the program's samplers have been set to their units

    static constexpr std::array<int8_t, 32> NoLocations() {
        std::array<int8_t, 32> locations{};
        locations.fill(-1);
        return locations;
    }
};

} // namespace kivo::device
