#include "engine/gles2device/GLES2Texture.h"

#include "engine/common/log/LogPrint.h"
#include "engine/device/RenderThread.h"
#include "engine/gl/GLEnumName.h"
#include "engine/gl/MobileDevices.h"
#include "engine/gles2device/GLBindings.h"
#include "engine/gles2device/GLThread.h"
#include "engine/kvdyntex/IDynamicTexture.h"
#include "engine/kvimage/FormatTables.h"
#include "engine/kvimage/Pyramid.h"
#include "engine/kvimage/SlicedMipmap.h"
#include "engine/kvimage/Surface.h"

#include <algorithm>
#include <bit>

namespace kivo::device {

using namespace gl;
using rm::TextureType;

namespace {

constexpr uint32_t kUploadUnit = 0;

// Indexed by TextureType. Dynamic textures provide their own target.
constexpr GLenum kTargets[] = {GL_TEXTURE_2D, GL_TEXTURE_CUBE_MAP, GL_TEXTURE_3D, GL_TEXTURE_2D_ARRAY, 0};

bool IsFlat(TextureType type) { return type == TextureType::Plain || type == TextureType::Cube; }

// Returns the target of a cube map's face, or `target` itself for other textures.
GLenum GetFaceTarget(GLenum target, uint32_t face) {
    return target == GL_TEXTURE_CUBE_MAP ? GL_TEXTURE_CUBE_MAP_POSITIVE_X + face : target;
}

// Sets the row pitch of the source pixels for one upload.
class ScopedRowPitch {
public:
    // `pitch` is 0 if the pixels are compressed, or if there are none.
    ScopedRowPitch(image::PixelFormat format, uint32_t pitch) {
        if (!pitch) return;
        uint32_t pixels; // always 1 for formats that OpenGL accepts
        glPixelStorei(GL_UNPACK_ROW_LENGTH, GLint(pitch / format.GetBytesPerPixel(pixels)));
        // Accounts for row padding smaller than a pixel.
        glPixelStorei(GL_UNPACK_ALIGNMENT, 1 << std::min(std::countr_zero(pitch), 3));
    }
    ~ScopedRowPitch() { glPixelStorei(GL_UNPACK_ROW_LENGTH, 0); }
    ScopedRowPitch(const ScopedRowPitch &) = delete;
    ScopedRowPitch &operator=(const ScopedRowPitch &) = delete;
};

} // namespace

// The size and pixels of an upload: a whole level or a part of it.
struct GLES2Texture::Block {
    GLsizei width;
    GLsizei height;
    GLsizei depth = 1; // or number of layers
    const void *pixels = nullptr;
    uint32_t size = 0; // bytes
    uint32_t pitch = 0;

    Block(uint32_t width, uint32_t height, uint32_t depth)
        : width(GLsizei(width)), height(GLsizei(height)), depth(GLsizei(depth)) {}
    explicit Block(const image::SurfaceData &data) : Block(data, 1) {}
    explicit Block(const image::VolumeData &data) : Block(data, data.GetDepth()) {}

private:
    template <class Data>
    Block(const Data &data, uint32_t depth) : Block(data.GetWidth(), data.GetHeight(), depth) {
        pixels = data.GetData();
        size = data.GetSize();
        pitch = data.GetPitch();
    }
};

// Everything that an upload needs to know about the texture, which may have been deleted when a recorded upload runs.
struct GLES2Texture::Object {
    GLuint name;
    GLenum target;
    bool isFlat;
    image::PixelFormat pixelFormat;
    PixelLayout layout;

