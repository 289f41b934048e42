/*
 * Compares each requested binding with the state cache of the calling thread's context and makes
 * the GL call only if they differ. The functions read the cache but do not write to it, so
 * skipping is only correct while the cache follows the GL calls. Attribute pointers depend on a
 * second binding, the array buffer, so SetAttribSource goes through BindBuffer first.
 */
#include "engine/gles2device/GLBindings.h"

#include <bit>

namespace kivo::device {

using namespace gl;

namespace {

GLStateCache *Cache() { return GLContextMgr::GetCurrentStateCache(); }

// Null for a target that is not tracked; BindTexture then binds unconditionally. `unit` indexes
// the arrays unchecked, so the caller checks it first.
BoundName *FindTexture(GLStateCache &cache, uint32_t unit, GLenum target) {
    switch (target) {
    case GL_TEXTURE_2D:
        return &cache.texture2D[unit];
    case GL_TEXTURE_3D:
        return &cache.texture3D[unit];
    case GL_TEXTURE_2D_ARRAY:
        return &cache.texture2DArray[unit];
    case GL_TEXTURE_CUBE_MAP:
        return &cache.textureCube[unit];
    default:
        return nullptr;
    }
}

} // namespace

void BindBuffer(GLenum target, GLuint buffer) {
    GLStateCache *cache = Cache();
    if (!cache) return;
    // Any target other than GL_ELEMENT_ARRAY_BUFFER is compared with the array buffer, so other
    // targets must not be passed.
    const BoundName &bound = target == GL_ELEMENT_ARRAY_BUFFER ? cache->elementArrayBuffer : cache->arrayBuffer;
    if (bound != buffer) glBindBuffer(target, buffer);
}

void BindTexture(uint32_t unit, GLenum target, GLuint texture) {
    GLStateCache *cache = Cache();
    if (!cache || unit >= cache->texture2D.size()) return;
    // glBindTexture acts on the active unit, so the unit has to be switched first.
    if (cache->activeTexture != GL_TEXTURE0 + unit) glActiveTexture(GL_TEXTURE0 + unit);
    const BoundName *bound = FindTexture(*cache, unit, target);
    if (!bound || *bound != texture) glBindTexture(target, texture);
}

void BindFramebuffer(GLenum target, GLuint framebuffer) {
    GLStateCache *cache = Cache();
    if (!cache) return;
    // With GL_FRAMEBUFFER, one differing side is enough to bind both. If 5 is bound for reading
    // and 0 for drawing, a request for 5 still makes the call.
    const bool read = target != GL_DRAW_FRAMEBUFFER && cache->readFramebuffer != framebuffer;
    const bool draw = target != GL_READ_FRAMEBUFFER && cache->drawFramebuffer != framebuffer;
    if (read || draw) glBindFramebuffer(target, framebuffer);
}

void UseProgram(GLuint program) {
    GLStateCache *cache = Cache();
    if (cache && cache->program != program) glUseProgram(program);
}

void SetAttribSource(uint32_t location, const AttribSource &source) {
    GLStateCache *cache = Cache();
    if (!cache || location >= cache->attribPointer.size()) return;
    const VertexAttribPointer &applied = cache->attribPointer[location];
    if (applied.pointer == source.pointer && applied.buffer == source.buffer && applied.stride == source.stride &&
        applied.size == source.count && applied.type == source.type && applied.normalized == source.normalized)
        return;
    // glVertexAttribPointer records the buffer that is bound to GL_ARRAY_BUFFER at the time of the
    // call, so the buffer must be bound before it.
    BindBuffer(GL_ARRAY_BUFFER, source.buffer);
    glVertexAttribPointer(location, source.count, source.type, source.normalized, source.stride, source.pointer);
}

void SetAttribDivisor(uint32_t location, uint32_t divisor) {
    GLStateCache *cache = Cache();
    // The entry point is a pointer that can be null; the divisor is then left alone.
    if (!glVertexAttribDivisor || !cache || location >= cache->attribDivisor.size()) return;
    if (cache->attribDivisor[location] != divisor) glVertexAttribDivisor(location, divisor);
}

void EnableAttribs(uint64_t locations) {
    GLStateCache *cache = Cache();
    if (!cache) return;
    // The XOR leaves the locations that have to change, and each step clears the lowest set bit.
    // With 0110 enabled and 0011 wanted, `changed` is 0101: location 0 is enabled, location 2 is
    // disabled, and location 1 costs no call.
    for (uint64_t changed = locations ^ cache->enabledAttribMask; changed; changed &= changed - 1) {
        const auto location = GLuint(std::countr_zero(changed));
        if (locations >> location & 1)
            glEnableVertexAttribArray(location);
        else
            glDisableVertexAttribArray(location);
    }
}

} // namespace kivo::device
