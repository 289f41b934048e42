#pragma once

#include "engine/kvdyntex/IDataProvider.h"

#include <atomic>
#include <memory>

namespace kivo::dyntex {

// A texture that shows the current frame of a data provider. Only use it on the thread that draws.
class IDynamicTexture {
public:
    virtual ~IDynamicTexture() = default;

    // Uploads the provider's current frame, if there is one. If this fails, the texture keeps its last image, and the
    // next call tries again.
    virtual void Update() = 0;
    // Releases the device's texture if the device is lost. The next Update creates a new one.
    virtual void ReleaseTexture() {}

    // Call once. Returns false if there already is a provider, or if this one is not supported.
    bool SetDataProvider(std::shared_ptr<IDataProvider> provider) {
        if (provider_ || !provider || !Bind(provider)) return false;
        provider_ = std::move(provider);
        return true;
    }
    const std::shared_ptr<IDataProvider> &GetDataProvider() const { return provider_; }

    struct Size {
        int32_t width, height;
        bool operator==(const Size &) const = default;
    };
    // Returns the size of the current or next frame. Thread-safe.
    Size GetSize() const { return size_; }

protected:
    virtual bool Bind(const std::shared_ptr<IDataProvider> &provider) = 0;

    std::atomic<Size> size_{};

private:
    std::shared_ptr<IDataProvider> provider_;
};

struct GLTexture {
    uint32_t name = 0;
    uint32_t target = 0;
};

class IDynamicTextureGL : public IDynamicTexture {
public:
    // The name changes when the size of the frames changes.
    virtual GLTexture GetTexture() const = 0;
};

} // namespace kivo::dyntex
