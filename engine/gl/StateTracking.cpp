/*
 * Keeps a GLStateCache in step with the driver by replacing the global GL function pointers with
 * wrappers. A wrapper for a bind or an attribute passes the call on through Real and records it in
 * the cache of the current context; without a cache it only passes the call on. Deletions go the
 * other way round, caches first. EnableStateTracking reads the driver's present state with
 * SyncStateCache and then runs kSwitches to install the wrappers, or runs it to put the driver's
 * functions back. All threads share the pointers, so no other thread may draw during the switch.
 */
#include "engine/gl/StateTracking.h"

#include "engine/gl/GLContextMgr.h"
#include "engine/gl/GLEnumName.h"
#include "engine/gl/GLLog.h"

#include <utility>

namespace kivo::gl {

namespace {

bool s_tracking = false;
// Only the wrappers look at this, so nothing is logged while tracking is off.
bool s_trace = false;

// The driver's function while a wrapper replaces it. Identified by its pointer: Real<&glBindBuffer>.
template <auto *command>
std::remove_pointer_t<decltype(command)> Real = nullptr;

// A constant that is logged by its name. The name is only looked up if it is needed.
struct Named {
    GLenum value;
};
// A Named picks this overload and becomes a string for %s; other arguments pass through the one
// below unchanged. A bare GLenum would arrive as a number, so %s needs a Named.
const char *ToPrinted(Named constant) { return GLEnumName(constant.value); }
auto ToPrinted(auto argument) { return argument; }

template <class... Arguments>
void Trace(const char *format, Arguments... arguments) {
    if (s_trace) GLLogInfo(0, format, ToPrinted(arguments)...); // NOLINT: the formats are literals in this file
}

GLStateCache *Cache() { return GLContextMgr::GetCurrentStateCache(); }

// --- one wrapper for each tracked command

void BindFramebuffer(GLenum target, GLuint framebuffer) {
    Trace("BindFrameBuffer(%s, %d)", Named{target}, framebuffer);
    Real<&glBindFramebuffer>(target, framebuffer);
    GLStateCache *cache = Cache();
    if (!cache) return;
    // GL_FRAMEBUFFER sets both bindings; the separate targets leave the other one as it was.
    if (target == GL_READ_FRAMEBUFFER || target == GL_FRAMEBUFFER) cache->readFramebuffer = framebuffer;
    if (target == GL_DRAW_FRAMEBUFFER || target == GL_FRAMEBUFFER) cache->drawFramebuffer = framebuffer;
}

void BindRenderbuffer(GLenum target, GLuint renderbuffer) {
    Trace("BindRenderBuffer(%s, %d)", Named{target}, renderbuffer);
    Real<&glBindRenderbuffer>(target, renderbuffer);
    GLStateCache *cache = Cache();
    if (cache && target == GL_RENDERBUFFER) cache->renderbuffer = renderbuffer;
}

void BindBuffer(GLenum target, GLuint buffer) {
    Trace("BindBuffer(%s, %d)", Named{target}, buffer);
    Real<&glBindBuffer>(target, buffer);
    GLStateCache *cache = Cache();
    if (!cache) return;
    // Other targets reach the driver but are not recorded.
    switch (target) {
    case GL_ARRAY_BUFFER:
        cache->arrayBuffer = buffer;
        break;
    case GL_ELEMENT_ARRAY_BUFFER:
        cache->elementArrayBuffer = buffer;
        break;
    case GL_UNIFORM_BUFFER:
        cache->uniformBuffer = buffer;
        break;
    }
}

void BindTexture(GLenum target, GLuint texture) {
    Trace("BindTexture(%s, %d)", Named{target}, texture);
    Real<&glBindTexture>(target, texture);
    GLStateCache *cache = Cache();
    const size_t unit = cache ? cache->activeTexture - GL_TEXTURE0 : 0;
    // The length of texture2D stands for all four arrays, so the others must not be shorter.
    if (!cache || unit >= cache->texture2D.size()) return;
    switch (target) {
    case GL_TEXTURE_2D:
        cache->texture2D[unit] = texture;
        break;
    case GL_TEXTURE_3D:
        cache->texture3D[unit] = texture;
        break;
    case GL_TEXTURE_2D_ARRAY:
        cache->texture2DArray[unit] = texture;
        break;
    case GL_TEXTURE_CUBE_MAP:
        cache->textureCube[unit] = texture;
        break;
    }
}

void UseProgram(GLuint program) {
    Trace("UseProgram(%d)", program);
    Real<&glUseProgram>(program);
    if (GLStateCache *cache = Cache()) cache->program = program;
}

void ActiveTexture(GLenum unit) {
    Trace("ActiveTexture(%s)", Named{unit});
    GLStateCache *cache = Cache();
    // The subtraction is unsigned, so a unit below GL_TEXTURE0 wraps to a huge number and is
    // refused as well. With 16 units, GL_TEXTURE0 + 15 is the last that passes. A refused call
    // does not reach the driver either, so that both agree on the active unit, which BindTexture
    // uses as its index.
    if (cache && unit - GL_TEXTURE0 >= static_cast<GLenum>(cache->maxTextureUnits)) {
        GLLogError("ActiveTexture(%d) exceeds MaxTextureImageUnits %d", unit, cache->maxTextureUnits);
        return;
    }
    Real<&glActiveTexture>(unit);
    if (cache) cache->activeTexture = unit;
}

void SetAttribEnabled(GLuint index, bool enabled) {
    GLStateCache *cache = Cache();
    if (!cache || index >= cache->attribEnabled.size()) return;
    cache->attribEnabled[index] = enabled;
    // The mask has 64 bits, and a shift by 64 or more is undefined. Index 3 sets or clears the bit
    // 0x8; from 64 on, only attribEnabled has the answer.
    if (index >= 64) return;
    const uint64_t bit = uint64_t{1} << index;
    cache->enabledAttribMask = enabled ? cache->enabledAttribMask | bit : cache->enabledAttribMask & ~bit;
}

void EnableVertexAttribArray(GLuint index) {
    Trace("EnableVertexAttribArray(%d)", index);
    Real<&glEnableVertexAttribArray>(index);
    SetAttribEnabled(index, true);
}

void DisableVertexAttribArray(GLuint index) {
    Trace("DisableVertexAttribArray(%d)", index);
    Real<&glDisableVertexAttribArray>(index);
    SetAttribEnabled(index, false);
}

void SetAttribPointer(GLuint index, GLint size, GLenum type, GLboolean normalized, GLsizei stride,
                      const void *pointer) {
    Trace("VertexAttribPointer(%d, %d, %s, %d, %d, %p)", index, size, Named{type}, normalized, stride, pointer);
    Real<&glVertexAttribPointer>(index, size, type, normalized, stride, pointer);
    GLStateCache *cache = Cache();
    if (!cache || index >= cache->attribPointer.size()) return;
    // GL ties the attribute to the buffer that is bound to GL_ARRAY_BUFFER at this moment, and a
    // later bind does not change it. The cache takes that buffer from what BindBuffer recorded
    // last.
    cache->attribPointer[index] = {cache->arrayBuffer, size, type, normalized != GL_FALSE, stride, pointer};
}

void VertexAttribDivisor(GLuint index, GLuint divisor) {
    Trace("VertexAttribDivisor(%d, %d)", index, divisor);
    GLStateCache *cache = Cache();
    // Checked before the driver is called, because the write to attribDivisor below has no check
    // of its own.
    if (cache && index >= cache->attribDivisor.size()) {
        GLLogError("VertexAttribDivisor(%d) exceeds MaxVertexAttribs %d", index, cache->maxVertexAttribs);
        return;
    }
    Real<&glVertexAttribDivisor>(index, divisor);
    if (cache) cache->attribDivisor[index] = divisor;
}

void BindVertexArray(GLuint array) {
    Trace("VertexArray(%d)", array);
    Real<&glBindVertexArray>(array);
    if (GLStateCache *cache = Cache()) cache->vertexArray = array;
}

// Update the caches first, because the driver may reuse the names immediately.
template <auto *command, auto onDeleted>
void Delete(GLsizei count, const GLuint *names, const char *trace) {
    if (trace) Trace(trace, count > 0 ? names[0] : 0);
    (GLContextMgr::Instance().*onDeleted)({names, static_cast<size_t>(std::max(count, 0))});
    // Gets the count unchanged, so that the driver itself reports a negative one, for which the
    // caches were given an empty span.
    Real<command>(count, names);
}

void DeleteFramebuffers(GLsizei count, const GLuint *names) {
    Delete<&glDeleteFramebuffers, &GLContextMgr::OnFramebuffersDeleted>(count, names, "DeleteFramebuffers(%d)");
}

void DeleteRenderbuffers(GLsizei count, const GLuint *names) {
    Delete<&glDeleteRenderbuffers, &GLContextMgr::OnRenderbuffersDeleted>(count, names, "DeleteRenderbuffers(%d)");
}

void DeleteBuffers(GLsizei count, const GLuint *names) {
    Delete<&glDeleteBuffers, &GLContextMgr::OnBuffersDeleted>(count, names, "DeleteBuffers(%d)");
}

void DeleteTextures(GLsizei count, const GLuint *names) {
    Delete<&glDeleteTextures, &GLContextMgr::OnTexturesDeleted>(count, names, "DeleteTextures(%d)");
}

void DeleteVertexArrays(GLsizei count, const GLuint *names) {
    Delete<&glDeleteVertexArrays, &GLContextMgr::OnVertexArraysDeleted>(count, names, nullptr);
}

// Keeps the order of Delete, which does not fit here because glDeleteProgram takes one name
// instead of an array.
void DeleteProgram(GLuint program) {
    Trace("DeleteProgram(%d)", program);
    GLContextMgr::Instance().OnProgramDeleted(program);
    Real<&glDeleteProgram>(program);
}

// --- the switch

// Replaces the driver's function by the wrapper, or restores it. Functions that the driver does not support stay null.
template <auto *command, auto wrapper>
void Switch(bool on) {
    if (on && *command) {
        // Must not run twice in a row: the second time, *command is already the wrapper, which
        // would be saved as the driver's function and then call itself without end. The early
        // return in EnableStateTracking prevents that.
        Real<command> = *command;
        *command = wrapper;
    } else if (!on && Real<command>) {
        *command = std::exchange(Real<command>, nullptr);
    }
}

// A wrapper takes effect only through its entry here. Each entry is its own instantiation of
// Switch, since the command and the wrapper are template arguments.
constexpr void (*kSwitches[])(bool) = {
    Switch<&glBindFramebuffer, BindFramebuffer>,
    Switch<&glBindRenderbuffer, BindRenderbuffer>,
    Switch<&glBindBuffer, BindBuffer>,
    Switch<&glBindTexture, BindTexture>,
    Switch<&glUseProgram, UseProgram>,
    Switch<&glActiveTexture, ActiveTexture>,
    Switch<&glEnableVertexAttribArray, EnableVertexAttribArray>,
    Switch<&glDisableVertexAttribArray, DisableVertexAttribArray>,
    Switch<&glVertexAttribPointer, SetAttribPointer>,
    Switch<&glVertexAttribDivisor, VertexAttribDivisor>,
    Switch<&glBindVertexArray, BindVertexArray>,
    Switch<&glDeleteFramebuffers, DeleteFramebuffers>,
    Switch<&glDeleteRenderbuffers, DeleteRenderbuffers>,
    Switch<&glDeleteBuffers, DeleteBuffers>,
    Switch<&glDeleteTextures, DeleteTextures>,
    Switch<&glDeleteVertexArrays, DeleteVertexArrays>,
    Switch<&glDeleteProgram, DeleteProgram>,
};

// --- reading the bindings back

GLuint GetBinding(GLenum what) {
    // Stays 0 if the driver rejects the query, since a failed glGetIntegerv writes nothing.
    GLint name = 0;
    glGetIntegerv(what, &name);
    return static_cast<GLuint>(name);
}

void ReadFramebuffers(GLStateCache &cache) {
    // Separate read and draw bindings come with framebuffer blits or the ANGLE extension. Without
    // them there is one binding, which is stored as both.
    bool separate = glBlitFramebuffer || glRenderbufferStorageMultisampleANGLE;
    cache.drawFramebuffer = GetBinding(separate ? GL_DRAW_FRAMEBUFFER_BINDING : GL_FRAMEBUFFER_BINDING);
    cache.readFramebuffer = separate ? GetBinding(GL_READ_FRAMEBUFFER_BINDING) : cache.drawFramebuffer;
    cache.renderbuffer = glBindRenderbuffer ? GetBinding(GL_RENDERBUFFER_BINDING) : 0;
}

void ReadTextures(GLStateCache &cache) {
    bool hasCubes = GetGLInterface() != GLInterface::GLES1;
    for (size_t unit = 0; unit < cache.texture2D.size(); ++unit) {
        // Texture bindings belong to a unit, and a query answers for the active one. Once the
        // wrappers are installed, this call goes through ActiveTexture.
        glActiveTexture(GL_TEXTURE0 + static_cast<GLenum>(unit));
        cache.texture2D[unit] = GetBinding(GL_TEXTURE_BINDING_2D);
        cache.textureCube[unit] = hasCubes ? GetBinding(GL_TEXTURE_BINDING_CUBE_MAP) : 0;
        // glTexImage3D decides for array textures as well; without it neither target is queried.
        cache.texture3D[unit] = glTexImage3D ? GetBinding(GL_TEXTURE_BINDING_3D) : 0;
        cache.texture2DArray[unit] = glTexImage3D ? GetBinding(GL_TEXTURE_BINDING_2D_ARRAY) : 0;
    }
    glActiveTexture(GL_TEXTURE0);
    cache.activeTexture = GetBinding(GL_ACTIVE_TEXTURE);
}

void ReadAttributes(GLStateCache &cache) {
    cache.enabledAttribMask = 0;
    for (GLuint index = 0; index < cache.attribPointer.size(); ++index) {
        auto get = [&](GLenum what) {
            GLint value = 0;
            glGetVertexAttribiv(index, what, &value);
            return value;
        };
        bool enabled = get(GL_VERTEX_ATTRIB_ARRAY_ENABLED) == 1;
        cache.attribEnabled[index] = enabled;
        if (enabled && index < 64) cache.enabledAttribMask |= uint64_t{1} << index;
        VertexAttribPointer &pointer = cache.attribPointer[index];
        // The buffer that was recorded when the attribute's pointer was set, not the one bound
        // now.
        pointer.buffer = static_cast<GLuint>(get(GL_VERTEX_ATTRIB_ARRAY_BUFFER_BINDING));
        pointer.size = get(GL_VERTEX_ATTRIB_ARRAY_SIZE);
        pointer.type = static_cast<GLenum>(get(GL_VERTEX_ATTRIB_ARRAY_TYPE));
        pointer.normalized = get(GL_VERTEX_ATTRIB_ARRAY_NORMALIZED) != 0;
        pointer.stride = get(GL_VERTEX_ATTRIB_ARRAY_STRIDE);
        void *address = nullptr;
        // An address may not fit in a GLint, so it has a query of its own. For an attribute with a
        // buffer it is a byte offset.
        glGetVertexAttribPointerv(index, GL_VERTEX_ATTRIB_ARRAY_POINTER, &address);
        pointer.pointer = address;
        // Without this function the divisors in the cache are left as they are.
        if (glVertexAttribDivisor)
            cache.attribDivisor[index] = static_cast<GLuint>(get(GL_VERTEX_ATTRIB_ARRAY_DIVISOR));
    }
}

} // namespace

void EnableStateTracking(bool enable) {
    if (enable == s_tracking) return;
    s_tracking = enable;
    // Comes before the switch, so that the wrappers start from the driver's state and the queries
    // here use the driver's own functions.
    if (enable) SyncStateCache();
    for (auto switchCommand : kSwitches) switchCommand(enable);
}

bool IsStateTrackingEnabled() { return s_tracking; }

void SetCallTrace(bool trace) { s_trace = trace; }

void SyncStateCache() {
    GLStateCache *cache = Cache();
    if (!cache || GetGLInterface() == GLInterface::NONE) return;
    ReadFramebuffers(*cache);
    ReadTextures(*cache);
    cache->program = glUseProgram ? GetBinding(GL_CURRENT_PROGRAM) : 0;
    ReadAttributes(*cache);
    if (glBindVertexArray) cache->vertexArray = GetBinding(GL_VERTEX_ARRAY_BINDING);
}

} // namespace kivo::gl
