#pragma once

#include <cstdint>
#include <string>

namespace cocos2d::hal {

enum class ShaderStage : int32_t { VERTEX, PIXEL /* as is any other number */ };

// Scripts know these numbers.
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
    SAMPLER2D = 17, // never reported: for the records that program states make themselves
    OTHER = 20,
};

// One constant of a compiled pair of shaders.
struct Uniform {
    std::string name;
    int32_t count = 1;
    ConstantType type = ConstantType::OTHER;
    int32_t location = 0; // from 1; 0: the pair has no such constant
};

// The source of one stage, with the entry point "main". Two of them are compiled together by
// Renderer::queryShaderConstantInfo. Every change of a shader drops the pairs that it is in, with the values and the
// locations of their constants.
class Shader {
public:
    // Always true.
    virtual bool setSource(const std::string &text) = 0;
    // Reads the file's form for the device's language, "name_gl.vs" for "name.vs" on OpenGL. False, and unchanged, when
    // there is none.
    virtual bool loadFromFile(const std::string &path) = 0;
    virtual void setName(const std::string &name) = 0;
    // "1" defines it as 1, anything else as 0.
    virtual void setDefine(const std::string &name, const std::string &value) = 0;
    // Makes it the current one of its stage. Hot.
    virtual void use() = 0;

protected:
    ~Shader() = default;
};

} // namespace cocos2d::hal
