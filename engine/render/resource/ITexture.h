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

// Scripts know the numbers.
enum class TextureKind : int32_t {
    Unknown, // requests: the file's extension tells
    Normal,
    Cube,
    Sprite, // pictures that follow each other
    Clip,   // a rectangle of another texture
    Volume,
    LUT,  // a volume that maps colours to colours
    Lost, // its file is missing or broken
    Null, // nobody has named a file
};

// How a texture will be used. The numbers are those that callers pass; those above 6 count as Plain.
enum class TextureUsage : int32_t { Plain = 0, RenderTarget = 1, Static = 3, LastStatic = 6 };

inline constexpr int32_t kAllMipLevels = -1;

// What is asked for. The manager keeps one texture for each name and different request; the levels make none.
struct TextureRequest {
    image::PixelFormat format; // of an empty texture. A file decides for itself, and only a LUT is converted
    int32_t width = 0;         // 0: that of the file
    int32_t height = 0;
    TextureUsage usage = TextureUsage::Static;
    // All: what is far away stays calm, for a file without smaller levels gets them made. 1: the picture stays sharp,
    // whatever others ask for; only levels of the file's own are used all the same.
    int32_t mipLevels = kAllMipLevels;
    TextureKind kind = TextureKind::Unknown;
};

struct TextureSize {
    int32_t width = 0;
    int32_t height = 0;
    bool operator==(const TextureSize &) const = default;
};

// Pixels that can be written, and read where a texture has kept them.
struct LockedPixels {
    uint8_t *data = nullptr;
    int32_t pitch = 0; // bytes from row to row
    int32_t width = 0; // of the part that is locked
    int32_t height = 0;
    uint32_t picture = 0; // another one after a reload
};

inline constexpr math3d::Rect kWholeTexture{0, 0, 1, 1};

// What an animated texture shows at one time.
struct TextureFrame {
    ITexture *texture = nullptr; // borrowed; null when its file is missing
    math3d::Rect uv = kWholeTexture;
};

// A picture that materials, models, effects, the interface and scripts draw with. It counts its holders; the manager
// destroys what nobody holds. Used on the main thread, but for AddRef and Release, which any thread may call.
//
// A texture that the loader still reads has no size and nothing on the device yet.
class ITexture {
public:
    virtual void AddRef() = 0;
    virtual void Release() = 0;

    virtual TextureKind GetType() const = 0;
    virtual const char *GetName() const = 0;
    // A mark that its user gives it.
    virtual void SetId(const char *id) = 0;
    virtual const char *GetId() const = 0;
    // Counts up from 1 with every texture that is made: unlike addresses, an order that the next run has too.
    uint32_t GetSerial() const { return serial_; }

    virtual TextureSize GetSize() const = 0;        // as asked for
    virtual TextureSize GetSurfaceSize() const = 0; // on the device
    virtual int32_t GetSurfaceMipLevels() const = 0;
    virtual image::PixelFormat GetFormat() const = 0;
    virtual int32_t GetBitsPerPixel() const = 0;
    // It was made to be written with Lock.
    virtual bool IsPlain() const = 0;

    // What is drawn: the texture, and for the few files that have one, a second texture with the alpha channel.
    virtual std::shared_ptr<rm::KVResource> GetDeviceTexture() const = 0;
    virtual std::shared_ptr<rm::KVResource> GetAlphaDeviceTexture() const = 0;
    virtual bool HasAlphaTexture() const = 0;
    bool HasDeviceTexture() const { return GetDeviceTexture() != nullptr; }
    // Behind a clip, or behind the frame that a sprite shows: null when that has no picture.
    virtual TextureBase *GetTextureBase() = 0;
    // The frame in which it was last drawn.
    virtual void SetFrameMark(int32_t frame) = 0;

    virtual bool CanLock() const = 0;
    // One level of one face of a cube, or a rectangle of it. Several locks of a level may be open: all that they have
    // written shows when the last one is unlocked. `read`: nothing will be written. False when there is nothing to
    // write to, and for formats without rows.
    virtual bool Lock(LockedPixels &out, bool read, int32_t level = 0, int32_t face = 0,
                      const math3d::IntRect *rect = nullptr) = 0;
    virtual void Unlock(int32_t level = 0, int32_t face = 0) = 0;
    // Makes the smaller levels anew from the largest one, after that was written.
    virtual void GenerateMipmap() = 0;

    // Where the picture is transparent, for clicks. u and v go from 0 to 1, from the top left; outside is no hit. True
    // where it is opaque, as all of it is before BuildAlphaMask, which reads the file again.
    virtual void BuildAlphaMask() = 0;
    virtual bool HitTest(float u, float v) const = 0;

    // What a clip is cut out of; any other texture is its own.
    virtual ITexture &GetAtlas() { return *this; }
    // The part of the device texture that is this picture.
    virtual math3d::Rect GetUVRect() const { return kWholeTexture; }
    // Puts the part behind a transform of texture coordinates.
    virtual void ApplyUVTransform(math3d::Matrix &) const {}
    virtual void TransformUV(float &, float &) const {}

    // --- Animated textures. All others stand still.

    virtual int32_t GetFrameCount() const { return 1; }
    virtual float GetFrameTimeLength() const { return 0; } // milliseconds, like all times
    // All frames are parts of one texture.
    virtual bool IsSingleTexture() const { return true; }
    virtual void GetFrame(int32_t /*index*/, TextureFrame &out) { out = {this}; }
    virtual void GetCurrentFrame(TextureFrame &out) { out = {this}; }
    // Both answer how much of the frame's time has passed, from 0 to 1.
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
    // True from the end on until somebody has acknowledged it.
    virtual bool HasJustEnded() const { return false; }
    virtual void AcknowledgeEnd() {}
    virtual void SetCurFrame(int32_t) {}
    virtual int32_t GetCurFrame() const { return 0; }
    // Its user's own.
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
