#pragma once

#include "engine/kvimage/PixelFormat.h"

#include <cstdint>

namespace kivo::dyntex {

// The device that a provider can feed; scripts ask for one by these numbers.
enum class DeviceType : int32_t { PixelBuffer = 0, Direct3D9 = 3 };

// Where the pixels of a dynamic texture come from, frame after frame: a video or a live-stream player. The player
// writes frames on its own thread and guards them with its own lock. They may have changed their size by the time that
// CopyTo is called: what does not suit the destination is left out. The thread that draws asks for frames, and may be
// the last to let go of the provider.
class IDataProvider {
public:
    virtual ~IDataProvider() = default;
    virtual void GetTransform(float matrix[16]) const = 0; // of the texture coordinates
    virtual int32_t GetWidth() const = 0;                  // pixels; may change from frame to frame
    virtual int32_t GetHeight() const = 0;
    virtual image::PixelFormat GetPixelFormat() const = 0;
    virtual DeviceType GetDeviceType() const = 0;
    virtual bool HasData() const = 0; // a frame can be copied now
    // Changes with every frame, so that a texture need not copy one twice. 0: it may have changed at any time.
    virtual uint64_t GetFrameSerial() const { return 0; }
};

class IDataProviderDX9 : public IDataProvider {
public:
    DeviceType GetDeviceType() const final { return DeviceType::Direct3D9; }
    // Rows `pitch` bytes apart, of a texture that is `width` by `height`.
    virtual void CopyTo(void *bits, int32_t pitch, int32_t width, int32_t height) = 0;
};

class IDataProviderPBO : public IDataProvider {
public:
    DeviceType GetDeviceType() const final { return DeviceType::PixelBuffer; }
    // The rows one after the other. `size` is what GetDataSize has just answered.
    virtual void CopyTo(void *destination, int32_t size) = 0;
    virtual int32_t GetDataSize() const = 0;
};

} // namespace kivo::dyntex
