#pragma once

#include "engine/kvdyntex/IDynamicTexture.h"

namespace kivo::dyntex {

// A texture that is updated through two pixel buffers in turn, so that the player never waits for the GPU. Each frame
// is copied to one buffer while the other one is uploaded, and appears two updates later. If the provider numbers its
// frames, each frame is copied only once and appears immediately. Requires an IDataProviderPBO.
class DynamicTextureGLPBO final : public IDynamicTextureGL {
public:
    ~DynamicTextureGLPBO() override { DeleteObjects(); }

    void Update() override;
    GLTexture GetTexture() const override;

private:
    bool Bind(const std::shared_ptr<IDataProvider> &provider) override;
    void CreateObjects();
    void DeleteObjects();
    void Refill();

    IDataProviderPBO *source_ = nullptr;
    uint32_t texture_ = 0;
    uint32_t buffers_[2] = {};
    uint32_t next_ = 0;   // index of the next buffer to upload
    uint32_t format_ = 0; // GL format; type_ is its GL type
    uint32_t type_ = 0;
    int32_t alignment_ = 4; // row alignment in bytes
    uint64_t shownSerial_ = 0;
};

// If OpenGL does not support pixel buffers, logs an error and returns null.
std::shared_ptr<IDynamicTexture> CreateDynamicTextureGLPBO();

} // namespace kivo::dyntex