    // The texture must be bound.
    void SpecifyLevel(uint32_t level, uint32_t face, const Block &block) const;
    void WritePart(uint32_t level, uint32_t face, Position to, const Block &block) const;
};

GLES2Texture::Object GLES2Texture::GetObject() const {
    return {name_, target_, IsFlat(GetTextureType()), format_, layout_};
}

// --- Making it

GLES2Texture::~GLES2Texture() {
    if (name_) common::LogError("GLES2Texture object %u target 0x%04x leaked!", name_, target_);
}

bool GLES2Texture::DoInitialize(rm::ResourceUsage, const rm::TextureDesc &desc) {
    if (desc.levels) {
        levelCount_ = CountLevels(*desc.levels);
        if (levelCount_ > 1 && levelCount_ < desc.levels->GetFullMipCount())
            common::LogWarning("Pyramid mipmap level is not completed!");
    }
    target_ = kTargets[uint32_t(GetTextureType())];
    if (!IsTypeSupported() || !FindFormat(bool(desc.levels)) ||
        !IsTextureSizeSupported(GetWidth(), GetHeight(), levelCount_))
        return false;

    glGenTextures(1, &name_);
    BindTexture(kUploadUnit, target_, name_);
    const GLenum error = GetErrorOf([&] {
        // Without this, textures with missing levels are sampled as black. Set it before the first level, so that
        // drivers can allocate all levels at once.
        glTexParameteri(target_, GL_TEXTURE_MAX_LEVEL, GLint(levelCount_) - 1);
        if (desc.levels) return Upload(*desc.levels);
        Allocate();
        // The texture may be shown before anything is written to it, and new memory contains old images.
        if (format_.IsDepth() || !glClearTexImage) return;
        for (uint32_t level = 0; level < levelCount_; ++level)
            glClearTexImage(name_, GLint(level), layout_.format, layout_.type, nullptr);
    });
    PublishGLWork();
    if (error == GL_NO_ERROR) return true;
    common::LogError("Init texture failed: 0x%04x(%s)", error, GLEnumName(error));
    DoRelease();
    return false;
}

void GLES2Texture::InitTopLevelView(const GLES2Texture &texture) {
    isView_ = true;
    name_ = texture.name_;
    target_ = texture.target_;
    layout_ = texture.layout_;
    SetTopLevelShape(texture);
}

void GLES2Texture::DoRelease() {
    if (!dynamic_ && !isView_) DeleteGLObject(GLObject::Texture, name_);
    name_ = 0;
    dynamic_ = nullptr;
}

// Returns the number of consecutive levels that have the right type, format, and size.
uint32_t GLES2Texture::CountLevels(const image::Pyramid &levels) const {
    for (uint32_t level = 0; level < levelCount_; ++level) {
        const std::shared_ptr<image::Mipmap> mipmap = levels.GetLevel(level);
        if (!mipmap || mipmap->GetType() != levels.GetLevel(0)->GetType() || mipmap->GetPixelFormat() != format_ ||
            mipmap->GetWidth() != GetLevelWidth(level) || mipmap->GetHeight() != GetLevelHeight(level) ||
            mipmap->GetDepth() != (GetTextureType() == TextureType::Array ? GetArraySize() : GetLevelDepth(level)))
            return level;
    }
    return levelCount_;
}

bool GLES2Texture::IsTypeSupported() const {
    const char *missing = nullptr;
    switch (GetTextureType()) {
    case TextureType::Plain:
        break;
    case TextureType::Cube:
        if (!GetGLCaps().OES_texture_cube_map) missing = "cube";
        break;
    case TextureType::Volume:
        if (!glTexImage3D) missing = "3d";
        break;
    case TextureType::Array:
        if (!glTexImage3D) missing = "2d array";
        break;
    default:
        common::LogError("Unknown GL texture target %u!", target_);
        return false;
    }
    if (missing) common::LogError("Don't support texture %s", missing);
    return !missing;
}

bool GLES2Texture::FindFormat(bool hasPixels) {
    if (format_.IsCompressed()) return FindCompressedFormat(hasPixels);
    if (!GetPixelLayout(format_, layout_)) {
        common::LogError("Failed to map format %s to gl format", format_.ToString().c_str());
        return false;
    }
    if (!layout_.internal) {
        common::LogError("Don't support format %s", format_.ToString().c_str());
        if (!FallBackFromD24S8(format_, layout_)) return false;
    }
    const GLenum format = layout_.format;
    if (!IsRenderable() && (format == GL_STENCIL_INDEX || format == GL_DEPTH_COMPONENT || format == GL_DEPTH_STENCIL)) {
        common::LogError("Format %s can only be initialized as renderable", format_.ToString().c_str());
        return false;
    }
    return true;
}

bool GLES2Texture::FindCompressedFormat(bool hasPixels) {
    if (IsRenderable()) {
        common::LogError("Compress texture format cannot be used as renderable");
        return false;
    }
    layout_ = {.internal = device::FindCompressedFormat(format_)};
    if (!layout_.internal) {
        common::LogError("Don't supprt compress format %s", format_.ToString().c_str());
        return false;
    }
    if (!hasPixels) common::LogError("Cannot create empty compress format texture");
    return hasPixels;
}

void GLES2Texture::Allocate() {
    if (IsRenderable() && layout_.sized && glTexStorage2D && glTexStorage3D) {
        const Block top = GetLevelBlock(0);
        const auto levels = GLsizei(levelCount_);
        if (IsFlat(GetTextureType()))
            glTexStorage2D(target_, levels, layout_.sized, top.width, top.height);
        else
            glTexStorage3D(target_, levels, layout_.sized, top.width, top.height, top.depth);
        return;
    }
    // Uploads do not accept the pixel format of D24X8, not even without data. So use the format that the driver stores.
    if (IsRenderable()) GetFormatOfInternalFormat(layout_.internal, layout_.format, layout_.type);
    for (uint32_t level = 0; level < levelCount_; ++level)
        for (uint32_t face = 0; face < (GetTextureType() == TextureType::Cube ? 6u : 1u); ++face)
            GetObject().SpecifyLevel(level, face, GetLevelBlock(level));
}

void GLES2Texture::Upload(const image::Pyramid &levels) {
    for (uint32_t level = 0; level < levelCount_; ++level) {
        const std::shared_ptr<image::Mipmap> mipmap = levels.GetLevel(level);
        if (!IsFlat(GetTextureType())) {
            GetObject().SpecifyLevel(level, 0, Block(*static_cast<const image::SlicedMipmap &>(*mipmap).GetVolume()));
            continue;
        }
        for (uint32_t face = 0; face < mipmap->GetSurfaceCount(); ++face)
            GetObject().SpecifyLevel(level, face, Block(*mipmap->GetSurface(face)->GetData()));
    }
}

GLES2Texture::Block GLES2Texture::GetLevelBlock(uint32_t level) const {
    return {GetLevelWidth(level), GetLevelHeight(level),
            GetTextureType() == TextureType::Volume ? GetLevelDepth(level) : GetArraySize()};
}

void GLES2Texture::Object::SpecifyLevel(uint32_t level, uint32_t face, const Block &block) const {
    const ScopedRowPitch rows(pixelFormat, block.pitch);
    const GLenum side = GetFaceTarget(target, face);
    const auto [format, type, internal, sized] = layout;
    if (pixelFormat.IsCompressed() && isFlat)
        glCompressedTexImage2D(side, GLint(level), internal, block.width, block.height, 0, GLsizei(block.size),
                               block.pixels);
    else if (pixelFormat.IsCompressed())
        glCompressedTexImage3D(side, GLint(level), internal, block.width, block.height, block.depth, 0,
                               GLsizei(block.size), block.pixels);
    else if (isFlat)
        glTexImage2D(side, GLint(level), GLint(internal), block.width, block.height, 0, format, type, block.pixels);
    else
        glTexImage3D(side, GLint(level), GLint(internal), block.width, block.height, block.depth, 0, format, type,
                     block.pixels);
}

// --- Updates

void GLES2Texture::Object::WritePart(uint32_t level, uint32_t face, Position to, const Block &block) const {
    const ScopedRowPitch rows(pixelFormat, block.pitch);
    const GLenum side = GetFaceTarget(target, face);
    if (isFlat)
        glTexSubImage2D(side, GLint(level), to.x, to.y, block.width, block.height, layout.format, layout.type,
                        block.pixels);
    else
        glTexSubImage3D(side, GLint(level), to.x, to.y, to.z, block.width, block.height, block.depth, layout.format,
                        layout.type, block.pixels);
}

void GLES2Texture::Write(uint32_t level, uint32_t face, Position to, const Block &block) {
    const Block whole = GetLevelBlock(level);
    const bool isWhole = block.width == whole.width && block.height == whole.height && block.depth == whole.depth;
    auto write = [object = GetObject(), level, face, to, isWhole, part = block](const void *pixels) mutable {
        part.pixels = pixels;
        if (OnGLThread()) AwaitPublishedGLWork(); // wait for uploads from the loader thread
        BindTexture(kUploadUnit, object.target, object.name);
        if (isWhole)
            // Allocates new storage, so that the GPU can continue to use the old pixels.
            object.SpecifyLevel(level, face, part);
        else
            object.WritePart(level, face, to, part);
        PublishGLWork();
    };
    EnqueueUpload("UpdateTexture", block.pixels, block.size, write);
}

void GLES2Texture::Update2D(uint32_t level, uint32_t x, uint32_t y, const image::SurfaceData &data, bool) {
    Write(level, 0, {GLint(x), GLint(y)}, Block(data));
}

void GLES2Texture::Update3D(uint32_t level, uint32_t x, uint32_t y, uint32_t z, const image::VolumeData &data, bool) {
    Write(level, 0, {GLint(x), GLint(y), GLint(z)}, Block(data));
}

void GLES2Texture::UpdateCube(uint32_t level, uint32_t x, uint32_t y, uint32_t face, const image::SurfaceData &data,
                              bool) {
    Write(level, face, {GLint(x), GLint(y)}, Block(data));
}

void GLES2Texture::UpdateArray(uint32_t level, uint32_t x, uint32_t y, uint32_t index, const image::SurfaceData &data,
                               bool) {
    Write(level, 0, {GLint(x), GLint(y), GLint(index)}, Block(data));
}

// --- Dynamic textures

bool GLES2Texture::InitFromDynamicTexture(const std::shared_ptr<dyntex::IDynamicTexture> &texture) {
    dynamic_ = dynamic_cast<const dyntex::IDynamicTextureGL *>(texture.get());
    if (!dynamic_) return false;
    PublishGLWork();
    return true;
}

GLuint GLES2Texture::GetName() const { return dynamic_ ? dynamic_->GetTexture().name : name_; }
GLenum GLES2Texture::GetTarget() const { return dynamic_ ? dynamic_->GetTexture().target : target_; }

} // namespace kivo::device
