#pragma once

#include "engine/kvimage/PixelFormat.h"

#include <cstdint>

namespace kivo::dyntex {

// The device that a provider supports. These values are used by scripts.
enum class DeviceType : int32_t { PixelBuffer = 0, Direct3D9 = 3 };

// Provides the frames of a dynamic texture, for example from a video or a live stream. The player writes frames on its
// own thread, and protects them with its own lock. So the size of the frames may have changed when CopyTo is called;
// frames that do not match the destination are then skipped. The thread that draws requests the frames, and may also
// release the last reference to the provider.
class IDataProvider {
public:
    virtual ~IDataProvider() = default;
    virtual void GetTransform(float matrix[16]) const = 0; // transform of the texture coordinates
    virtual int32_t GetWidth() const = 0;                  // in pixels; may change with each frame
    virtual int32_t GetHeight() const = 0;
    virtual image::PixelFormat GetPixelFormat() const = 0;
    virtual DeviceType GetDeviceType() const = 0;
    virtual bool HasData() const = 0; // whether a frame can be copied now
    // Changes with every frame, so that a texture need not copy the same frame twice. 0 means unknown: the frame may
    // have changed at any time.
    virtual uint64_t GetFrameSerial() const { return 0; }
};

class IDataProviderDX9 : public IDataProvider {
public:
    DeviceType GetDeviceType() const final { return DeviceType::Direct3D9; }
    // Copies the frame to a texture of `width` by `height` pixels, with `pitch` bytes from one row to the next.
    virtual void CopyTo(void *bits, int32_t pitch, int32_t width, int32_t height) = 0;
};

class IDataProviderPBO : public IDataProvider {
public:
    DeviceType GetDeviceType() const final { return DeviceType::PixelBuffer; }
    // Copies the frame without gaps between the rows. `size` is the last result of GetDataSize.
    virtual void CopyTo(void *destination, int32_t size) = 0;
    virtual int32_t GetDataSize() const = 0;
};

} // namespace kivo::dyntex
