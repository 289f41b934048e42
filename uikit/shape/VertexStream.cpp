#include "uikit/shape/VertexStream.h"

#include "uikit/base/Director.h"
#include "uikit/render/IRenderer.h"
#include "uikit/shader/GLProgram.h"
#include "uikit/shader/GLProgramState.h"

namespace cocos2d {

bool VertexStream::upload(std::span<const V2F_C4B_T2F> vertices) {
    hal::Renderer &renderer = *hal::g_currentRenderer;
    const auto bytes = int(vertices.size_bytes());
    if (std::exchange(_size, vertices.size()) != vertices.size()) {
        _vertexBuffer = renderer.createVertexBuffer(nullptr, bytes);
        _bufferSlots = renderer.createBufferSlots(hal::VertexLayout::POSITION2_COLOR_TEXCOORD);
        _bufferSlots->setVertexBuffer(0, _vertexBuffer);
    }
    return _vertexBuffer && _vertexBuffer->update(0, bytes, vertices.data());
}

void VertexStream::useProgram(GLProgramState &state, const Mat4 &modelView) {
    constexpr auto kProjection = MATRIX_STACK_TYPE::MATRIX_STACK_PROJECTION;
    state.getGLProgram()->updateUniformsIfStale();
    if (state.getGLProgram()->usesModelViewMatrix()) return state.apply(modelView);
    Director &director = *Director::getInstance();
    director.pushMatrix(kProjection);
    director.multiplyMatrix(kProjection, modelView);
    state.apply(modelView);
    director.popMatrix(kProjection);
}

void VertexStream::draw(hal::PrimitiveType type, int firstVertex, int vertexCount) const {
    using enum hal::PrimitiveType;
    const int primitives = type == POINTS      ? vertexCount
                           : type == LINES     ? vertexCount / 2
                           : type == TRIANGLES ? vertexCount / 3
                                               : vertexCount - 2;
    hal::g_currentRenderer->drawPrimitives(type, _bufferSlots, firstVertex, primitives);
    IRenderer &counts = *Director::getInstance()->getRenderer();
    counts.addDrawnBatches(1);
    counts.addDrawnVertices(vertexCount);
}

} // namespace cocos2d
