#pragma once

#include "engine/kvimage/ImageFileType.h"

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
    // Drops the textures that nobody holds any more.
    virtual void RefreshTextures() = 0;

protected:
    ~IRenderer() = default;
};

} // namespace kivo::render
