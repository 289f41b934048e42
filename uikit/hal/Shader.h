#pragma once

#include <cstdint>
#include <string>

namespace cocos2d::hal {

enum class ShaderStage : int32_t { VERTEX, PIXEL /* as is any other number */ };

// Scripts use these numbers.
enum class HighLevelLanguage : int32_t { HLSL = 0, GLSL = 2, GLSL_VARIANT = 3 /* the device names its files */ };

enum class ConstantType : int32_t {
    FLOAT = 0,
    FLOAT2 = 1,
    FLOAT3 = 2,
    FLOAT4 = 3,
    FLOAT2X2 = 4,
    FLOAT3X3 = 8,
    FLOAT4X4 = 12,
    INT = 13,
    SAMPLER2D = 17, // never reported by the device; only GLProgramState uses it
    OTHER = 20,
};

// One constant of a compiled pair of shaders.
struct Uniform {
    std::string name;
    int32_t count = 1;
    ConstantType type = ConstantType::OTHER;
    int32_t location = 0; // starts at 1; 0 if the pair has no such constant
};

// The source code of one stage, with the entry point "main". Renderer::queryShaderConstantInfo() compiles two of them
// as a pair. Every change to a shader discards its compiled pairs, with the values and locations of their constants.
class Shader {
public:
    // Always true.
    virtual bool setSource(const std::string &text) = 0;
    // Loads the variant of the file for the device's language, such as "name_gl.vs" for "name.vs" on OpenGL. Returns
    // false and changes nothing if there is none.
    virtual bool loadFromFile(const std::string &path) = 0;
    virtual void setName(const std::string &name) = 0;
    // "1" defines the name as 1, any other value as 0.
    virtual void setDefine(const std::string &name, const std::string &value) = 0;
    // Makes this the current shader of its stage. Hot path.
    virtual void use() = 0;

protected:
    ~Shader() = default;
};

} // namespace cocos2d::hal
