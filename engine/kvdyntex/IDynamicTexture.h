#pragma once

#include "engine/kvdyntex/IDataProvider.h"

#include <atomic>
#include <memory>

namespace kivo::dyntex {

// A device texture that shows the current frame of a data provider. Used on the thread that draws.
class IDynamicTexture {
public:
    virtual ~IDynamicTexture() = default;

    // Uploads the provider's frame when there is one. A failure leaves the last picture; the next call tries again.
    virtual void Update() = 0;
    // Lets go of the device texture when the device is lost; the next Update makes a new one.
    virtual void ReleaseTexture() {}

    // Once for each texture; false when it has a provider already or can't show this one.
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
    // Of the frame that it shows, or is about to. Any thread.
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
    // The name changes when the frames change their size.
    virtual GLTexture GetTexture() const = 0;
};

} // namespace kivo::dyntex
