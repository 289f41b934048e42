#pragma once

#include "platform/d3d9/ByteCode.h"
#include "platform/d3d9/Resources.h"
#include "platform/d3d9/gl/Context.h"

#include <span>

namespace platform::d3d9 {

// The sources of a draw's vertices: declaration, streams and indices. Hot path.
class Streams {
public:
    void SetDeclaration(const Ref<IDirect3DVertexDeclaration9> &declaration);
    void SetSource(uint32_t stream, const Ref<IDirect3DVertexBuffer9> &buffer, uint32_t offset, uint32_t stride);
    // False if the value is not a valid frequency.
    bool SetFrequency(uint32_t stream, uint32_t frequency);
    void SetIndices(const Ref<IDirect3DIndexBuffer9> &buffer) { indices_ = buffer; }
    // Call if the next draw has other shader inputs.
    void Rematch() { isDue_ = true; }
    // Call after buffers were deleted, because OpenGL may use their names again.
    void InvalidateBindings();

    // False if there is no declaration.
    bool Apply(Context &context, std::span<const D3DXSEMANTIC> inputs);
    // Binds and returns the index buffer. Null if there is none.
    const IDirect3DIndexBuffer9 *ApplyIndices(Context &context);
    // Valid after Apply. 0 if the draw has no instances.
    uint32_t GetInstanceCount() const { return instances_; }

private:
    struct Stream {
        Ref<IDirect3DVertexBuffer9> buffer;
        uint32_t offset = 0, stride = 0;
        uint32_t frequency = 1;
    };
    struct Pointer {
        GLuint buffer = 0; // 0: unknown
        uint32_t stride = 0;
        uint64_t offset = 0;
        D3DDECLTYPE type = D3DDECLTYPE_UNUSED;
        bool operator==(const Pointer &) const = default;
    };
    // The state of a vertex attribute in OpenGL.
    struct Location {
        bool isEnabled = false;
        uint32_t divisor = ~0u;
        Pointer pointer;
    };

    void Match(Context &context, std::span<const D3DXSEMANTIC> inputs);
    void Feed(Context &context, GLuint location, const D3DVERTEXELEMENT9 &element);

    bool isDue_ = true;
    uint32_t read_ = 0; // a bit for each stream that the shader reads
    uint32_t instances_ = 0;
    GLuint boundIndices_ = 0;
    Ref<IDirect3DIndexBuffer9> indices_;
    Ref<IDirect3DVertexDeclaration9> declaration_;
    std::array<Stream, kStreamCount> streams_;
    std::array<std::optional<Location>, kMaxAttributes> locations_; // empty: unknown
};

} // namespace platform::d3d9
