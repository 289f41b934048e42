#pragma once

#include "engine/common/memory/Held.h"
#include "engine/kvimage/PixelFormat.h"
#include "engine/math3d/Forward.h"
#include "engine/math3d/Rect.h"

#include <atomic>
#include <cstdint>
#include <memory>

namespace kivo::rm {
class KVResource;
}

namespace kivo::render {

class ITexture;
class TextureBase;

// Scripts use these values.
enum class TextureKind : int32_t {
    Unknown, // in a request: decided by the file's extension
    Normal,
    Cube,
    Sprite, // an animation of several pictures
    Clip,   // a rectangle of another texture
    Volume,
    LUT,  // a volume that maps colors to colors
    Lost, // its file is missing or broken
    Null, // no file name was given
};

// How a texture will be used. Callers pass other numbers as well: 3 to 6 mean Static, all others Plain.
enum class TextureUsage : int32_t { Plain = 0, RenderTarget = 1, Static = 3, LastStatic = 6 };

inline constexpr int32_t kAllMipLevels = -1;
inline constexpr int32_t kHiddenMipLevels = 0;

// What a caller wants. Requests for the same name share a texture, unless they differ in more than `mipLevels`.
struct TextureRequest {
    image::PixelFormat format; // for empty textures and LUTs; all others have the format of their file
    int32_t width = 0;         // 0: same as the file
    int32_t height = 0;
    TextureUsage usage = TextureUsage::Static;
    // With kAllMipLevels, smaller levels are generated if the file has none, so that the texture does not flicker in
    // the distance. With 1, the picture stays sharp, whatever others request. With kHiddenMipLevels too, but then
    // WithAllLevels need not read the file again. Levels from the file itself are used in any case.
    int32_t mipLevels = kAllMipLevels;
    TextureKind kind = TextureKind::Unknown;
};

struct TextureSize {
    int32_t width = 0;
    int32_t height = 0;
    bool operator==(const TextureSize &) const = default;
};

// Pixels of a locked texture, for writing. Reading works if the texture has kept them.
struct LockedPixels {
    uint8_t *data = nullptr;
    int32_t pitch = 0; // bytes from row to row
    int32_t width = 0; // of the locked part
    int32_t height = 0;
    uint32_t revision = 0; // increases when the texture is reloaded
};

inline constexpr math3d::Rect kWholeTexture{0, 0, 1, 1};

// What an animated texture shows at a certain time.
struct TextureFrame {
    ITexture *texture = nullptr; // not owned; null if its file is missing
    math3d::Rect uv = kWholeTexture;
};

// A picture for materials, models, effects, the UI and scripts. Counts its references. The manager destroys unused
// textures. Main thread only, except AddRef and Release, which are thread-safe.
//
// While the loader thread still reads a texture, it has no size and no device texture.
class ITexture {
public:
    virtual void AddRef() = 0;
    virtual void Release() = 0;

    virtual TextureKind GetType() const = 0;
    virtual const char *GetName() const = 0;
    // A text that the texture's user may set.
    virtual void SetId(const char *id) = 0;
    virtual const char *GetId() const = 0;
    // Counts up from 1 with each new texture. Use it to sort textures: unlike addresses, it gives the same order in
    // each run.
    uint32_t GetSerial() const { return serial_; }

    virtual TextureSize GetSize() const = 0;        // as requested
    virtual TextureSize GetSurfaceSize() const = 0; // on the device
    virtual int32_t GetSurfaceMipLevels() const = 0;
    virtual image::PixelFormat GetFormat() const = 0;
    virtual int32_t GetBitsPerPixel() const = 0;
    // True if the texture was created to be written with Lock.
    virtual bool IsPlain() const = 0;

