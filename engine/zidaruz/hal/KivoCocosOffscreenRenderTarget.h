#pragma once

#include "uikit/hal/Texture2D.h"

namespace kivo::rm {
class KVRenderTarget;
class KVResource;
} // namespace kivo::rm

namespace kivo::zidaruz {

// A render target of the device for one UI texture. It is created when it is first needed.
class KivoCocosOffscreenRenderTarget final : public cocos2d::hal::OffscreenRenderTarget {
public:
    bool setColorTexture(const std::shared_ptr<cocos2d::hal::Texture2D> &texture) override;

    // Empty if there is no texture, or if it cannot be a render target.
    const std::shared_ptr<rm::KVRenderTarget> &getRenderTarget();
    bool isBuiltAs(const std::shared_ptr<rm::KVRenderTarget> &target) const {
        return target && target == renderTarget_;
    }

private:
    std::shared_ptr<rm::KVRenderTarget> renderTarget_;
    std::shared_ptr<rm::KVResource> colorResource_;
    bool stale_ = true;
};

} // namespace kivo::zidaruz
