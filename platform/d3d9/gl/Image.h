#pragma once

#include "platform/d3d9/gl/Context.h"
#include "platform/d3d9/gl/Memory.h"

namespace platform::d3d9 {

// The pixels of a texture or a surface. Render targets exist only on the GPU. Any thread writes all others in memory,
// and the next draw that reads them uploads the changes.
class Image {
public:
    struct Shape {
        GLenum target = 0; // a texture target, GL_RENDERBUFFER, or 0 for an image in system memory
        uint32_t width = 0, height = 0, depth = 1;
        uint32_t levels = 1;
        uint32_t samples = D3DMULTISAMPLE_NONE;
        const Format *format = nullptr;
        bool isDrawnTo = false;
    };
    struct Part {
        uint32_t level = 0, face = 0;
        bool operator==(const Part &) const = default;
    };

    explicit Image(const Shape &shape);

    bool HasMemory() const { return memory_.bytes != nullptr; }
    bool Has(Part part) const { return part.level < shape.levels && part.face < GetFaceCount(); }
    D3DBOX GetBox(uint32_t level) const;

    // Without a box, locks the whole part.
    HRESULT Lock(Part part, const D3DBOX *box, uint32_t flags, D3DLOCKED_BOX &locked);
    HRESULT Unlock(Part part);
    void RegenerateMipmaps();

    // Uploads any changes, and returns the OpenGL texture or renderbuffer. Hot path.
    GLuint Prepare(Context &context) {
        if (!name_.IsOf(context) || memory_.isAhead.load(std::memory_order_relaxed)) Upload(context);
        return name_;
    }
    void Attach(Context &context, GLenum framebuffer, GLenum point, Part part);
    // Copies the framebuffer that is bound for reading into the memory of a part.
    void ReadBack(Part part);

    const Shape shape;

private:
    struct Layout {
        size_t offset = 0; // in memory_
        uint32_t rowPitch = 0, slicePitch = 0;
        D3DBOX written; // not uploaded yet; may be empty
    };

    uint32_t GetFaceCount() const { return shape.target == GL_TEXTURE_CUBE_MAP ? 6 : 1; }
    GLenum GetFaceTarget(uint32_t face) const;
    Layout &GetLayout(Part part) { return layouts_[part.level * GetFaceCount() + part.face]; }
    size_t LayOut();
    std::byte *Find(Part part, const D3DBOX &box);
    void Upload(Context &context);
    void UploadWhole(Part part);
    void UploadBox(Part part, const D3DBOX &box);

    Name name_;
    std::vector<Layout> layouts_;
    Memory memory_;
    Part lockedPart_;
    D3DBOX lockedBox_; // empty if locked for reading
    bool areLevelsDue_ = false;
    bool hasMadeLevels_ = false; // smaller levels were generated, and exist only on the GPU
};

} // namespace platform::d3d9
