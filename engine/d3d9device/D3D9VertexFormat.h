#pragma once

#include "engine/d3d9device/D3D9.h"
#include "engine/device/IVertexFormat.h"
#include "engine/device/VertexElements.h"

#include <optional>
#include <vector>

namespace kivo::device {

// Returns the element with its type and usage, but without stream and offset. The type is D3DDECLTYPE_UNUSED if
// Direct3D has no matching type.
d3d::D3DVERTEXELEMENT9 ToD3D(VertexElement element);
// Returns nothing if the engine's vertices never have this usage.
std::optional<Semantic> FindSemantic(const d3d::D3DXSEMANTIC &input);

class D3D9VertexFormat final : public foundation::Implements<D3D9VertexFormat, IVertexFormat> {
public:
    static constexpr uint32_t kTypeId = 2002;
    static constexpr const char *kTypeName = "D3D9VertexFormat";

    explicit D3D9VertexFormat(d3d::IDirect3DDevice9 &device) : device_(device) {}

    bool Initialize(const StreamAssignment &assignment) override;
    uint64_t GetLayoutHash() const override { return 0; }

    const d3d::Ref<d3d::IDirect3DVertexDeclaration9> &GetDeclaration() const { return declaration_; }
    uint32_t GetSemantics() const { return semantics_; } // one bit for each semantic that shaders can read
    const std::vector<uint16_t> &GetVertexStreams() const { return vertexStreams_; }
    const std::vector<uint16_t> &GetInstanceStreams() const { return instanceStreams_; }

private:
    d3d::Ref<d3d::IDirect3DVertexDeclaration9> declaration_;
    d3d::IDirect3DDevice9 &device_;
    uint32_t semantics_ = 0;
    std::vector<uint16_t> instanceStreams_, vertexStreams_;
};

} // namespace kivo::device
