#pragma once

#include "platform/d3d9/Types.h"

#include <optional>
#include <string_view>
#include <vector>

// A translated shader, and its serialized form, which the rest of the engine treats as byte code.

namespace platform::d3d9 {

enum class Stage : uint32_t { Vertex, Pixel };
enum class SamplerKind : uint32_t { Flat, Cube, Volume };

// A uniform vec2 of the vertex stage, which moves positions by half a pixel to the right and down.
inline constexpr const char *kHalfPixelUniform = "halfPixel";

struct ShaderCode {
    // A uniform of the GLSL text, and the registers that feed it.
    struct Uniform {
        enum class Number : uint32_t { Float, Int, Bool };

        std::string name;
        Number number = Number::Float;
        uint32_t columns = 1; // as HLSL has them
        uint32_t rows = 1;    // more than one: a matrix of floats
        uint32_t elements = 1;
        bool isPackedByColumns = false;
        D3DXREGISTER_SET set = D3DXRS_FLOAT4;
        uint32_t firstRegister = 0;

        uint32_t GetNumbersInRegister() const { return isPackedByColumns ? rows : columns; }
        uint32_t GetRegisterCount() const { return (isPackedByColumns ? columns : rows) * elements; }
    };
    struct Sampler {
        std::string name; // in the GLSL text
        SamplerKind kind = SamplerKind::Flat;
        uint32_t unit = 0;
    };

    Stage stage = Stage::Vertex;
    std::string glsl;
    std::vector<D3DXCONSTANT_DESC> constants;
    std::vector<Uniform> uniforms;
    std::vector<Sampler> samplers;
    std::vector<D3DXSEMANTIC> attributes; // what the vertex stage reads, by location
    std::vector<std::string> varyings;    // names of the vec4 that the vertex stage writes, or the pixel stage reads
};

inline constexpr uint32_t kMaxAttributes = 16;

//   offset  size
//        0     4  "KSH2"
//        4     4  FNV-1a of all that follows
//        8        the fields of ShaderCode in their order. A number has 4 bytes, little-endian; a text or a list is its
//                 length and then its contents
std::string WriteByteCode(const ShaderCode &code);
// Returns nothing if the bytes are damaged, or refer to a register or texture unit that does not exist.
std::optional<ShaderCode> ReadByteCode(std::string_view bytes);
// Puts the header in front of the fields.
std::string SealByteCode(std::string_view fields);

} // namespace platform::d3d9
