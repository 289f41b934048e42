#pragma once

#include "engine/device/IVertexFormat.h"
#include "engine/device/StreamAssignment.h"
#include "engine/gl/GL.h"

namespace kivo::device {

class GLES2VertexFormat final : public foundation::Implements<GLES2VertexFormat, IVertexFormat> {
public:
    static constexpr uint32_t kTypeId = 5010;
    static constexpr const char *kTypeName = "GLES2VertexFormat";

    // A vertex element in the form that draws need.
    struct Attribute {
        Semantic semantic;
        uint32_t stream;
        uint32_t offset; // in bytes, from the start of the vertex
        gl::GLint count;
        gl::GLenum type;
        bool normalized;
        bool instanceData;
    };

    bool Initialize(const StreamAssignment &assignment) override;
    uint64_t GetLayoutHash() const override { return layoutHash_; }

    const std::vector<Attribute> &GetAttributes() const { return attributes_; }

private:
    std::vector<Attribute> attributes_;
    uint64_t layoutHash_ = 0;
};

} // namespace kivo::device
