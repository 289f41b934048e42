#pragma once

#include "engine/kvimage/ImageFileType.h"
#include "engine/render/resource/ITexture.h"

namespace kivo::common {
class AsyncData;
enum class AsyncPriority : int32_t;
} // namespace kivo::common
namespace kivo::game {
struct RenderSettings;
}

namespace kivo::device {
enum class DeviceKind : int32_t;
}

namespace kivo::render {

class ITextureGroup;
class ITextureShader;

// Puts everything on the screen. Published as "IRenderer_1.49". Main thread only.
class IRenderer {
public:
    // Once, with the game's window. False, with the reason in the log, when it cannot be drawn on.
    virtual bool Initialize(int32_t window, const game::RenderSettings &mode) = 0;
    // The window has another size, or shall have another form.
    virtual bool SetRenderMode(const game::RenderSettings &mode) = 0;

    // A frame: BeginFrame, everybody gives what he has to draw, Render, EndRender. False: nothing can be drawn now.
    virtual bool BeginFrame() = 0;
    virtual void Render() = 0;
    // Shows it.
    virtual void EndRender() = 0;

    // A picture of the next frame that is shown, which the loader's thread writes. The path is the machine's. With
    // `task` comes one that tells how far it is, for the caller to release. False without a device.
    virtual bool SaveScreenToFile(const char *path, image::ImageFileType format, common::AsyncPriority priority,
                                  common::AsyncData **task) = 0;

    virtual device::DeviceKind GetDeviceType() const = 0;
    // Of the last frame, by one of four kinds of draws; 0 for any other.
    virtual int GetDrawCount(int kind) const = 0;

    // --- Textures. The loader thread may ask for them, too

    // From an image file, a sprite file (.spr), or a clip as "group file|clip". Without a priority the texture has been
    // loaded when this returns. With one it may still have to be: then a task comes with it, which loads it once the
    // caller starts it, and which the caller releases.
    // A missing or broken file gives a texture that shows it, an empty path a white one; null only for a missing clip.
    virtual TexturePtr CreateTexture(const char *path, const TextureRequest &request = {},
                                     common::AsyncPriority priority = {}, common::AsyncData **task = nullptr) = 0;
    // A rectangle of such a texture, in texture coordinates.
    virtual TexturePtr CreateTextureClip(const char *path, const math3d::Rect &part) = 0;
    // For somebody to write or draw to. The name tells its user in reports; the size has to be given, and a format of 0
    // is the device's own with alpha. Null when the device refuses.
    virtual TexturePtr CreateEmptyTexture(const char *name, const TextureRequest &request) = 0;
    // With a reference; null when the file is missing or broken.
    virtual ITextureGroup *LoadTextureGroup(const char *path) = 0;
    // The renderer's own, 2 x 2 pixels of one colour (0xAARRGGBB): a normal one or a cube.
    virtual ITexture *GetDefaultTexture(uint32_t colour, TextureKind kind) = 0;
    virtual std::unique_ptr<ITextureShader> CreateTextureShader() = 0;
    // Reads a file again for everybody who shows it.
    virtual void ReloadTexture(const char *path) = 0;
    // Drops the textures that nobody holds any more.
    virtual void RefreshTextures() = 0;

protected:
    ~IRenderer() = default;
};

} // namespace kivo::render
