#pragma once

#include "engine/kvdyntex/IDynamicTexture.h"

namespace kivo::dyntex {

// A texture that two pixel buffers feed in turn, so that the player never waits for the GPU: a frame is copied into one
// buffer while the other one is uploaded, and shows two updates later. A provider that numbers its frames has each
// copied once, and shown at once. For providers of the kind IDataProviderPBO.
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
    uint32_t next_ = 0;   // the buffer to be uploaded
    uint32_t format_ = 0; // OpenGL's, with its type
    uint32_t type_ = 0;
    int32_t alignment_ = 4; // of the rows
    uint64_t shownSerial_ = 0;
};

// Empty, with an error in the log, where OpenGL has no pixel buffers.
std::shared_ptr<IDynamicTexture> CreateDynamicTextureGLPBO();

} // namespace kivo::dyntex
