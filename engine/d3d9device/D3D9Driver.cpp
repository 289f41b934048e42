/*
 * Translates what Direct3D 9 reports about adapters and devices into the engine's own
 * descriptions. DescribeAdapters fills in the identity, driver version and display modes of each
 * adapter. DescribeCaps turns the capability bits of a device into limits, feature flags and a
 * list of shader profiles. The two share no state, so they can be called in any order. Some of the
 * capabilities are fixed values and not answers of the hardware.
 */
#include "engine/d3d9device/D3D9Driver.h"

#include <string>

namespace kivo::device {

using namespace d3d;

namespace {

constexpr uint32_t kMinWidth = 640, kMinHeight = 480; // smaller modes are not listed
// DescribeCaps reports this for each device without asking the hardware.
constexpr uint32_t kMaxSamples = 16;

constexpr std::pair<uint32_t, const char *> kVendors[] = {{0x1002, "ATI"},    {0x102B, "Matrox"}, {0x1039, "Sis"},
                                                          {0x10DE, "NVIDIA"}, {0x163C, "Intel"},  {0x8086, "Intel"},
                                                          {0x3D3D, "3DLabs"}, {0x5333, "S3"}};

const char *GetVendorName(uint32_t id) {
    for (const auto &[known, name] : kVendors)
        if (known == id) return name;
    return "UNKNOWN";
}

void Identify(const D3DADAPTER_IDENTIFIER9 &identifier, AdapterInfo &info) {
    auto word = [&](int index) { return uint32_t(identifier.DriverVersion >> (48 - 16 * index) & 0xFFFF); };
    info.description = identifier.Description;
    info.vendorName = GetVendorName(identifier.VendorId);
    info.driverProduct = word(0);
    info.driverVersion = word(1);
    info.driverSubVersion = word(2);
    info.driverVersionText = std::to_string(word(0));
    for (int index = 1; index < 4; ++index) info.driverVersionText += "." + std::to_string(word(index));
}

void ListModes(IDirect3D9 &direct3D, uint32_t adapter, AdapterInfo &info) {
    constexpr D3DFORMAT format = D3DFMT_X8R8G8B8;
    // Gives `flag` if the adapter supports the format in that kind of display, or else 0.
    auto flagIf = [&](bool windowed, uint32_t flag) {
        return Failed(direct3D.CheckDeviceType(adapter, format, format, windowed)) ? 0 : flag;
    };
    // The flags belong to the format, so all modes listed below share them. If both tests fail,
    // they are 0 and the loop lists nothing.
    const uint32_t flags = flagIf(true, DisplayMode::kWindowed) | flagIf(false, DisplayMode::kFullScreen);
    D3DDISPLAYMODE mode;
    // Both minimums have to be met: 640x480 is listed, 1280x400 is not. `mode` is read only after
    // a successful call, because && stops at a failure.
    for (uint32_t index = 0; flags && index < direct3D.GetAdapterModeCount(adapter, format); ++index)
        if (!Failed(direct3D.EnumAdapterModes(adapter, format, index, &mode)) && mode.Width >= kMinWidth &&
            mode.Height >= kMinHeight)
            info.AddMode({mode.Width, mode.Height, flags, mode.RefreshRate, PixelFormat::X8R8G8B8()});

    // Has to follow the loop, because FindBestMode is called on the `info` that receives its modes
    // there. If this call fails, currentMode keeps its initial value.
    if (Failed(direct3D.GetAdapterDisplayMode(adapter, &mode))) return;
    // The desktop may use a 16-bit format although the list was made for X8R8G8B8. Any other
    // format is treated as X8R8G8B8.
    const PixelFormat *current = mode.Format == D3DFMT_R5G6B5     ? PixelFormat::R5G6B5()
                                 : mode.Format == D3DFMT_X1R5G5B5 ? PixelFormat::X1R5G5B5()
                                                                  : PixelFormat::X8R8G8B8();
    info.currentMode = info.FindBestMode({mode.Width, mode.Height, 0, mode.RefreshRate, current});
}

// One row of the tables below. The name is passed on if the condition holds.
struct Profile {
    const char *name;
    bool isMet;
};

// The major number is in bits 8 to 15 and the minor one in the 8 bits below: 0xFFFE0300 gives 3.
uint32_t GetMajor(uint32_t version) { return version >> 8 & 0xFF; }
bool HasAll(uint32_t bits, uint32_t wanted) { return (bits & wanted) == wanted; }

void AddVertexProfiles(const D3DCAPS9 &own, DeviceCaps &caps) {
    const uint32_t major = GetMajor(own.VertexShaderVersion), temporaries = own.VS20Caps.NumTemps;
    // An unknown major version gets no profile at all, not even the lowest.
    if (major < 1 || major > 3) return;
    const bool branches =
        major >= 2 && own.VS20Caps.Caps & D3DVS20CAPS_PREDICATION && own.VS20Caps.DynamicFlowControlDepth > 0;
    // The rows go from the highest profile to the lowest, and a device gets each one it meets.
    // Version 2.0 with predication, dynamic flow control and 12 temporaries gives vs_2_x, vs_2_0
    // and vs_1_1, because vs_2_a needs 13.
    const Profile profiles[] = {{"vs_3_0", major == 3},
                                {"vs_2_a", branches && temporaries >= 13},
                                {"vs_2_x", branches && temporaries >= 12},
                                {"vs_2_0", major >= 2},
                                {"vs_1_1", true}};
    for (const auto &[name, isMet] : profiles)
        if (isMet) caps.AddVertexProfile(name);
}

void AddPixelProfiles(const D3DCAPS9 &own, DeviceCaps &caps) {
    const uint32_t major = GetMajor(own.PixelShaderVersion), minor = own.PixelShaderVersion & 0xFF;
    if (major < 1 || major > 3) return;
    constexpr uint32_t needsOfA = D3DPS20CAPS_ARBITRARYSWIZZLE | D3DPS20CAPS_GRADIENTINSTRUCTIONS |
                                  D3DPS20CAPS_PREDICATION | D3DPS20CAPS_NODEPENDENTREADLIMIT |
                                  D3DPS20CAPS_NOTEXINSTRUCTIONLIMIT;
    const D3DCAPS9::ShaderCaps &shader = own.PS20Caps;
    // hasA needs all five bits and 22 temporaries, hasB a single bit but 32 temporaries. A device
    // can meet both, one or neither.
    const bool hasA = major >= 2 && HasAll(shader.Caps, needsOfA) && shader.NumTemps >= 22;
    const bool hasB = major >= 2 && HasAll(shader.Caps, D3DPS20CAPS_NOTEXINSTRUCTIONLIMIT) && shader.NumTemps >= 32;
    // In the ps_1 rows the minor number counts for major version 1 only: 1.4 gets ps_1_4 down to
    // ps_1_1. Without `major > 1`, a 2.0 device would lose ps_1_2 to ps_1_4, because its minor
    // number is 0.
    const Profile profiles[] = {{"ps_3_x", major == 3 && minor != 0},
                                {"ps_3_0", major == 3},
                                {"ps_2_x", hasA || hasB},
                                {"ps_2_a", hasA},
                                {"ps_2_b", hasB},
                                {"ps_2_0", major >= 2},
                                {"ps_1_4", major > 1 || minor >= 4},
                                {"ps_1_3", major > 1 || minor >= 3},
                                {"ps_1_2", major > 1 || minor >= 2},
                                {"ps_1_1", true}};
    for (const auto &[name, isMet] : profiles)
        if (isMet) caps.AddPixelProfile(name);
}

} // namespace

AdapterInfoList DescribeAdapters(IDirect3D9 &direct3D) {
    AdapterInfoList list{.apiKind = ApiKind::Direct3D9, .apiName = "DirectX 9"};
    for (uint32_t adapter = 0; adapter < direct3D.GetAdapterCount(); ++adapter) {
        // Added before the query, so that the position in the list equals the adapter number even
        // if the query fails. The version text then stays "0.0.0".
        AdapterInfo &info = list.adapters.emplace_back(AdapterInfo{.driverVersionText = "0.0.0"});
        if (D3DADAPTER_IDENTIFIER9 identifier; !Failed(direct3D.GetAdapterIdentifier(adapter, &identifier)))
            Identify(identifier, info);
        ListModes(direct3D, adapter, info);
    }
    return list;
}

DeviceCaps DescribeCaps(const D3DCAPS9 &own) {
    DeviceCaps caps;
    caps.textureUnits = kD3D9SamplerCount;
    caps.maxTextureBlendStages = own.MaxTextureBlendStages;
    caps.maxActiveLights = own.MaxActiveLights;
    caps.maxUserClipPlanes = own.MaxUserClipPlanes;
    caps.maxVertexBlendMatrices = own.MaxVertexBlendMatrices;
    caps.maxVertexShaderConstants = caps.maxVertexConstants = own.MaxVertexShaderConst;
    caps.maxSamples = kMaxSamples;
    caps.maxPointSize = own.MaxPointSize;
    caps.maxAnisotropy = float(own.MaxAnisotropy);
    caps.maxTextureSize = own.MaxTextureWidth;

    // Conditional support counts as none, so either bit turns this off.
    caps.nonPowerOfTwoTextures = !(own.TextureCaps & (D3DPTEXTURECAPS_POW2 | D3DPTEXTURECAPS_NONPOW2CONDITIONAL));
    caps.temporaryStageArgument = own.PrimitiveMiscCaps & D3DPMISCCAPS_TSSARGTEMP;
    caps.twoSidedStencil = own.StencilCaps & D3DSTENCILCAPS_TWOSIDED;
    caps.perStageConstants = own.PrimitiveMiscCaps & D3DPMISCCAPS_PERSTAGECONSTANT;
    caps.separateAlphaBlend = own.PrimitiveMiscCaps & D3DPMISCCAPS_SEPARATEALPHABLEND;
    caps.borderAddressing = own.TextureAddressCaps & D3DPTADDRESSCAPS_BORDER;
    // Direct3D 9 has its pixel centers at whole coordinates, half a pixel away from the texel
    // centers.
    caps.halfPixelOffset = true;
    // Direct3D 9 ties instancing through stream frequencies to vertex shader 3.0.
    caps.instancing = GetMajor(own.VertexShaderVersion) >= 3;
    caps.lightPrepass = own.NumSimultaneousRTs >= 4;
    // Set without a query, as is the support for the formats below.
    caps.packedDepthStencil = caps.depth24 = true;

    caps.formatSupport[PixelFormat::IdR8G8B8] = false;
    for (const auto id : {PixelFormat::IdDXT1, PixelFormat::IdDXT3, PixelFormat::IdDXT5}) caps.formatSupport[id] = true;
    AddVertexProfiles(own, caps);
    AddPixelProfiles(own, caps);
    return caps;
}

} // namespace kivo::device
