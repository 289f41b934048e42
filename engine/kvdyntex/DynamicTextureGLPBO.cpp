#include "engine/kvdyntex/DynamicTextureGLPBO.h"

#include "engine/gl/Formats.h"
#include "engine/gl/GLContextMgr.h"
#include "engine/kvdyntex/DynTexLog.h"
#include "engine/kvimage/FormatTables.h"

#include <vector>

namespace kivo::dyntex {

using namespace gl;

std::shared_ptr<IDynamicTexture> CreateDynamicTextureGLPBO() {
    const GLInterface kind = GetGLInterface();
    if (kind == GLInterface::NONE) {
        g_log.Error("CreateDynamicTextureGLPBO: Current gl interface is NONE.");
        return nullptr;
    }
    if (kind != GLInterface::GL && !GetGLCaps().NV_pixel_buffer_object) {
        g_log.Error("CreateDynamicTextureGLPBO: Pixel buffer object not support.");
        return nullptr;
    }
    return std::make_shared<DynamicTextureGLPBO>();
}

GLTexture DynamicTextureGLPBO::GetTexture() const { return {texture_, GL_TEXTURE_2D}; }

bool DynamicTextureGLPBO::Bind(const std::shared_ptr<IDataProvider> &provider) {
    auto *source = dynamic_cast<IDataProviderPBO *>(provider.get());
    if (!source) {
        g_log.Error("(%s:%d)Must bind to IDataProviderPBO type", __FILE__, __LINE__);
        return false;
    }
    const image::PixelFormat format = source->GetPixelFormat();
    if (!image::GetGLFormat(format, format_, type_)) {
        g_log.Error("(%s:%d)Failed to convert %s to GL Format", __FILE__, __LINE__, format.ToString().c_str());
        return false;
    }
    source_ = source;
    size_ = {source->GetWidth(), source->GetHeight()};
    const uint32_t pitch = format.GetPitch(uint32_t(GetSize().width), 0);
    for (alignment_ = 8; pitch % uint32_t(alignment_);) alignment_ /= 2;
    CreateObjects();
    return true;
}

void DynamicTextureGLPBO::CreateObjects() {
    DeleteObjects();
    glGenTextures(1, &texture_);
    glGenBuffers(2, buffers_);
    next_ = 0;
    shownSerial_ = 0;

    GLenum internal, sized;
    GetInternalFormat(format_, type_, internal, sized);
    glBindTexture(GL_TEXTURE_2D, texture_);
    glTexImage2D(GL_TEXTURE_2D, 0, GLint(internal), GetSize().width, GetSize().height, 0, format_, type_, nullptr);
    // There is only one level, but the default filter would need all of them.
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAX_LEVEL, 0);
    glBindTexture(GL_TEXTURE_2D, 0);

    // Both buffers are uploaded before they contain a frame, so start with black.
    const std::vector<uint8_t> black(size_t(source_->GetDataSize()));
    for (uint32_t buffer : buffers_) {
        glBindBuffer(GL_PIXEL_UNPACK_BUFFER, buffer);
        glBufferData(GL_PIXEL_UNPACK_BUFFER, GLsizeiptr(black.size()), black.data(), GL_STREAM_DRAW);
    }
    glBindBuffer(GL_PIXEL_UNPACK_BUFFER, 0);
}

void DynamicTextureGLPBO::DeleteObjects() {
    // Without a context on this thread, the objects are deleted together with the last context.
    if (texture_ && GLContextMgr::GetCurrentContextId()) {
        glDeleteTextures(1, &texture_);
        glDeleteBuffers(2, buffers_);
    }
    texture_ = 0;
}

void DynamicTextureGLPBO::Update() {
    if (!source_) return;
    const uint64_t serial = source_->GetFrameSerial();
    if ((serial && serial == shownSerial_) || !source_->HasData()) return;
    const bool isAsBefore = GetSize() == Size{source_->GetWidth(), source_->GetHeight()};
    if (!isAsBefore && !Bind(GetDataProvider())) return;

    glBindTexture(GL_TEXTURE_2D, texture_);
    glBindBuffer(GL_PIXEL_UNPACK_BUFFER, buffers_[next_]);
    glPixelStorei(GL_UNPACK_ALIGNMENT, alignment_);
    // A frame that is copied only once must appear immediately. Other frames wait in their buffer until its next turn.
    if (serial) Refill();
    glTexSubImage2D(GL_TEXTURE_2D, 0, 0, 0, GetSize().width, GetSize().height, format_, type_, nullptr);
    if (!serial) Refill();
    next_ = 1 - next_;
    shownSerial_ = serial;
    glBindBuffer(GL_PIXEL_UNPACK_BUFFER, 0);
    glBindTexture(GL_TEXTURE_2D, 0);
}

// Allocates new memory for the bound buffer, because the GPU may still be reading the old one.
void DynamicTextureGLPBO::Refill() {
    const int32_t size = source_->GetDataSize();
    glBufferData(GL_PIXEL_UNPACK_BUFFER, size, nullptr, GL_STREAM_DRAW);
    void *memory = nullptr;
    if (glMapBuffer)
        memory = glMapBuffer(GL_PIXEL_UNPACK_BUFFER, GL_WRITE_ONLY);
    else if (glMapBufferRange)
        memory = glMapBufferRange(GL_PIXEL_UNPACK_BUFFER, 0, size, GL_MAP_WRITE_BIT);
    if (!memory) return;
    source_->CopyTo(memory, size);
    glUnmapBuffer(GL_PIXEL_UNPACK_BUFFER);
}

} // namespace kivo::dyntex