    // The textures on the device. A few files have a second texture, with the alpha channel.
    virtual std::shared_ptr<rm::KVResource> GetDeviceTexture() const = 0;
    virtual std::shared_ptr<rm::KVResource> GetAlphaDeviceTexture() const = 0;
    virtual bool HasAlphaTexture() const = 0;
    bool HasDeviceTexture() const { return GetDeviceTexture() != nullptr; }
    // The texture that a clip is cut from, or that a sprite currently shows. Null if the sprite's frame has no picture.
    virtual TextureBase *GetTextureBase() = 0;
    // Returns the texture with all mip levels, for surfaces that may be far away. If it was requested with a single
    // level, this reads the file again.
    virtual ITexture &WithAllLevels() { return *this; }
    // Sets the number of the frame in which the texture was last drawn.
    virtual void SetFrameMark(int32_t frame) = 0;

    virtual bool CanLock() const = 0;
    // Locks a mip level of a face (only cubes have more than one), or a rectangle of it. With `read`, nothing may be
    // written. A level can be locked several times at once: changes become visible when the last lock ends. False if
    // the texture cannot be written, and for formats without rows.
    virtual bool Lock(LockedPixels &out, bool read, int32_t level = 0, int32_t face = 0,
                      const math3d::IntRect *rect = nullptr) = 0;
    virtual void Unlock(int32_t level = 0, int32_t face = 0) = 0;
    // Generates the smaller levels again. Call after writing to the largest one.
    virtual void GenerateMipmap() = 0;

    // For clicks. HitTest returns whether the picture is opaque at u, v, from 0,0 at the top left to 1,1, and false
    // outside. Everything counts as opaque until BuildAlphaMask is called, which reads the file again.
    virtual void BuildAlphaMask() = 0;
    virtual bool HitTest(float u, float v) const = 0;

    // The texture that a clip is cut from. All others return themselves.
    virtual ITexture &GetAtlas() { return *this; }
    // The part of the device texture that shows this picture.
    virtual math3d::Rect GetUVRect() const { return kWholeTexture; }
    // Changes a transform of texture coordinates so that it leads to that part.
    virtual void ApplyUVTransform(math3d::Matrix &) const {}
    virtual void TransformUV(float &, float &) const {}

    // --- Animated textures. All others have one frame that never changes

    virtual int32_t GetFrameCount() const { return 1; }
    virtual float GetFrameTimeLength() const { return 0; } // of all frames together; milliseconds, like all times
    // True if all frames are parts of one texture.
    virtual bool IsSingleTexture() const { return true; }
    virtual void GetFrame(int32_t /*index*/, TextureFrame &out) { out = {this}; }
    virtual void GetCurrentFrame(TextureFrame &out) { out = {this}; }
    // Both return how much of the frame's time has passed, from 0 to 1.
    virtual float GetFrameAtTime(float /*time*/, TextureFrame &out) { return out = {this}, 0; }
    virtual float GetNextFrameAtTime(float /*time*/, TextureFrame &out) { return out = {this}, 0; }

    virtual void Play() {}
    virtual void Stop() {}
    virtual bool IsPlaying() const { return false; }
    virtual void SetCurTime(float) {}
    virtual float GetCurTime() const { return 0; }
    virtual void SetSpeedRate(float) {}
    virtual float GetSpeedRate() const { return 0; }
    virtual void SetReverse(bool) {}
    virtual bool IsReverse() const { return false; }
    virtual void SetLoop(bool) {}
    virtual bool IsLoop() const { return false; }
    virtual float GetTimeLength() const { return 0; }
    virtual bool IsAtEnd() const { return false; }
    // True from the end of the animation until AcknowledgeEnd.
    virtual bool HasJustEnded() const { return false; }
    virtual void AcknowledgeEnd() {}
    virtual void SetCurFrame(int32_t) {}
    virtual int32_t GetCurFrame() const { return 0; }
    // Only for the texture's user.
    virtual bool GetUserFlag() const { return false; }
    virtual void SetUserFlag(bool) {}

protected:
    virtual ~ITexture() = default;

private:
    static inline std::atomic<uint32_t> s_lastSerial = 0;
    const uint32_t serial_ = ++s_lastSerial;
};

// A reference.
using TexturePtr = common::Held<ITexture>;
using common::Hold;

} // namespace kivo::render
