#include "engine/gles2device/GLES2VertexFormat.h"

#include <bit>

namespace kivo::device {

using namespace gl;

namespace {

GLenum ToGL(ComponentType type) {
    constexpr GLenum types[] = {GL_FLOAT, GL_SHORT, GL_UNSIGNED_SHORT, GL_BYTE, GL_UNSIGNED_BYTE, GL_FIXED};
    return uint32_t(type) < std::size(types) ? types[uint32_t(type)] : GL_FLOAT;
}

} // namespace

bool GLES2VertexFormat::Initialize(const StreamAssignment &assignment) {
    if (initialized_) return false;
    const VertexElements &elements = assignment.GetElements();
    uint32_t streams = 0; // one bit for each stream in use
    for (uint32_t i = 0; i < elements.GetCount(); ++i) {
        const VertexElement &element = elements[i];
        const StreamAssignment::Assign &assign = assignment.GetAssign(i);
        attributes_.push_back({.semantic = element.GetSemantic(),
                               .stream = assign.stream,
                               .offset = assign.offset,
                               .count = GLint(element.GetCount()),
                               .type = ToGL(element.GetType()),
                               .normalized = element.IsNormalized(),
                               .instanceData = assignment.GetStream(assign.stream).instanceData});
        streams |= 1u << assign.stream;
    }
    streamCount_ = uint32_t(std::popcount(streams));
    vertexSize_ = assignment.GetVertexSize();
    layoutHash_ = assignment.GetLayoutHash();
    return initialized_ = true;
}

} // namespace kivo::device
