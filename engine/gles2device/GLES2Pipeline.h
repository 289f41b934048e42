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

// A GLSL program, and the parameters of an effect that feed its uniforms. Made on any thread with a context; from then
// on used by the thread that draws.
class GLES2Pipeline : public fx::IPipeline {
public:
    using Attributes = std::vector<fx::PipelineContext::Attribute>;

    // A sampler of the program that has a texture unit.
    struct Sampler {
        std::string name;
        uint32_t unit;
        bool compare; // reads depths and compares them
    };

    explicit GLES2Pipeline(KivoDevice &device) : device_(device) {}
    ~GLES2Pipeline() override;

    // --- Making it: both stages, then Link; or LoadBinary alone. Whatever fails says why in the log.

    bool Compile(fx::ShaderStage stage, const fx::ShaderSource *source);
    bool Link(const Attributes &attributes);
    // What ToBinary gave on the same driver.
    bool LoadBinary(const char *data, uint32_t size, const Attributes &attributes);
    std::shared_ptr<char> ToBinary(uint32_t *size) override;

    void BindParams(const fx::ParamVector &params, const fx::SamplerTextures &samplerTextures) override;
    void ExportParams(fx::Effect *effect) override;

    // --- Drawing

    void CommitParams(const fx::ParamVector &params, const fx::SamplerTextures &samplerTextures) override;
    void Use() const;
    int32_t GetAttribLocation(Semantic semantic) const { return locations_[uint32_t(semantic)]; } // -1: none
    // A bit for each location that the program reads.
    uint64_t GetAttribMask() const { return attribMask_; }
    const std::vector<Sampler> &GetSamplers() const { return samplers_; }

protected:
    struct Uniform {
        std::string name; // of an array without its "[0]"
        gl::GLenum type;
        gl::GLint location;
        uint32_t count;  // elements of an array, else 1
        uint32_t size;   // bytes; 0 for samplers
        uint32_t offset; // in a block of all values
        uint32_t param;  // 1-based, 0 none
        bool sent;       // the program has the value that the shadow holds
    };

    // Sends the parameters' values.
    virtual void CommitUniforms(const fx::ParamVector &params);
    void SendUniform(Uniform &uniform, const void *value, uint32_t size);

    std::vector<Uniform> uniforms_;
    std::vector<uint8_t> shadow_; // what the program has, at the uniforms' offsets

private:
    bool BindAttribLocations(const Attributes &attributes);
    bool CheckLinkStatus();
    void QueryUniforms();
    void QueryAttribs(const Attributes &attributes);
    void BindSampler(const Uniform &uniform, uint32_t unit);

    KivoDevice &device_;
    std::array<gl::GLuint, fx::kShaderStageCount> shaders_{};
    gl::GLuint program_ = 0;
    std::array<int8_t, 32> locations_ = NoLocations(); // by Semantic
    uint64_t attribMask_ = 0;
    std::vector<Sampler> samplers_;

    static constexpr std::array<int8_t, 32> NoLocations() {
        std::array<int8_t, 32> locations;
        locations.fill(-1);
        return locations;
    }
};

} // namespace kivo::device
