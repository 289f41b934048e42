#include "platform/d3d9/gl/Image.h"

#include "platform/d3d9/gl/Driver.h"

#include <algorithm>
#include <utility>

namespace platform::d3d9 {
namespace {

constexpr uint32_t kRowAlignment = 4; // bytes; OpenGL's default

bool IsEmpty(const D3DBOX &box) { return box.Left >= box.Right || box.Top >= box.Bottom || box.Front >= box.Back; }

D3DBOX Join(const D3DBOX &a, const D3DBOX &b) {
    if (IsEmpty(a) || IsEmpty(b)) return IsEmpty(a) ? b : a;
    return {std::min(a.Left, b.Left),     std::min(a.Top, b.Top),     std::max(a.Right, b.Right),
            std::max(a.Bottom, b.Bottom), std::min(a.Front, b.Front), std::max(a.Back, b.Back)};
}

uint32_t DivideUp(uint32_t value, uint32_t step) { return (value + step - 1) / step; }

} // namespace

Image::Image(const Shape &shape) : shape(shape), memory_(LayOut()) {}

// Returns how many bytes of memory all parts need. 0 for render targets, and if that is more than a pitch can hold.
size_t Image::LayOut() {
    const Format &format = *shape.format;
    size_t size = 0;
    for (uint32_t part = 0; part < shape.levels * GetFaceCount(); ++part) {
        const D3DBOX box = GetBox(part / GetFaceCount());
        const uint32_t row =
            DivideUp(DivideUp(box.Right, format.blockWidth) * format.bytes, kRowAlignment) * kRowAlignment;
        const size_t slice = size_t(row) * DivideUp(box.Bottom, format.blockHeight);
        layouts_.push_back({size, row, uint32_t(slice)});
        size += slice * box.Back;
    }
    return shape.isDrawnTo || size > INT32_MAX ? 0 : size;
}

D3DBOX Image::GetBox(uint32_t level) const {
    auto shrink = [level](uint32_t side) { return std::max(side >> level, 1u); };
    return {.Right = shrink(shape.width), .Bottom = shrink(shape.height), .Back = shrink(shape.depth)};
}

GLenum Image::GetFaceTarget(uint32_t face) const {
    return shape.target == GL_TEXTURE_CUBE_MAP ? GL_TEXTURE_CUBE_MAP_POSITIVE_X + face : shape.target;
}

// Returns the first byte of the box.
std::byte *Image::Find(Part part, const D3DBOX &box) {
    if (!HasMemory()) return nullptr;
    const Layout &layout = GetLayout(part);
    return &memory_.bytes[layout.offset + box.Front * layout.slicePitch + box.Top * layout.rowPitch +
                          box.Left * shape.format->bytes];
}

// --- In memory

HRESULT Image::Lock(Part part, const D3DBOX *box, uint32_t flags, D3DLOCKED_BOX &locked) {
    std::unique_lock lock(memory_.mutex);
    if (!HasMemory() || memory_.isLocked || !Has(part)) return D3DERR_INVALIDCALL;
    const D3DBOX whole = GetBox(part.level), wanted = box ? *box : whole;
    if (IsEmpty(wanted) || Join(wanted, whole) != whole ||
        (shape.format->kind == Format::Compressed && wanted != whole))
        return D3DERR_INVALIDCALL;
    memory_.isLocked = true;
    lockedPart_ = part;
    lockedBox_ = flags & D3DLOCK_READONLY ? D3DBOX() : wanted;
    locked = {GetLayout(part).rowPitch, GetLayout(part).slicePitch, Find(part, wanted)};
    lock.release();
    return D3D_OK;
}

HRESULT Image::Unlock(Part part) {
    std::lock_guard lock(memory_.mutex);
    if (!memory_.isLocked || part != lockedPart_) return D3DERR_INVALIDCALL;
    GetLayout(part).written = Join(GetLayout(part).written, lockedBox_);
    memory_.isAhead = true;
    memory_.isLocked = false;
    memory_.mutex.unlock(); // locked by Lock()
    return D3D_OK;
}

void Image::RegenerateMipmaps() {
    std::lock_guard lock(memory_.mutex);
    if (shape.levels > 1 && !shape.format->IsDepth()) memory_.isAhead = areLevelsDue_ = hasMadeLevels_ = true;
}

void Image::ReadBack(Part part) {
    std::lock_guard lock(memory_.mutex);
    const D3DBOX whole = GetBox(part.level);
    glReadPixels(0, 0, GLsizei(whole.Right), GLsizei(whole.Bottom), shape.format->channels, shape.format->type,
                 Find(part, whole));
}

// --- On the GPU

void Image::Upload(Context &context) {
    std::lock_guard lock(memory_.mutex);
    memory_.isAhead = false;
    if (shape.target == GL_RENDERBUFFER) {
        name_.Create(context, NameKind::Renderbuffer);
        glBindRenderbuffer(GL_RENDERBUFFER, name_);
        return glRenderbufferStorageMultisample(GL_RENDERBUFFER, GLsizei(shape.samples), shape.format->internal,
                                                GLsizei(shape.width), GLsizei(shape.height));
    }

    const bool isNew = !name_.IsOf(context);
    if (isNew) name_.Create(context, NameKind::Texture);
    context.SelectUnit(Context::kSpareUnit);
    glBindTexture(shape.target, name_);
    if (isNew) glTexParameteri(shape.target, GL_TEXTURE_MAX_LEVEL, GLint(shape.levels) - 1);
    for (Part part; part.level < shape.levels; ++part.level)
        for (part.face = 0; part.face < GetFaceCount(); ++part.face) {
            const D3DBOX written = std::exchange(GetLayout(part).written, {});
            if (isNew || written == GetBox(part.level))
                UploadWhole(part); // new storage: the GPU may still use the old pixels
            else if (!IsEmpty(written))
                UploadBox(part, written);
        }
    // A render target may be shown before anything is drawn to it, and new memory contains old pictures.
    if (isNew && shape.isDrawnTo && Driver::Get()->clearsTextures)
        for (uint32_t level = 0; level < shape.levels; ++level)
            glClearTexImage(name_, GLint(level), shape.format->channels, shape.format->type, nullptr);
    if (std::exchange(areLevelsDue_, false) || (isNew && hasMadeLevels_)) glGenerateMipmap(shape.target);
}

void Image::UploadWhole(Part part) {
    const Format &format = *shape.format;
    const D3DBOX whole = GetBox(part.level);
    const auto level = GLint(part.level);
    const auto width = GLsizei(whole.Right), height = GLsizei(whole.Bottom), depth = GLsizei(whole.Back);
    const std::byte *pixels = Find(part, whole);
    if (format.kind == Format::Compressed)
        glCompressedTexImage2D(GetFaceTarget(part.face), level, format.internal, width, height, 0,
                               GLsizei(GetLayout(part).slicePitch), pixels);
    else if (shape.target == GL_TEXTURE_3D)
        glTexImage3D(shape.target, level, GLint(format.internal), width, height, depth, 0, format.channels, format.type,
                     pixels);
    else
        glTexImage2D(GetFaceTarget(part.face), level, GLint(format.internal), width, height, 0, format.channels,
                     format.type, pixels);
}

void Image::UploadBox(Part part, const D3DBOX &box) {
    const Format &format = *shape.format;
    const D3DBOX whole = GetBox(part.level);
    const auto level = GLint(part.level), left = GLint(box.Left), top = GLint(box.Top), front = GLint(box.Front);
    const auto width = GLsizei(box.Right) - left, height = GLsizei(box.Bottom) - top;
    glPixelStorei(GL_UNPACK_ROW_LENGTH, GLint(whole.Right));
    glPixelStorei(GL_UNPACK_IMAGE_HEIGHT, GLint(whole.Bottom));
    if (shape.target == GL_TEXTURE_3D)
        glTexSubImage3D(shape.target, level, left, top, front, width, height, GLsizei(box.Back) - front,
                        format.channels, format.type, Find(part, box));
    else
        glTexSubImage2D(GetFaceTarget(part.face), level, left, top, width, height, format.channels, format.type,
                        Find(part, box));
    glPixelStorei(GL_UNPACK_ROW_LENGTH, 0);
    glPixelStorei(GL_UNPACK_IMAGE_HEIGHT, 0);
}

void Image::Attach(Context &context, GLenum framebuffer, GLenum point, Part part) {
    if (shape.target == GL_RENDERBUFFER)
        glFramebufferRenderbuffer(framebuffer, point, GL_RENDERBUFFER, Prepare(context));
    else
        glFramebufferTexture2D(framebuffer, point, GetFaceTarget(part.face), Prepare(context), GLint(part.level));
}

} // namespace platform::d3d9
