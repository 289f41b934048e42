/*
 * Translates the engine's vertex elements into a Direct3D 9 vertex declaration. ToD3D gives one
 * element its type, usage and usage index; Initialize adds the stream and offset from the
 * assignment, ends the list and creates the declaration. FindSemantic goes the other way by
 * running ToD3D over the semantics, so both directions share one mapping. Initialize uses it to
 * fill the mask of semantics that shaders can read.
 */
#include "engine/d3d9device/D3D9VertexFormat.h"

#include "engine/common/log/LogPrint.h"
#include "engine/device/StreamAssignment.h"

namespace kivo::device {

using namespace d3d;

namespace {

// One row per component type and count that has a match. Where `plain` is D3DDECLTYPE_UNUSED, such
// as two UShort, the data can only be read normalized.
struct IntegerType {
    ComponentType component;
    uint32_t count;
    D3DDECLTYPE plain, normalized;
};
constexpr IntegerType kIntegerTypes[] = {
    {ComponentType::Short, 2, D3DDECLTYPE_SHORT2, D3DDECLTYPE_SHORT2N},
    {ComponentType::Short, 4, D3DDECLTYPE_SHORT4, D3DDECLTYPE_SHORT4N},
    {ComponentType::UShort, 2, D3DDECLTYPE_UNUSED, D3DDECLTYPE_USHORT2N},
    {ComponentType::UShort, 4, D3DDECLTYPE_UNUSED, D3DDECLTYPE_USHORT4N},
    {ComponentType::Byte, 4, D3DDECLTYPE_UBYTE4, D3DDECLTYPE_UBYTE4N},
    {ComponentType::UByte, 4, D3DDECLTYPE_UBYTE4, D3DDECLTYPE_UBYTE4N},
    {ComponentType::Fixed, 1, D3DDECLTYPE_UBYTE4, D3DDECLTYPE_UBYTE4N},
};

// Indexed by Semantic. Does not include texture coordinates.
constexpr D3DDECLUSAGE kUsages[] = {D3DDECLUSAGE_POSITION, D3DDECLUSAGE_BLENDWEIGHT, D3DDECLUSAGE_NORMAL,
                                    D3DDECLUSAGE_COLOR,    D3DDECLUSAGE_COLOR,       D3DDECLUSAGE_BLENDINDICES,
                                    D3DDECLUSAGE_TANGENT,  D3DDECLUSAGE_BINORMAL,    D3DDECLUSAGE_COLOR,
                                    D3DDECLUSAGE_FOG,      D3DDECLUSAGE_POSITION};
static_assert(std::size(kUsages) == size_t(Semantic::TexCoord0));

// Floats are computed, since FLOAT1 to FLOAT4 are consecutive: a count of 3 gives FLOAT1 + 2,
// which is FLOAT3. The rest is looked up, so two normalized Shorts give SHORT2N.
D3DDECLTYPE GetType(VertexElement element) {
    if (element.GetType() == ComponentType::Float && element.GetCount())
        return D3DDECLTYPE(D3DDECLTYPE_FLOAT1 + element.GetCount() - 1);
    for (const IntegerType &type : kIntegerTypes)
        if (type.component == element.GetType() && type.count == element.GetCount())
            return element.IsNormalized() ? type.normalized : type.plain;
    return D3DDECLTYPE_UNUSED;
}

} // namespace

D3DVERTEXELEMENT9 ToD3D(VertexElement element) {
    const auto semantic = uint32_t(element.GetSemantic());
    D3DVERTEXELEMENT9 own{.Type = GetType(element)};
    // The usage index stays 0 here. Colors get theirs further down.
    if (semantic < std::size(kUsages)) {
        own.Usage = kUsages[semantic];
    } else if (semantic <= uint32_t(Semantic::TexCoord7)) {
        own.Usage = D3DDECLUSAGE_TEXCOORD;
        own.UsageIndex = uint8_t(semantic - uint32_t(Semantic::TexCoord0));
    }
    if (own.Usage != D3DDECLUSAGE_COLOR) return own;
    // The index is the distance from Color0, not a running number: the colors sit at 3, 4 and 8 in
    // kUsages, which gives 0, 1 and 5.
    own.UsageIndex = uint8_t(semantic - uint32_t(Semantic::Color0)); // in shaders, the third color is COLOR5
    if (element.IsPackedColor()) own.Type = D3DDECLTYPE_D3DCOLOR;
    return own;
}

// Returns the first match. Position and the last entry of kUsages both map to POSITION with index
// 0, so that pair is reported as Position.
std::optional<Semantic> FindSemantic(const D3DXSEMANTIC &input) {
    for (auto semantic = Semantic::Position; semantic <= Semantic::TexCoord7; semantic = Semantic(int(semantic) + 1)) {
        // The float type is arbitrary, because just usage and index are compared.
        const D3DVERTEXELEMENT9 own = ToD3D({semantic, ComponentType::Float, 4, false, false});
        if (own.Usage == input.Usage && own.UsageIndex == input.UsageIndex) return semantic;
    }
    return std::nullopt;
}

bool D3D9VertexFormat::Initialize(const StreamAssignment &assignment) {
    // A format that has been created is immutable; a failed attempt may be repeated.
    if (initialized_) return false;
    instanceStreams_.clear();
    vertexStreams_.clear();
    vertexSize_ = assignment.GetVertexSize();
    const VertexElements &elements = assignment.GetElements();
    if (!elements.GetCount()) return false;

    std::vector<D3DVERTEXELEMENT9> own;
    for (uint32_t index = 0; index < elements.GetCount(); ++index) {
        const auto [stream, offset] = assignment.GetAssign(index);
        D3DVERTEXELEMENT9 &element = own.emplace_back(ToD3D(elements[index]));
        element.Stream = stream;
        element.Offset = offset;
        if (const auto semantic = FindSemantic({element.Usage, element.UsageIndex}))
            semantics_ |= 1u << uint32_t(*semantic);
        // Each stream is listed once, in the order in which the elements first use it.
        std::vector<uint16_t> &streams = assignment.GetStream(stream).instanceData ? instanceStreams_ : vertexStreams_;
        if (!std::ranges::count(streams, stream)) streams.push_back(stream);
    }
    // CreateVertexDeclaration takes no count and reads up to this end marker.
    own.push_back(D3DDECL_END);
    streamCount_ = uint32_t(instanceStreams_.size() + vertexStreams_.size());

    initialized_ = !Failed(device_.CreateVertexDeclaration(own.data(), &declaration_));
    if (!initialized_) common::LogError("[D3D9VertexFormat::Initialize] Failed to initialize D3D9VertexFormat.");
    return initialized_;
}

} // namespace kivo::device
