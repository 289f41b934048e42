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

// A GLSL program, and the parameters of an effect that feed its uniforms. Made on any thread with a context; from then
// on used by the thread that owns the device, and by the one that draws through Use.
class GLES2Pipeline : public fx::IPipeline {
public:
    using Attributes = std::vector<fx::PipelineContext::Attribute>;

    // A sampler of the program that reads from a texture unit.
    struct Sampler {
        std::string name;
        gl::GLint location;
        uint32_t unit;
        gl::GLenum target; // of the textures that it reads
        bool compare;      // reads depths and compares them
        bool isUnbound;    // nobody says what it reads, so that is nothing, whatever the unit has for others
    };

    explicit GLES2Pipeline(KivoDevice &device) : device_(device) {}
    ~GLES2Pipeline() override;

    // --- Making it: both stages, then Link; or LoadBinary alone. Whatever fails says why in the log.

    // The shader sees the semantics' names (POSITION) as words without a meaning, so that it may write them behind its
    // attributes.
    bool Compile(fx::ShaderStage stage, const fx::ShaderSource *source);
    bool Link(const Attributes &attributes);
    // What ToBinary gave on the same driver.
    bool LoadBinary(const char *data, uint32_t size, const Attributes &attributes);
    std::shared_ptr<char> ToBinary(uint32_t *size) override;

    // A sampler reads the unit that the effect binds to a texture parameter of its name, or else the one that its name
    // ends with: "diffuse0".
    void BindParams(const fx::ParamVector &params, const fx::SamplerTextures &samplerTextures) override;
    void ExportParams(fx::Effect *effect) override;

    // --- Drawing

    void CommitParams(const fx::ParamVector &params, const fx::SamplerTextures &samplerTextures) override;
    void CommitChangedParams(const fx::ParamVector &params, const fx::SamplerTextures &,
                             std::span<const uint32_t> numbers) override;
    // The thread that draws. Hot.
    void Use();
    // Where the program reads that part of a vertex; -1: nowhere.
    int32_t GetAttribLocation(Semantic semantic) const { return locations_[uint32_t(semantic)]; }
    uint64_t GetAttribMask() const { return attribMask_; } // a bit for each location that it reads
    const std::vector<Sampler> &GetSamplers() const { return samplers_; }

protected:
    struct Uniform {
        std::string name; // of an array without its "[0]"
        const UniformType *type;
        gl::GLint location;
        uint32_t count;  // elements of an array, else 1
        uint32_t offset; // bytes, in a block of all values
        uint32_t size;
        uint32_t param = 0;       // 1-based; 0: nobody sets it
        bool isConverted = false; // the parameter has another type or other rows
        bool known = false;       // the shadow holds a value
        bool hasDefault = false;  // the shader gives it a value that is not zero
    };

    // The shadow has a new value for it. Hot.
    virtual void SendUniform(uint32_t index);

    std::vector<Uniform> uniforms_; // without the samplers
    std::vector<uint8_t> shadow_;   // their last values, at their offsets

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
    // Takes the parameter's value into the shadow, and sends it if that is news; what it lacks in size is zero. Hot.
    void CommitUniform(uint32_t index, const fx::ParamVector &params);
    // Each row of the parameter goes into one of the uniform, as far as both reach.
    const void *Convert(const fx::Param &param, const Uniform &uniform);

    KivoDevice &device_;
    std::array<gl::GLuint, fx::kShaderStageCount> shaders_{}; // until they are linked
    gl::GLuint program_ = 0;
    std::array<int8_t, 32> locations_ = NoLocations(); // by Semantic
    uint64_t attribMask_ = 0;
    std::vector<std::string> unknownAttribs_;
    std::vector<int32_t> uniformsByParam_; // by its number; -1: it feeds none
    std::vector<int32_t> converted_;       // the last value that was
    std::vector<SamplerUniform> samplerUniforms_;
    std::vector<Sampler> samplers_;
    bool knowsUnits_ = false; // the program has been told those of the samplers

    static constexpr std::array<int8_t, 32> NoLocations() {
        std::array<int8_t, 32> locations{};
        locations.fill(-1);
        return locations;
    }
};

} // namespace kivo::device
