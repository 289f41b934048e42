#pragma once

#include "platform/d3d9/Types.h"

#include <span>
#include <string_view>
#include <vector>

// The shader compiler for HLSL of shader model 3. Any thread. A separate process translates the shaders, and starts
// with the first one.

namespace platform::d3d9 {

class IDirect3DDevice9;

// Byte code, or the compiler's messages.
using ID3DXBuffer = std::string;

// The global constants and samplers that a shader reads. Each constant starts in a new register, and so does each
// element of an array, row of a matrix and member of a structure.
struct ID3DXConstantTable {
    std::vector<D3DXCONSTANT_DESC> constants;
};

struct D3DXMACRO {
    std::string Name;
    std::string Definition;
};

// Each register holds a row of a matrix, not a column.
inline constexpr uint32_t D3DXSHADER_PACKMATRIX_ROWMAJOR = 8;

inline const char *D3DXGetVertexShaderProfile(const IDirect3DDevice9 &) { return "vs_3_0"; }
inline const char *D3DXGetPixelShaderProfile(const IDirect3DDevice9 &) { return "ps_3_0"; }

// The source ends at its first zero. Sets the byte code and the table, or else the errors.
HRESULT D3DXCompileShader(std::string_view text, std::span<const D3DXMACRO> macros, const std::string &function,
                          std::string_view profile, uint32_t flags, ID3DXBuffer *byteCode, ID3DXBuffer *errors,
                          ID3DXConstantTable *table);
HRESULT D3DXGetShaderConstantTable(std::string_view byteCode, ID3DXConstantTable *table);
HRESULT D3DXGetShaderInputSemantics(std::string_view byteCode, std::vector<D3DXSEMANTIC> *semantics);

// Number of shaders that this process has asked to compile.
uint32_t GetTranslationCount();

} // namespace platform::d3d9
