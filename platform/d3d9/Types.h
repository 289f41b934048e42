#pragma once

#include "platform/FourCC.h"
#include "platform/Window.h"

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>
#include <vector>

// The types and constants of Direct3D 9 that the engine uses. Only the formats have numbers that are known elsewhere.

namespace platform::d3d9 {

// A counted reference to an object. Objects may outlive their device.
template <class Object>
using Ref = std::shared_ptr<Object>;

enum HRESULT : uint32_t {
    D3D_OK = 0,
    D3DERR_INVALIDCALL = 0x88760001,
    D3DERR_NOTAVAILABLE,
    D3DERR_OUTOFMEMORY,
    D3DERR_DEVICELOST,
    D3DERR_DEVICENOTRESET, // lost, and ready to be reset
    D3DERR_DRIVERINTERNALERROR,
    D3DXERR_INVALIDDATA,
};
constexpr bool Failed(HRESULT result) { return result != D3D_OK; }

// --- Resources

// The names list the channels from the most significant bits down. gl/Formats.cpp has all supported formats.
enum D3DFORMAT : uint32_t {
    D3DFMT_UNKNOWN = 0,
    D3DFMT_A8R8G8B8 = 21,
    D3DFMT_X8R8G8B8 = 22,
    D3DFMT_R5G6B5 = 23,
    D3DFMT_X1R5G5B5 = 24,
    D3DFMT_A8B8G8R8 = 32,
    D3DFMT_D32 = 71,
    D3DFMT_D15S1 = 73,
    D3DFMT_D24S8 = 75,
    D3DFMT_D24X8 = 77,
    D3DFMT_D24X4S4 = 79,
    D3DFMT_D16 = 80,
    D3DFMT_INDEX16 = 101,
    D3DFMT_INDEX32 = 102,
    D3DFMT_A16B16G16R16F = 113,
    D3DFMT_INTZ = FourCC("INTZ"), // depth and stencil that a shader can read
};

// Resources in the default pool lose their contents with the device. Those in the managed pool keep a copy in memory.
enum D3DPOOL : uint32_t { D3DPOOL_DEFAULT, D3DPOOL_MANAGED, D3DPOOL_SYSTEMMEM };
enum D3DRESOURCETYPE : uint32_t { D3DRTYPE_SURFACE, D3DRTYPE_TEXTURE };
inline constexpr uint32_t D3DUSAGE_RENDERTARGET = 1, D3DUSAGE_DEPTHSTENCIL = 2, D3DUSAGE_DYNAMIC = 4;
inline constexpr uint32_t D3DLOCK_READONLY = 1, D3DLOCK_NOSYSLOCK = 2, D3DLOCK_DISCARD = 0x2000;
// Any other sample type is the number of samples.
inline constexpr uint32_t D3DMULTISAMPLE_NONE = 0;

using RECT = Rect;
struct D3DBOX {
    uint32_t Left = 0, Top = 0, Right = 0, Bottom = 0, Front = 0, Back = 0;
    bool operator==(const D3DBOX &) const = default;
};
// Pitches in bytes; a row of a compressed format is a row of blocks.
struct D3DLOCKED_RECT {
    uint32_t Pitch = 0;
    std::byte *pBits = nullptr;
};
struct D3DLOCKED_BOX {
    uint32_t RowPitch = 0;
    uint32_t SlicePitch = 0;
    std::byte *pBits = nullptr;
};
struct D3DSURFACE_DESC {
    uint32_t Width = 0;
    uint32_t Height = 0;
    D3DFORMAT Format = D3DFMT_UNKNOWN;
    uint32_t MultiSampleType = D3DMULTISAMPLE_NONE;
};

// --- Vertices

inline constexpr uint32_t kStreamCount = 8;
inline constexpr uint32_t kUsageIndexCount = 16;

enum D3DDECLTYPE : uint8_t {
    D3DDECLTYPE_FLOAT1,
    D3DDECLTYPE_FLOAT2,
    D3DDECLTYPE_FLOAT3,
    D3DDECLTYPE_FLOAT4,
    D3DDECLTYPE_D3DCOLOR, // the bytes blue, green, red, alpha
    D3DDECLTYPE_UBYTE4,
    D3DDECLTYPE_SHORT2,
    D3DDECLTYPE_SHORT4,
    D3DDECLTYPE_UBYTE4N, // N: read as fractions of 1
    D3DDECLTYPE_SHORT2N,
    D3DDECLTYPE_SHORT4N,
    D3DDECLTYPE_USHORT2N,
    D3DDECLTYPE_USHORT4N,
    D3DDECLTYPE_UNUSED = 17,
};
enum D3DDECLUSAGE : uint8_t {
    D3DDECLUSAGE_POSITION,
    D3DDECLUSAGE_BLENDWEIGHT,
    D3DDECLUSAGE_BLENDINDICES,
    D3DDECLUSAGE_NORMAL,
    D3DDECLUSAGE_TEXCOORD,
    D3DDECLUSAGE_TANGENT,
    D3DDECLUSAGE_BINORMAL,
    D3DDECLUSAGE_COLOR,
    D3DDECLUSAGE_FOG,
    kUsageCount
};
struct D3DVERTEXELEMENT9 {
    uint16_t Stream = 0;
    uint16_t Offset = 0; // bytes
    D3DDECLTYPE Type = D3DDECLTYPE_UNUSED;
    D3DDECLUSAGE Usage = D3DDECLUSAGE_POSITION;
    uint8_t UsageIndex = 0;
    bool operator==(const D3DVERTEXELEMENT9 &) const = default;
};
inline constexpr D3DVERTEXELEMENT9 D3DDECL_END{.Stream = 0xFF};

enum D3DPRIMITIVETYPE : uint32_t {
    D3DPT_POINTLIST,
    D3DPT_LINELIST,
    D3DPT_LINESTRIP,
    D3DPT_TRIANGLELIST,
    D3DPT_TRIANGLESTRIP,
    D3DPT_TRIANGLEFAN
};
// The frequency of a stream is 1, or one of these flags plus a number. With INDEXEDDATA, that is the number of
// instances to draw; with INSTANCEDATA, the number of instances that share an element.
inline constexpr uint32_t D3DSTREAMSOURCE_INDEXEDDATA = 1u << 30, D3DSTREAMSOURCE_INSTANCEDATA = 1u << 31;

// --- States

inline constexpr uint32_t kSamplerCount = 16;
inline constexpr uint32_t kTargetCount = 4;

enum D3DRENDERSTATETYPE : uint32_t {
    D3DRS_ZENABLE,
    D3DRS_ZFUNC,
    D3DRS_ZWRITEENABLE,
    D3DRS_SLOPESCALEDEPTHBIAS, // the bits of a float, like the next
    D3DRS_DEPTHBIAS,
    D3DRS_STENCILENABLE,
    D3DRS_STENCILREF,
    D3DRS_STENCILMASK,
    D3DRS_STENCILWRITEMASK,
    D3DRS_STENCILFUNC,
    D3DRS_STENCILPASS,
    D3DRS_STENCILFAIL,
    D3DRS_STENCILZFAIL,
    D3DRS_TWOSIDEDSTENCILMODE, // counterclockwise triangles on the screen use the next four states
    D3DRS_CCW_STENCILFUNC,
    D3DRS_CCW_STENCILPASS,
    D3DRS_CCW_STENCILFAIL,
    D3DRS_CCW_STENCILZFAIL,
    D3DRS_ALPHABLENDENABLE,
    D3DRS_BLENDFACTOR, // 0xAARRGGBB
    D3DRS_SRCBLEND,
    D3DRS_DESTBLEND,
    D3DRS_BLENDOP,
    D3DRS_SEPARATEALPHABLENDENABLE,
    D3DRS_SRCBLENDALPHA,
    D3DRS_DESTBLENDALPHA,
    D3DRS_BLENDOPALPHA,
    D3DRS_SCISSORTESTENABLE,
    D3DRS_COLORWRITEENABLE, // bits for red, green, blue, alpha
    D3DRS_CULLMODE,
    D3DRS_FILLMODE,
    // These belong to the fixed-function pipeline, which does not exist here, and have no effect.
    D3DRS_LIGHTING,
    D3DRS_COLORVERTEX,
    D3DRS_CLIPPING,
    kRenderStateTypeCount
};
enum D3DCMPFUNC : uint32_t {
    D3DCMP_NEVER,
    D3DCMP_LESS,
    D3DCMP_EQUAL,
    D3DCMP_LESSEQUAL,
    D3DCMP_GREATER,
    D3DCMP_NOTEQUAL,
    D3DCMP_GREATEREQUAL,
    D3DCMP_ALWAYS
};
enum D3DSTENCILOP : uint32_t {
    D3DSTENCILOP_KEEP,
    D3DSTENCILOP_ZERO,
    D3DSTENCILOP_REPLACE,
    D3DSTENCILOP_INCRSAT,
    D3DSTENCILOP_DECRSAT,
    D3DSTENCILOP_INVERT,
    D3DSTENCILOP_INCR,
    D3DSTENCILOP_DECR
};
enum D3DBLEND : uint32_t {
    D3DBLEND_ZERO,
    D3DBLEND_ONE,
    D3DBLEND_SRCCOLOR,
    D3DBLEND_INVSRCCOLOR,
    D3DBLEND_SRCALPHA,
    D3DBLEND_INVSRCALPHA,
    D3DBLEND_DESTALPHA,
    D3DBLEND_INVDESTALPHA,
    D3DBLEND_DESTCOLOR,
    D3DBLEND_INVDESTCOLOR,
    D3DBLEND_SRCALPHASAT,
    D3DBLEND_BLENDFACTOR,
    D3DBLEND_INVBLENDFACTOR
};
enum D3DBLENDOP : uint32_t {
    D3DBLENDOP_ADD,
    D3DBLENDOP_SUBTRACT,
    D3DBLENDOP_REVSUBTRACT,
    D3DBLENDOP_MIN,
    D3DBLENDOP_MAX
};
// Which triangles are not drawn, by their winding on the screen.
enum D3DCULL : uint32_t { D3DCULL_NONE = 1, D3DCULL_CW, D3DCULL_CCW };
enum D3DFILLMODE : uint32_t { D3DFILL_SOLID, D3DFILL_WIREFRAME };

enum D3DSAMPLERSTATETYPE : uint32_t {
    D3DSAMP_MINFILTER,
    D3DSAMP_MAGFILTER,
    D3DSAMP_MIPFILTER,
    D3DSAMP_MIPMAPLODBIAS, // the bits of a float
    D3DSAMP_ADDRESSU,
    D3DSAMP_ADDRESSV,
    D3DSAMP_ADDRESSW,
    D3DSAMP_MAXANISOTROPY, // counts with any filter
    D3DSAMP_BORDERCOLOR,   // 0xAARRGGBB
    kSamplerStateTypeCount
};
enum D3DTEXTUREFILTERTYPE : uint32_t { D3DTEXF_NONE, D3DTEXF_POINT, D3DTEXF_LINEAR };
enum D3DTEXTUREADDRESS : uint32_t { D3DTADDRESS_WRAP, D3DTADDRESS_MIRROR, D3DTADDRESS_CLAMP, D3DTADDRESS_BORDER };

// Pixels from the top left.
struct D3DVIEWPORT9 {
    int32_t X = 0, Y = 0, Width = 0, Height = 0;
    float MinZ = 0, MaxZ = 1;
    bool operator==(const D3DVIEWPORT9 &) const = default;
};

inline constexpr uint32_t D3DCLEAR_TARGET = 1, D3DCLEAR_ZBUFFER = 2, D3DCLEAR_STENCIL = 4;

// --- Shader constants

// A bool register holds one number, an int or float register holds four.
enum D3DXREGISTER_SET : uint32_t { D3DXRS_BOOL, D3DXRS_INT4, D3DXRS_FLOAT4, D3DXRS_SAMPLER };
// Registers of each stage, by D3DXREGISTER_SET. There are more float registers than on any card of that time, because
// unused elements of arrays are not removed.
inline constexpr uint32_t kRegisterCounts[] = {16, 16, 1024, kSamplerCount};
constexpr uint32_t GetRegisterWidth(D3DXREGISTER_SET set) { return set == D3DXRS_BOOL ? 1 : 4; }

// An input of the vertex shader.
struct D3DXSEMANTIC {
    D3DDECLUSAGE Usage = D3DDECLUSAGE_POSITION;
    uint32_t UsageIndex = 0;
    bool operator==(const D3DXSEMANTIC &) const = default;
};

struct D3DXCONSTANT_DESC {
    std::string Name;
    D3DXREGISTER_SET RegisterSet = D3DXRS_FLOAT4;
    uint32_t RegisterIndex = 0;
    uint32_t RegisterCount = 0;
    uint32_t Columns = 0; // numbers per register; 4 for a structure
    uint32_t Bytes = 0;   // 4 for each number
    // Initial value from the shader's source, in the form of its registers, with GetRegisterWidth numbers each. Empty
    // if there is none.
    std::vector<uint32_t> DefaultValue;
    bool operator==(const D3DXCONSTANT_DESC &) const = default;
};

} // namespace platform::d3d9
